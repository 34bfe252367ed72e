import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { asActor } from "../../base/data/actor.ts";
import { emit, listen } from "../../base/state/events.ts";
import { keyboardTaken } from "../../base/widgets/layers.ts";
import { restsSince } from "../act/turns.ts";
import type { WindowRequest } from "../op.ts";
import { endUndoOffer, noteRead, offerUndo, offerUndoOf, showStoppedResult, stopAsSeen } from "./guide.ts";
import { guideNow, type StoppedAi } from "./state.ts";

/** The least time in which anybody sees what has changed in the bar: an earlier key was meant for what it was before. */
const SEEN_MS = 1000;

function isForAi(afterRestMs: number): boolean {
  const { ask } = guideNow();
  const now = Date.now();
  if (ask) return !keyboardTaken(now - ask.at < SEEN_MS ? undefined : ask.at);
  const rest = restsSince();
  return rest === undefined || !keyboardTaken(now - rest < afterRestMs ? rest : undefined);
}

/**
 * While the AI rests, the key is for what the user has open; while it asks, for what they have opened since: an AI that waits
 * for its answer opens nothing.
 */
export const escapeStops = (): boolean => isForAi(SEEN_MS);

/** Whether the bar names the key. It ceases to a moment before the key stops nobody. */
export const offersEscape = (): boolean => isForAi(0);

/** The user's own stop, by the bar's button or Escape. An AI that only pointed at something may go on in words. */
export async function stopByUser(): Promise<void> {
  const { on, who, by, session, label, accounts, mode } = stopAsSeen();
  if (!on || !by || mode !== "act") return;
  // Escape is heard here before it makes the user the window's actor.
  asActor(undefined, () => emit("zuv:ai-stopped", session ?? by));
  const answer = await windowApi.tool("ui:stop", { who }).catch(failed);
  if (answer.ok) return;
  showStoppedResult(offerUndo({ by, session, label, accounts }), answer.error);
}

/** For a page that has just loaded: what AIs have changed before can still be put back. */
export async function readUndoOffers(): Promise<void> {
  const answer = await windowApi.tool("ui:undo-offers");
  if (!answer.ok) throw new Error(answer.error);
  for (const worker of answer.data as WindowRequest[]) offerUndoOf(worker);
}

/** The user has done with what an AI changed: the next "Put back" leaves it as it is. */
const settle = ({ by, session }: Pick<StoppedAi, "by" | "session">, lapsed?: true) =>
  void windowApi.tool("ui:settle", { by, session, lapsed }).catch(reportError);

listen("zuv:undo-lapsed", (offer) => settle(offer, true));

export function settleByUser(offer: StoppedAi): void {
  endUndoOffer(offer);
  settle(offer);
}

/** The same for the AI whose notice stands in the bar. */
export function readByUser(): void {
  const bar = guideNow();
  noteRead();
  if (bar.undo) settle(bar);
}
