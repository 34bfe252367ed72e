/*
 * Draws today's rounds as a table in which at most one row is open. `WatchRounds` holds the id of
 * the open round, and a row asks through `onOpen` to be opened or closed. An open row is followed
 * by a second table row, in which `RoundDetails` tells the tokens and the cost.
 */
import { memo, useState } from "react";
import type { WatchBoardRound } from "../../shared/desks.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { RoundUsage } from "../../shared/watch.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { formatNumber, localClock } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { paidText } from "../base/paid-text.ts";
import { costText, roundStatusText, usageText } from "./texts.ts";
import "./rounds.css";

/**
 * Later rounds in the list are left out without a note, so the order in which `rounds` arrives
 * decides which are seen.
 */
const SHOWN_ROUNDS = 30;

/**
 * The figures of an opened round, in the order they are drawn. The labels are translated only
 * while drawing, so they follow the language in use then rather than the one at loading.
 */
const USAGE: readonly [keyof RoundUsage, Phrase][] = [
  ["input", "Input"],
  ["output", "Output"],
  ["cache_write", "Cache ditulis"],
  ["cache_read", "Cache dibaca"],
  ["tools", "Panggilan tool"],
];

/** `named`: each row tells whose round it was. */
export function WatchRounds({ rounds, named }: { rounds: WatchBoardRound[]; named: boolean }) {
  // An id rather than a position, so the same round stays open when others are added before it.
  // Being a single id, it closes one row when another is opened.
  const [opened, setOpened] = useState<number>();
  if (rounds.length === 0) return <p className="muted">{t("Belum ada putaran hari ini.")}</p>;
  return (
    <table className="watch-rounds" aria-label={t("Pemeriksaan hari ini")}>
      <tbody>
        {rounds.slice(0, SHOWN_ROUNDS).map((round) => (
          <WatchRoundRow key={round.id} round={round} named={named} open={opened === round.id} onOpen={setOpened} />
        ))}
      </tbody>
    </table>
  );
}

interface RowProps {
  round: WatchBoardRound;
  named: boolean;
  open: boolean;
  /**
   * Gets the row's own id to open it, or undefined to close it.
   */
  onOpen(id: number | undefined): void;
}

/**
 * `setOpened` stays the same function and `open` is a plain boolean, so opening a row changes the
 * props of that row and of the one that closes, and the memo can skip the others. Passing a new
 * function for each row would undo this.
 */
const WatchRoundRow = memo(function WatchRoundRow({ round, named, open, onOpen }: RowProps) {
  const { tone, text } = roundStatusText(round);
  const asShown = useAsShown();
  // A round that used no tokens has no details to show, so its status is plain text instead of a
  // button.
  const opens = round.tokens > 0;
  // Never 0: a round of 400 ms rounds to 0 and is told as 1 second, one of 1,600 ms as 2. Rounds
  // under a second get this text only if they used tokens.
  const seconds = Math.max(1, Math.round(round.ms / 1000));
  return (
    <>
      <tr data-tone={tone}>
        <td className="muted">{localClock(round.at)}</td>
        <td className="watch-round-status">
          {opens ? (
            <button type="button" aria-expanded={open} onClick={() => onOpen(open ? undefined : round.id)}>
              {text}
            </button>
          ) : (
            text
          )}
        </td>
        <td className="watch-round-summary">
          {named && <b className="watch-round-name">{asShown(round.watch)} </b>}
          {asShown(round.summary)}{" "}
          {round.used.length > 0 && <span className="watch-chip">{t("Mengikuti koreksi Anda")}</span>}
          {round.status !== "skipped" && (opens || round.ms >= 1000) && (
            <p className="watch-small">
              {joined(
                ", ",
                t("{model}, {s} detik", { model: round.model ?? "", s: seconds, n: seconds }),
                usageText(round),
              )}
            </p>
          )}
        </td>
      </tr>
      {open && <RoundDetails round={round} />}
    </>
  );
});

/**
 * The figures per kind need `usage`; a round without it gets a sentence in their place, while its
 * total is still told. With a `service`, a cost of 0 is left out, since it is one that nobody
 * knows. Without one, the cost is told as a share of the subscription rather than a bill.
 */
function RoundDetails({ round: { usage, tokens, cost_usd, service } }: { round: WatchBoardRound }) {
  return (
    <tr>
      <td colSpan={3} className="watch-round-details">
        {usage ? (
          <dl className="watch-figures">
            {USAGE.map(([key, label]) => (
              <div key={key}>
                <dt>{t(label)}</dt>
                <dd>{formatNumber(usage[key], 0)}</dd>
              </div>
            ))}
          </dl>
        ) : (
          <p>{t("Rincian per jenis token belum dicatat untuk putaran ini.")}</p>
        )}
        <p className="watch-small">
          {service
            ? joined(
                " ",
                t("{n} token dihitung (cache yang dibaca tidak ikut).", { n: formatNumber(tokens, 0) }),
                cost_usd > 0 && t("{cost} menurut harga yang Anda isi.", { cost: costText(cost_usd) }),
                paidText(service),
              )
            : t(
                "{n} token dihitung (cache yang dibaca tidak ikut), {cost} menurut harga API. Yang terpakai kuota langganan Claude Anda; ini bukan tagihan.",
                { n: formatNumber(tokens, 0), cost: costText(cost_usd) },
              )}
        </p>
      </td>
    </tr>
  );
}
