import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { isWrittenByAi, talkOf, theCall } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { changedLevels, type Levels } from "./previews/prepared.ts";

type Entry = { ticket: number } & Required<Levels>;

function removed(entries: readonly Entry[], what: keyof Levels, held?: true): Reason[] {
  const having = entries.filter((entry) => entry[what] > 0);
  if (having.length === 0) return [];
  const [now, ...others] = new Set(having.map((entry) => entry[what]));
  const tickets = having.map(({ ticket }) => ticket);
  return [because("level_removed", { what, tickets, ...(others.length === 0 && { now }), ...(held && { held }) })];
}

/** For an AI's change of these entries. A hurried one gives 0 for what it doesn't mean to touch. */
export function removedLevelWarnings(entries: readonly Entry[], to: Levels): Reason[] {
  if (!isWrittenByAi()) return [];
  return (["sl", "tp"] as const).flatMap((what) => (to[what] === 0 ? removed(entries, what) : []));
}

/** An AI's change that takes a stop away beside what else it changes is held once. One that does nothing else means it. */
export function removedStopProblems(
  guard: TradeGuard,
  previews: readonly Pick<StoredPreview, "request" | "seen">[],
): Reason[] {
  const { by, begun, agreed, arranged } = theCall();
  if (by.kind !== "ai" || by.click || agreed || arranged) return [];
  const entries = previews.flatMap((preview) => {
    const { sl, ...others } = changedLevels(preview) ?? {};
    if (sl?.to !== 0 || Object.keys(others).length === 0 || !("ticket" in preview.request)) return [];
    return [{ ticket: preview.request.ticket, sl: sl.from, tp: 0 }];
  });
  const why = removed(entries, "sl", true);
  const stops = entries.map(({ ticket, sl }) => `${ticket} ${sl}`);
  const call = `${talkOf()} removes stops`;
  if (why.length === 0 || guard.toldFirst.knows(call, guard.now(), begun.told ?? 0, stops, 0)) return [];
  guard.toldFirst.tell(call, guard.now(), stops);
  return why;
}
