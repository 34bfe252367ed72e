import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { uiSourceOf } from "../../../shared/settings.ts";
import { STOP_HOLD_MS } from "../../../shared/ui-control.ts";
import { emit, listen } from "../../base/state/events.ts";
import { stored } from "../../base/state/stored.ts";
import { squeezeText } from "../map/squeeze.ts";
import { type WindowRequest, whoAsks } from "../op.ts";
import { countdown } from "./countdown.ts";
import { offerTime } from "./offer-time.ts";
import { type AiGuideState, dropTarget, guideNow, isBarShown, type StoppedAi, setGuide } from "./state.ts";

const GUIDE_IDLE_MS = 30_000;
/** From one look whether the user has seen what they are offered to the next. */
const LOOK_MS = 1000;
/** From another AI's coming into the bar to a press that is meant for that one. */
const AIM_MS = 500;
const LONGEST_LABEL = 24;

/** When the user last stopped each AI. Kept over a reload, since an AI can bring one about by changing the language. */
const stops = stored("zuv.ai.stopped", z.record(z.string(), z.number()), {}, { session: true });
const noteStop = (who: string, at: number) => stops.set({ ...stops.get(), [who]: at });
// Whoever writes to the chat wants it to work again.
listen("zuv:chat-asked", () => {
  noteStop("chat", 0);
  const chat = guideNow().stopped.find(({ by }) => by === "chat");
  if (chat) endUndoOffer(chat);
});

// The guide doesn't end while a question is open: the answer starts the count again.
const idle = countdown(() => {
  const { ask, undo, unfinished } = guideNow();
  if (ask) return;
  const left = undo ? inBar.leftMs() : 0;
  if (left === "unseen") stopGuide(false, "goes on");
  else if (left > 0) idle.start(left);
  else {
    if (undo && !unfinished) emit("zuv:undo-lapsed", guideNow());
    stopGuide(false);
  }
});

/** The time of what the AI's bar offers to put back, and of what stands beside it. */
const [inBar, beside] = [offerTime(), offerTime()];

const undoOffer = countdown(() => {
  const left = beside.leftMs();
  if (left !== 0) return undoOffer.start(left === "unseen" ? LOOK_MS : left);
  for (const offer of guideNow().stopped) if (!offer.unfinished) emit("zuv:undo-lapsed", offer);
  endUndoOffer();
});

function startUndoOffer(): void {
  beside.begin();
  undoOffer.start(LOOK_MS);
}

/** The bar's AI has changed something that can be put back. */
export function offerUndoInBar(request: WindowRequest): void {
  inBar.begin();
  setGuide({ undo: true, accounts: accountsIn(request) });
}

let isHeld = false;

function showStopped(offer: StoppedAi): StoppedAi {
  const { stopped } = guideNow();
  const at = stopped.findIndex((one) => isSame(one, offer));
  if (!isHeld) startUndoOffer();
  setGuide({ stopped: at < 0 ? [...stopped, offer] : stopped.with(at, offer) });
  return offer;
}

/** Behind the lock nobody sees what can be put back: it waits for them. Answers how to let its time begin. */
export function holdUndoOffers(): () => void {
  isHeld = true;
  undoOffer.cancel();
  return () => {
    isHeld = false;
    startUndoOffer();
  };
}

/** A user who stops an AI may want to undo what it did. */
export const offerUndo = (request: WindowRequest): StoppedAi =>
  showStopped({ ai: nameOf(request), ...workerIn(request), accounts: accountsIn(request) });

/** Offers what this AI has changed, whoever has the bar. */
export function offerUndoOf(worker: WindowRequest): void {
  if (guideNow().on && isSame(guideNow(), workerIn(worker))) offerUndoInBar(worker);
  else showStopped({ ai: nameOf(worker), ...workerIn(worker), accounts: accountsIn(worker), goesOn: true });
}

/** This AI has undone by itself all that it had changed. */
export function withdrawUndo(request: WindowRequest): void {
  const worker = workerIn(request);
  const bar = guideNow();
  const stopped = bar.stopped.flatMap((one): StoppedAi | [] => {
    if (!isSame(one, worker) || one.result !== undefined) return one;
    return one.goesOn ? [] : { ...one, untouched: true, unfinished: undefined };
  });
  setGuide({ stopped, ...(isSame(bar, worker) && { undo: false, unfinished: undefined }) });
}

/** An AI that is a program of its own trades on after its user's stop, and they must know. */
function tellStopped(bar: AiGuideState, byUser: boolean, goesOn?: true): void {
  const { label: ai, by, session, accounts, mode, undo, unfinished } = bar;
  const tradesOn = byUser && mode === "act" && by !== undefined && by !== "chat";
  if (undo || tradesOn)
    showStopped({ ai, by, session, accounts, goesOn, unfinished, untouched: undo ? undefined : true });
}

/** Says how the undo of a stopped AI's work went, unless that AI has changed something else meanwhile. */
export function showStoppedResult(offer: StoppedAi, text: string, isUnfinished = false): void {
  const result = isUnfinished ? { unfinished: text } : { result: text, unfinished: undefined };
  // It may say that another AI's work has to go back, too.
  inBar.begin();
  if (guideNow().stopped.includes(offer)) showStopped({ ...offer, ...result });
}

/** Ends this one, or all that are finished. */
export function endUndoOffer(offer?: StoppedAi): void {
  const { stopped } = guideNow();
  const left = stopped.filter((one) => (offer ? one !== offer : one.unfinished));
  if (left.length === 0) undoOffer.cancel();
  if (left.length < stopped.length) setGuide({ stopped: left });
}

/** The guide ends when nothing more is heard of the AI for this long. */
export const keepGuide = (ms = GUIDE_IDLE_MS): void => idle.start(ms);

/** Whether the user has just stopped this AI; without a name, the one whose bar it is. */
export const userJustStopped = (who = guideNow().who): boolean => Date.now() - (stops.get()[who] ?? 0) < STOP_HOLD_MS;

/**
 * Whether this AI may come to the user now, or change what they see. While one asks, the bar is its own: the user's
 * answer, stop or undo is for the AI whose name stands there.
 */
export function checkMayCome(request: WindowRequest): void {
  const who = whoAsks(request);
  if (userJustStopped(who)) throw refuse("user_stopped_guide");
  if (guideNow().ask && guideNow().who !== who) throw refuse("another_question_open");
}

const workerIn = ({ by, session }: WindowRequest): Worker => ({
  by: uiSourceOf(typeof by === "string" ? by : undefined),
  session: typeof session === "string" ? session : undefined,
});

const accountsIn = ({ accounts }: WindowRequest): string[] | undefined =>
  Array.isArray(accounts) ? accounts.map(String) : undefined;

const nameOf = ({ label }: WindowRequest): string =>
  (typeof label === "string" && squeezeText(label, LONGEST_LABEL)) || "AI";

type Worker = Pick<AiGuideState, "by" | "session">;
const isSame = (one: Worker, other: Worker): boolean => one.by === other.by && one.session === other.session;

/** The bar that another AI's has taken the place of. */
let replaced: { bar: AiGuideState; at: number } | undefined;

export function showGuide(request: WindowRequest, line: string, mode: AiGuideState["mode"] = "guide"): void {
  checkMayCome(request);
  keepGuide();
  const { cursor } = request;
  const worker = workerIn(request);
  const now = guideNow();
  const offer = now.stopped.find((one) => isSame(one, worker));
  if (offer) {
    endUndoOffer(offer);
    inBar.begin();
  }
  const who = whoAsks(request);
  const goesOn = now.who === who;
  // Two clients of one name are stopped together, but what each has changed goes back alone.
  if (isBarShown(now) && !isSame(now, worker)) {
    replaced = { bar: now, at: Date.now() };
    tellStopped(now, false, true);
  }
  setGuide({
    on: true,
    who,
    ...worker,
    // What the bar offers to put back is the work of the AI that it names.
    undo:
      (now.undo && isSame(now, worker)) ||
      offer?.unfinished !== undefined ||
      (offer?.goesOn !== undefined && offer.result === undefined),
    accounts: now.undo && isSame(now, worker) ? now.accounts : offer?.accounts,
    unfinished: isSame(now, worker) && now.on ? now.unfinished : offer?.unfinished,
    label: nameOf(request),
    line,
    undone: false,
    mode: goesOn && now.mode === "act" ? "act" : mode,
    hold: goesOn ? now.hold : undefined,
    isRead: false,
    cursor: cursor === "fast" || cursor === "off" ? cursor : "full",
  });
}

/** What was refused must not stand in the bar as if it were being done. */
export function showUndone(request: WindowRequest, what: string): void {
  const { on, who, ask } = guideNow();
  if (on && who === whoAsks(request) && !ask) setGuide({ line: t("Tidak dilakukan: {what}", { what }), undone: true });
}

/** The AI was stopped after this had begun. `isOut`: it is on its way to the broker, and nothing takes it back. */
export function showCutShort(request: WindowRequest, what: string, isOut: boolean): void {
  const { on, who, ask } = guideNow();
  if (!on || who !== whoAsks(request) || ask) return;
  if (!isOut) {
    stopGuide(false, "stopped");
    return;
  }
  keepGuide();
  const unknown = t("Dihentikan sebelum hasilnya diketahui. Mungkin sudah terjadi: periksa dulu.");
  setGuide({ line: `${what}. ${unknown}`, undone: true });
}

/**
 * To be called after every wait that follows showing the guide. Once the guide has ended, or is another AI's, nothing
 * may be pointed at, asked or done: it would happen unseen, or on another account than was meant.
 */
export function checkStillWanted(request: WindowRequest): void {
  const who = whoAsks(request);
  if (userJustStopped(who)) throw refuse("user_stopped_action");
  if (!guideNow().on || guideNow().who !== who) throw refuse("guide_ended");
}

/** `left`: its work can still be put back, as the AI was told to stop, or goes on (`StoppedAi`). */
export function stopGuide(
  byUser: boolean,
  left: "stopped" | "goes on" | undefined = byUser ? "stopped" : undefined,
): void {
  idle.cancel();
  dropTarget();
  const bar = guideNow();
  if (!bar.on) return;
  if (byUser) noteStop(bar.who, Date.now());
  setGuide({ on: false, line: "", ask: undefined, mode: "guide", undo: false, unfinished: undefined, hold: undefined });
  if (left) tellStopped(bar, byUser, left === "goes on" ? true : undefined);
  else if (bar.unfinished) tellStopped(bar, byUser, true);
}

/** The user's press on the stop: it means the AI that stood there when the hand came. Answers that one's bar. */
export function stopAsSeen(): AiGuideState {
  const now = guideNow();
  const before = replaced && Date.now() - replaced.at < AIM_MS ? replaced.bar : now;
  if (!now.on || before.who === now.who) {
    stopGuide(true);
    return now;
  }
  noteStop(before.who, Date.now());
  tellStopped(before, true);
  return before;
}

/** The user has done with what the bar tells. That stops nobody, and a limit that holds the AI goes on doing so. */
export function noteRead(): void {
  dropTarget();
  setGuide({ isRead: true, undo: false, unfinished: undefined });
}

/** Nothing of what the bar tells goes on. What its AI has changed can still be put back, beside it. */
export function leaveBar(): void {
  tellStopped(guideNow(), false, true);
  noteRead();
  setGuide({ mode: "guide" });
}

export function resumeGuide(): void {
  if (!guideNow().on) return;
  setGuide({ hold: undefined });
  keepGuide();
}

export function showUndoResult(line: string, isUnfinished = false): void {
  if (!guideNow().on) return;
  dropTarget();
  beside.begin();
  // In a hold the bar shows the hold's text in place of the line.
  const unfinished = isUnfinished ? line : undefined;
  setGuide({ undo: isUnfinished, unfinished, line, hold: guideNow().hold && line });
}
