import { currentAccountKey } from "../../base/state/account-key.ts";
import { type AlertLine, type AlertSource, alertConditions, alertDrawnLines, type PriceAlert } from "../records.ts";

export interface AlertLineChoice extends AlertLine {
  /** The chart doesn't have it any more. */
  gone?: boolean;
}

/** What the dialog is opened with. */
export interface AlertDialogDraft {
  symbol: string;
  tf: string;
  digits: number;
  /** The starting level; 0 where none is known. */
  price: number;
  /** That level was chosen, as by a click on the chart. */
  isAtPrice?: boolean;
  /** The studies' plots that a condition may watch. */
  sources?: readonly AlertSource[];
  /** The drawn lines that a condition may follow; none when the opener doesn't know the chart's drawings. */
  lines?: readonly AlertLineChoice[];
  edit?: PriceAlert;
}

/** A draft with all that its alert uses among the choices. */
export interface AlertChoices extends AlertDialogDraft {
  /** The alert's own, whichever one becomes active while the dialog is open. */
  account: string | undefined;
  sources: readonly AlertSource[];
  lines: readonly AlertLineChoice[];
}

export function draftOfAlert(edit: PriceAlert): AlertDialogDraft {
  const { symbol, tf, digits, price } = edit;
  return { symbol, tf, digits, price, edit };
}

export const sameSource = (a: AlertSource, b: AlertSource): boolean =>
  a.type === b.type &&
  a.plot === b.plot &&
  a.label === b.label &&
  JSON.stringify(a.inputs) === JSON.stringify(b.inputs);

const eachOnce = <T>(list: readonly T[], same: (a: T, b: T) => boolean): T[] =>
  list.filter((one, at) => list.findIndex((other) => same(one, other)) === at);

/** `left`: what conditions hang on that were typed over an earlier draft. They know each source by its place. */
export function choicesOf(
  draft: AlertDialogDraft,
  left: Pick<AlertChoices, "tf" | "sources" | "lines"> = { tf: draft.tf, sources: [], lines: [] },
): AlertChoices {
  const { edit, lines } = draft;
  // A source is offered for its own timeframe alone.
  const sources = left.tf === draft.tf ? (draft.sources ?? []) : [];
  // An event's source names no plot, so no other condition could watch it.
  const watched = edit ? alertConditions(edit).flatMap(({ op, source }) => (op !== "event" && source) || []) : [];
  const followed = [...(edit ? alertDrawnLines(edit) : []), ...left.lines];
  const known = followed.map(({ drawing, name }) => ({ drawing, name, gone: lines !== undefined }));
  return {
    ...draft,
    tf: left.tf,
    account: edit?.account ?? currentAccountKey(),
    sources: eachOnce([...left.sources, ...sources, ...watched], sameSource),
    lines: eachOnce([...(lines ?? []), ...known], (a, b) => a.drawing === b.drawing),
  };
}
