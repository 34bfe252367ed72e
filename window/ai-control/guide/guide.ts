import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { uiSourceOf } from "../../../shared/settings.ts";
import { STOP_HOLD_MS } from "../../../shared/ui-control.ts";
import { listen } from "../../base/state/events.ts";
import { stored } from "../../base/state/stored.ts";
import { squeezeText } from "../map/squeeze.ts";
import type { WindowRequest } from "../op.ts";
import { countdown } from "./countdown.ts";
import { clearHighlight } from "./pointer.ts";
import { type AiGuideState, guideNow, type StoppedAi, setGuide } from "./state.ts";

const GUIDE_IDLE_MS = 30_000;
const UNDO_OFFER_MS = 30_000;
const LONGEST_LABEL = 24;

/** Kept over a reload, since an AI can bring one about by changing the language. */
const userStoppedAt = stored("zuv.ai.stopped", z.number(), 0, { session: true });
// Whoever writes to the chat wants it to work again. Another AI that was stopped is still kept out by the main process.
listen("zuv:chat-asked", () => {
  userStoppedAt.clear();
  if (guideNow().stopped?.by === "chat") endUndoOffer();
});

// The guide doesn't end while a question is open: the answer starts the count again.
const idle = countdown(() => guideNow().ask || stopGuide(false));

const undoOffer = countdown(() => endUndoOffer());

function showStopped(stopped: StoppedAi): void {
  setGuide({ stopped });
  undoOffer.start(UNDO_OFFER_MS);
}

/** A user who stops an AI may want to undo what it did. */
export const offerUndo = (request: WindowRequest): void => showStopped({ ai: nameOf(request), ...workerIn(request) });

/** Says how the undo of a stopped AI's work went, unless that AI has changed something else meanwhile. */
export function showStoppedResult(offer: StoppedAi, result: string): void {
  if (guideNow().stopped === offer) showStopped({ ...offer, result });
}

export function endUndoOffer(): void {
  undoOffer.cancel();
  if (guideNow().stopped !== undefined) setGuide({ stopped: undefined });
}

/** The guide ends when nothing more is heard of the AI for this long. */
export const keepGuide = (ms = GUIDE_IDLE_MS): void => idle.start(ms);

export const userJustStopped = (): boolean => Date.now() - userStoppedAt.get() < STOP_HOLD_MS;

export function checkNotStopped(): void {
  if (userJustStopped()) throw refuse("user_stopped_guide");
}

const workerIn = ({ by, session }: WindowRequest): Pick<AiGuideState, "by" | "session"> => ({
  by: uiSourceOf(typeof by === "string" ? by : undefined),
  session: typeof session === "string" ? session : undefined,
});

const nameOf = ({ label }: WindowRequest): string =>
  (typeof label === "string" && squeezeText(label, LONGEST_LABEL)) || "AI";

export function showGuide(request: WindowRequest, line: string, mode: AiGuideState["mode"] = "guide"): void {
  checkNotStopped();
  keepGuide();
  endUndoOffer();
  const { cursor } = request;
  const worker = workerIn(request);
  const now = guideNow();
  setGuide({
    on: true,
    ...worker,
    // What the bar offers to put back is the work of the AI that it names.
    undo: now.undo && now.by === worker.by && now.session === worker.session,
    label: nameOf(request),
    line,
    undone: false,
    mode: guideNow().mode === "act" ? "act" : mode,
    cursor: cursor === "fast" || cursor === "off" ? cursor : "full",
  });
}

/** What was refused must not stand in the bar as if it were being done. */
export function showUndone(what: string): void {
  const { on, ask } = guideNow();
  if (on && !ask) setGuide({ line: t("Tidak dilakukan: {what}", { what }), undone: true });
}

/**
 * To be called after every wait that follows showing the guide. Once the guide has ended, nothing may be pointed at,
 * asked or done: it would happen unseen, or on another account than was meant.
 */
export function checkStillWanted(): void {
  if (userJustStopped()) throw refuse("user_stopped_action");
  if (!guideNow().on) throw refuse("guide_ended");
}

/** `stopped`: the AI was told to stop, or its user went to another account; its work can still be put back. */
export function stopGuide(byUser: boolean, stopped = byUser): void {
  idle.cancel();
  clearHighlight();
  if (!stopped) endUndoOffer();
  const { on, by, session, label, undo } = guideNow();
  if (!on) return;
  if (byUser) userStoppedAt.set(Date.now());
  setGuide({ on: false, line: "", ask: undefined, mode: "guide", undo: false, hold: undefined });
  if (stopped && undo) offerUndo({ by, session, label });
}

export function resumeGuide(): void {
  if (!guideNow().on) return;
  setGuide({ hold: undefined });
  keepGuide();
}

export function showUndoResult(line: string): void {
  if (!guideNow().on) return;
  clearHighlight();
  // In a hold the bar shows the hold's text in place of the line.
  setGuide({ undo: false, line, hold: guideNow().hold && line });
}
