import { useCallback, useState } from "react";
import type { SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { StatusChip } from "../base/widgets/status-chip.tsx";
import type { AnalysisOutcome } from "./outcome.ts";
import { type Said, useAnswer } from "./service.ts";
import { directionLabel, formatR, outcomeLabel } from "./texts.ts";
import "./parts.css";

/** Undefined while the picture is read, null if it is gone. The main process hands over nothing but JPEGs. */
export const useAnalysisPicture = (path: string): string | null | undefined =>
  useAnswer(useCallback(() => windowApi.analysisPicture(path), [path]));

interface PictureProps {
  path: string;
  /** Shown instead, when the first picture turns out narrower than this. */
  fallback?: { path: string; minWidth: number };
}

/** Decoration: the button around it has the post's words. */
export function AnalysisPicture({ path, fallback }: PictureProps) {
  const [narrow, setNarrow] = useState<string>();
  const [broken, setBroken] = useState(false);
  const asked = useAnalysisPicture(fallback && narrow ? fallback.path : path);
  // The narrow one stays until the better one has come.
  const picture = asked ?? narrow;
  const gone = broken || (asked === null && !narrow);
  return (
    <span className="analysis-picture">
      {gone && t("Gambar tidak tersedia")}
      {picture && !gone && (
        <img
          src={picture}
          alt=""
          draggable={false}
          onError={() => setBroken(true)}
          onLoad={({ currentTarget }) =>
            fallback && currentTarget.naturalWidth < fallback.minWidth && setNarrow(picture)
          }
        />
      )}
    </span>
  );
}

const OUTCOME_TONES = {
  waiting: "off",
  running: "waiting",
  tp: "good",
  sl: "bad",
  missed: "off",
  expired: "off",
} as const;
const DIRECTION_TONES = { BUY: "good", SELL: "bad", NONE: "off" } as const;

export function OutcomeBadge({ outcome }: { outcome: AnalysisOutcome }) {
  const result = outcome.r === undefined ? "" : ` ${formatR(outcome.r)}`;
  return (
    <span className="analysis-badge" data-state={outcome.state}>
      <StatusChip tone={OUTCOME_TONES[outcome.state]} text={outcomeLabel(outcome) + result} />
    </span>
  );
}

export function PostMarket({ post }: { post: SharedAnalysis }) {
  return (
    <span className="analysis-line">
      <b>{post.pair}</b> <span className="muted">{post.timeframe}</span>{" "}
      <StatusChip tone={DIRECTION_TONES[post.direction]} text={directionLabel(post.direction)} />
    </span>
  );
}

export function PostAuthor({ name }: { name: string }) {
  return (
    <>
      <span className="analysis-initial" aria-hidden="true">
        {[...name.trim()].at(0)?.toUpperCase()}
      </span>
      <bdi className="analysis-author">{name}</bdi>
    </>
  );
}

/** Always there, so that a screen reader hears what comes into it. */
export function StatusLine({ said }: { said: Said | undefined }) {
  return (
    <p role="status" className={said?.bad ? "analysis-status loss" : "analysis-status"}>
      {said?.text}
    </p>
  );
}
