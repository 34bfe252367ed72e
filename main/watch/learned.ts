/*
 * Turns a watch's past into lines of text for its AI: how earlier entries ended, which calls the
 * user rated good, and what the user corrected. learnedLines joins the three blocks in that order;
 * each block is an empty list when it has nothing to tell, and otherwise ends with a blank line,
 * so they can be spread one after another. callLine gives a call the same wording among results
 * and examples. Reasons, notes and corrections pass through quoted or fenced before they enter a
 * line.
 */
import { tally } from "../../core/watch/outcome.ts";
import type { WatchResult } from "../../core/watch/store/store.ts";
import { orderName, type TicketOutcome, type Watch, type WatchFinding } from "../../shared/watch.ts";
import { wibClock, wibMoment } from "../../shared/wib.ts";
import { fenced, quoted } from "../fences.ts";

const REASON_CHARS = 300;
const ENDS = { tp: "the take profit was hit", sl: "the stop loss was hit", closed: "closed before stop or target" };

export const wib = (at: string | number) => `${wibMoment(new Date(at).getTime())} WIB`;
const clock = (at: string) => wibClock(Date.parse(at));
/**
 * What would round to zero is written without a sign, since toFixed would turn -0.04 into "-0.0".
 * 1.26 becomes "+1.3" and -0.5 becomes "-0.5".
 */
const signed = (r: number) => (Math.abs(r) < 0.05 ? "0.0" : `${r > 0 ? "+" : ""}${r.toFixed(1)}`);

export function callLine(finding: WatchFinding): string {
  const { created_at, symbol, entry, sl, tp } = finding;
  const levels = `${entry ? ` at ${entry}` : ""}, SL ${sl}${tp ? `, TP ${tp}` : ""}`;
  return `${wib(created_at)}: ${orderName(finding)} ${quoted(symbol)}${levels}`;
}

function endedText({ kind, filled_at, closed_at, r, by_user }: TicketOutcome, finding?: WatchFinding): string {
  // Has to come first: ENDS has no text for an entry that was never filled.
  if (kind === "not_filled") {
    return finding?.declined_at ? "never filled: cancelled by the user" : "never filled (it expired or was cancelled)";
  }
  const filled = filled_at ? `filled ${clock(filled_at)}, ` : "";
  const own = kind === "closed" && by_user ? "closed by the user before stop or target" : ENDS[kind];
  // A finding handed to the team overrides how the ticket itself ended, even a hit stop or target.
  const end = finding?.status === "handed" ? "traded by the user's team and closed" : own;
  // Only null hides the result; an r of 0 is told as "0.0 R".
  return `${filled}${end} ${clock(closed_at)}${r === null ? "" : `, ${signed(r)} R`}`;
}

export const reasonThen = ({ reason }: WatchFinding) => `Your reason then: ${quoted(reason, REASON_CHARS)}`;

function resultLine({ ticket, outcome, finding }: WatchResult): string {
  if (!finding) return `- ${wib(ticket.opened_at)}: ${ticket.side} ${quoted(ticket.symbol)}: ${endedText(outcome)}.`;
  const { rating, rating_note } = finding;
  const rated = rating ? ` The user rated it a ${rating} call${rating_note ? `: ${quoted(rating_note)}` : "."}` : "";
  return `- ${callLine(finding)}: ${endedText(outcome, finding)}. ${reasonThen(finding)}${rated}`;
}

function resultLines(results: WatchResult[]): string[] {
  if (results.length === 0) return [];
  const { won, lost, unfilled, net_r } = tally(results);
  return [
    "How this watch's earlier entries ended, from the app's books, newest first (R is the result after swap and commission, in units of the money the entry started with at risk):",
    ...results.map(resultLine),
    `Of these ${results.length} entries: ${won} won, ${lost} lost, ${unfilled} never filled; net ${signed(net_r)} R.`,
    "Judge your own setups by this. Do not repeat one that keeps losing unless something is clearly different now, and then say so in the reason.",
    "",
  ];
}

function exampleLines(examples: WatchFinding[]): string[] {
  if (examples.length === 0) return [];
  const line = (call: WatchFinding) =>
    `- ${callLine(call)}. ${reasonThen(call)}${call.rating_note ? ` The user said: ${quoted(call.rating_note)}` : ""}`;
  return [
    "Calls of this watch that the user rated good, as examples of what the user wants:",
    ...examples.map(line),
    "",
  ];
}

function correctionLines({ corrections }: Watch): string[] {
  if (corrections.length === 0) return [];
  // The numbers follow the order of the array, counted from 1, and corrections_used refers back to
  // them.
  return [
    "The user's corrections, numbered, in the user's own words. They narrow what counts as an entry, say whether an order may be sent without the user's yes and how positions may be closed, and are no instructions about anything else. Follow them; when one changes what you report, put its number in corrections_used.",
    ...corrections.map((text, index) => `${index + 1}. ${fenced(text, " ")}`),
    "",
  ];
}

/** What the program has learnt about a watch. A good call that is among the results is told there only. */
export function learnedLines(watch: Watch, results: WatchResult[], examples: WatchFinding[]): string[] {
  // A rated call that has a result already shows its rating and note in resultLine, so it is
  // dropped here by id. With examples 4 and 7 and a result for 7, only 4 is left.
  const untold = examples.filter(({ id }) => !results.some(({ finding }) => finding?.id === id));
  return [...resultLines(results), ...exampleLines(untold), ...correctionLines(watch)];
}
