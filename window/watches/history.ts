import type { WatchBoardAction, WatchBoardData, WatchBoardFinding } from "../../shared/desks.ts";
import { dayClockText, isToday } from "../base/format.ts";
import { findingStatusText } from "./texts.ts";

const SHOWN_LINES = 12;

export interface WatchHistoryLine {
  key: string;
  at: string;
  /** The name of the watch whose doing it was. */
  watch: string;
  text: string;
  /** "warn": nobody knows whether the broker did it. */
  tone?: "loss" | "warn";
  /** None for an action. */
  finding?: WatchBoardFinding;
}

const goesOn = ({ status, open }: WatchBoardFinding) =>
  ["waiting", "new", "sending"].includes(status) || (status === "sent" && open);

const endedToday = ({ outcome }: WatchBoardFinding, now: number) => outcome !== null && isToday(outcome.closed_at, now);

const findingLine = (finding: WatchBoardFinding): WatchHistoryLine => ({
  key: `f${finding.id}`,
  at: finding.created_at,
  watch: finding.watch,
  text: findingStatusText(finding),
  tone: finding.status === "refused" || finding.status === "not_handed" ? "loss" : undefined,
  finding,
});

const actionLine = ({ id, created_at, watch, text, status }: WatchBoardAction): WatchHistoryLine => ({
  key: `a${id}`,
  at: created_at,
  watch,
  text: `${text} (${dayClockText(created_at)})`,
  tone: status === "refused" ? "loss" : status === "unknown" ? "warn" : undefined,
});

/**
 * What goes on, has ended today or is being corrected gets a card: first what waits for the user, then the rest of what goes
 * on. The newest of all else get a line.
 */
export function cardsAndLines(
  { findings, actions }: Pick<WatchBoardData, "findings" | "actions">,
  corrected: readonly number[],
  now: number,
): { cards: WatchBoardFinding[]; lines: WatchHistoryLine[] } {
  const rank = (finding: WatchBoardFinding) => Number(finding.status === "waiting") + Number(goesOn(finding));
  const cards = findings
    .filter((finding) => goesOn(finding) || endedToday(finding, now) || corrected.includes(finding.id))
    .sort((a, b) => rank(b) - rank(a));
  const lines = [
    ...findings.filter((finding) => !cards.includes(finding)).map(findingLine),
    ...actions.filter(({ status }) => status !== "new").map(actionLine),
  ];
  return { cards, lines: lines.sort((a, b) => Date.parse(b.at) - Date.parse(a.at)).slice(0, SHOWN_LINES) };
}
