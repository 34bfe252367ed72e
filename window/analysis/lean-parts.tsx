/*
 * Turns a lean from 0 to 4 or a single vote into words, tones and small marks, so that all views
 * of a rating show them alike.
 */
import type { Vote } from "../../core/analysis/oscillators.ts";
import { t } from "../../shared/i18n/t.ts";
import { LEAN_WORDS, leanTone } from "./lean.ts";
import "./lean-parts.css";

/**
 * The lean is used as an index into `LEAN_WORDS`, so it must be a whole number from 0 to 4.
 */
export const LeanWord = ({ lean }: { lean: number }) => <span data-tone={leanTone(lean)}>{t(LEAN_WORDS[lean])}</span>;

/**
 * Lights one segment, not all up to it. An unlit one gets undefined rather than false, so that
 * React leaves `data-lit` out and a style can test for its mere presence.
 */
export function LeanMeter({ lean, big }: { lean: number; big?: boolean }) {
  // Counted from 1 for the reader: lean 3 gives "Beli, ruas 4 dari 5".
  const label = t("{word}, ruas {n} dari 5", { word: t(LEAN_WORDS[lean]), n: lean + 1 });
  return (
    <div className="lean-meter" data-big={big} role="img" aria-label={label}>
      {LEAN_WORDS.map((word, at) => (
        <i key={word} data-tone={leanTone(at)} data-lit={at === lean || undefined} />
      ))}
    </div>
  );
}

/**
 * When short, the word of a buy or sell stays in the markup under `unseen`, because the arrow is
 * hidden from screen readers.
 */
export function VoteBadge({ vote, short }: { vote: Vote; short?: boolean }) {
  if (vote === "neutral") return <span data-tone="flat">{short ? "–" : t("Netral")}</span>;
  const buy = vote === "buy";
  return (
    <span className="vote-badge" data-tone={buy ? "up" : "down"}>
      <small aria-hidden="true">{buy ? "▲" : "▼"}</small>{" "}
      <span className={short ? "unseen" : undefined}>{buy ? t("Beli") : t("Jual")}</span>
    </span>
  );
}
