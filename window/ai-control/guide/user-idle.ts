import { t } from "../../../shared/i18n/t.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { hasPressedReal } from "../../base/state/held-presses.ts";
import { giveKeyboardBack } from "../../base/state/stray-keys.ts";
import { typingEnds } from "../../base/state/typing.ts";
import { keyboardTaken, lostWithScreen, userHasOpen } from "../../base/widgets/layers.ts";
import type { WindowRequest } from "../op.ts";
import { until } from "../waits.ts";
import { checkStillWanted } from "./guide.ts";
import { noteUserIsHere } from "./offer-time.ts";
import { guideNow, setGuide } from "./state.ts";
import { forgetTyped, noteTyped } from "./typed-texts.ts";

export const USER_IDLE_MS = 1500;
const BUSY_WAIT_MS = 8000;
/** Somebody who fills in a form also stops to think. */
const FILLING_MS = 30_000;
/** Whoever has touched nothing for so long has left, whatever stands open. */
const LEFT_MS = 2 * 60_000;
/** Enough to find the next button on the way to something. */
const ON_WAY_MS = 5000;

let userActedAt = Number.NEGATIVE_INFINITY;
/** Whether the user holds a button down: something dragged may rest for a while before it is dropped. */
let pressed = false;

/** Where the user entered something last, and when. */
let entered: { field: Element; at: number } | undefined;

function noteEntry({ isTrusted, target, type }: Event): void {
  if (!isTrusted || !(target instanceof Element)) return;
  entered = type === "submit" ? undefined : { field: target, at: Date.now() };
  if (target instanceof HTMLFormElement) forgetTyped(target);
  else noteTyped(target);
}

/** In a field of one line these keys only step its figure, which tells no entry. */
function noteStep({ isTrusted, target, key }: KeyboardEvent): void {
  if (isTrusted && (key === "ArrowUp" || key === "ArrowDown") && target instanceof HTMLInputElement) noteTyped(target);
}

/** The user is in the midst of a form of the shown screen. What it holds would be lost, and the rest typed elsewhere. */
export function userFillsForm(): boolean {
  if (!entered || Date.now() - entered.at >= FILLING_MS) return false;
  const { field } = entered;
  return field.isConnected && field.closest("#content") !== null && field.closest(".xterm") === null;
}

/**
 * Does what an AI does to `control`. If the user is in the midst of another field, the keyboard goes back there, to the place
 * where they were writing: the rest would go into the AI's field.
 */
export function besideUser<T>(control: Element, act: () => T): T {
  const field = document.activeElement;
  const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  const writes = isText && entered?.field === field && userFillsForm();
  const answer = act();
  if (writes && field !== control && document.activeElement === control) {
    giveKeyboardBack(field, { preventScroll: true });
  }
  return answer;
}

/** What the user does in one of these leaves what stands elsewhere as it is. */
const OWN_WORLDS = "[data-ai-region=chat], [data-ai-region=terminal]";
const worldOf = (target: EventTarget | null) =>
  (target instanceof Element && target.closest(OWN_WORLDS)?.getAttribute("data-ai-region")) || "";
/** One of the bar's answers asks for the PIN. */
const PIN_DIALOG = "[role=dialog]:has(input[type=password])";
const IDLE_KEYS = new Set(["Tab", "Shift", "Control", "Alt", "AltGraph", "Meta"]);

const pressedAt = new Map<string, number>();

/** Whether the user has since pressed anything that may have changed what the control acts on. */
export const userWentOn = (since: number, control: Element): boolean =>
  ["", worldOf(control)].some((world) => (pressedAt.get(world) ?? 0) >= since);

/** The user has just worked on the shown screen: what their press brings there may be on its way still, or unread. */
export const userIsAtWork = (): boolean => userWentOn(Date.now() - FILLING_MS, document.body);

function noteAct(event: Event): void {
  const { isTrusted, target, type } = event;
  if (isTrusted) noteUserIsHere();
  const answersTheAi = target instanceof Element && target.closest("[data-ai-overlay]");
  if (!isTrusted || answersTheAi) return;
  userActedAt = Date.now();
  const changesNothing =
    type === "wheel" ||
    (event instanceof KeyboardEvent && IDLE_KEYS.has(event.key)) ||
    (target instanceof Element && target.closest(PIN_DIALOG));
  if (!changesNothing) pressedAt.set(worldOf(target), userActedAt);
  pressed ||= type === "pointerdown";
}

/** The first move without a button counts as a release, too: a release outside the window isn't told. */
function noteRelease({ isTrusted, buttons }: PointerEvent): void {
  if (isTrusted) noteUserIsHere();
  if (!isTrusted || !pressed || buttons !== 0) return;
  userActedAt = Date.now();
  pressed = false;
}

/** From the window's start: the first request of an AI must know of what the user did just before it. */
export function watchUser(): () => void {
  const watching = new AbortController();
  for (const type of ["pointerdown", "keydown", "wheel"]) {
    addEventListener(type, noteAct, { capture: true, passive: true, signal: watching.signal });
  }
  for (const type of ["input", "submit"]) addEventListener(type, noteEntry, { capture: true, signal: watching.signal });
  addEventListener("keyup", noteStep, { capture: true, signal: watching.signal });
  for (const type of ["pointermove", "pointerup", "pointercancel"] as const) {
    addEventListener(type, noteRelease, { capture: true, passive: true, signal: watching.signal });
  }
  return () => watching.abort();
}

export const userIsIdle = (forMs = USER_IDLE_MS) => !pressed && Date.now() - userActedAt >= forMs;

/** Whether their next key is for what they did last, however long ago. On a new page they have done nothing yet. */
export const keepsKeyboard = (forMs: number): boolean => Number.isFinite(userActedAt) && userIsIdle(forMs);

const userRests = () => userIsIdle(FILLING_MS) && !keyboardTaken();

/** Nothing that was typed stands unsent on the shown screen, however long ago that was. */
const nothingTyped = () => !entered?.field.isConnected || entered.field.closest(".xterm") !== null;

/** Whether the program may show another screen by itself. */
export const mayTakeElsewhere = () => userRests() && nothingTyped();

/** Nobody is there, and nothing that was entered in a dialog would be lost with the shown screen. */
export const userHasLeft = (): boolean => userIsIdle(LEFT_MS) && !lostWithScreen(Math.max(...pressedAt.values()));

/** What the program opens by itself comes once the user rests: it takes a part of their screen. */
export const userRest = (): Promise<boolean> => until(userRests, Infinity, 1000);

/** Until the user has done nothing for some seconds, whatever is open. */
export const userPause = (): Promise<boolean> => until(() => userIsIdle(ON_WAY_MS), Infinity, 250);

const userIsThrough = () => until(() => userIsIdle(ON_WAY_MS) && !keyboardTaken() && !userHasOpen(), Infinity, 250);

/** Until the user, who has just done something, is through with what they are on the way to; nothing if they rest. */
export const userOnWay = (): Promise<boolean> | undefined => (userIsIdle(ON_WAY_MS) ? undefined : userIsThrough());

/**
 * Until the user is through with what they are writing or have open, however long they look at that, or with a row of presses
 * that trade or close; nothing without any.
 */
export function userBusy(): Promise<unknown> | undefined {
  const written = typingEnds()?.then(userBusy);
  return written ?? (userHasOpen() || hasPressedReal(ON_WAY_MS) ? userIsThrough() : undefined);
}

/** An AI doesn't reach for a control while the user's hand is at work. */
export async function waitUserIdle(request: WindowRequest): Promise<void> {
  if (userIsIdle()) return;
  const { line } = guideNow();
  const waiting = t("Menunggu Anda selesai");
  setGuide({ line: waiting });
  const inTime = await until(() => userIsIdle() || !guideNow().on, BUSY_WAIT_MS);
  checkStillWanted(request);
  if (guideNow().line === waiting) setGuide({ line });
  if (!inTime) throw refuse("user_busy");
}
