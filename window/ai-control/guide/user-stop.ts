import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { emit } from "../../base/state/events.ts";
import { keyboardTaken } from "../../base/widgets/layers.ts";
import { isAtRest } from "../act/turns.ts";
import { endUndoOffer, offerUndo, showStoppedResult, stopAsSeen } from "./guide.ts";
import { guideNow, type StoppedAi } from "./state.ts";

/**
 * While the AI rests, the key is for what the user has open; while it asks, for what they have opened since: an AI that waits
 * for its answer opens nothing.
 */
export function escapeStops(): boolean {
  const { ask } = guideNow();
  return ask ? !keyboardTaken(ask.at) : !isAtRest() || !keyboardTaken();
}

/** The user's own stop, by the bar's button or Escape. An AI that only pointed at something may go on in words. */
export async function stopByUser(): Promise<void> {
  const { on, who, by, session, label, mode } = stopAsSeen();
  if (!on || !by || mode !== "act") return;
  emit("zuv:ai-stopped", session ?? by);
  const answer = await windowApi.tool("ui:stop", { who }).catch(failed);
  if (answer.ok) return;
  showStoppedResult(offerUndo({ by, session, label }), answer.error);
}

/** The user has done with what an AI changed: the next "Put back" leaves it as it is. */
export function settleByUser(offer: StoppedAi): void {
  endUndoOffer(offer);
  const { by, session } = offer;
  windowApi.tool("ui:settle", { by, session }).catch(reportError);
}
