import type { KeyboardEvent, MouseEvent } from "react";
import { actorNow } from "../data/actor.ts";
import { emit } from "../state/events.ts";
import { pressOnce } from "./keys.ts";

/** As long as two clicks count as a double one. */
export const DOUBLE_MS = 500;
const PRESSES = ["Enter", " "];

/** From a press with the pointer to a key that is meant for the question it has opened: that has to be read first. */
const READ_MS = 1000;

/**
 * Whether the latest key was meant for something else than the button that has the focus: it was the same Enter or Space
 * again, as the second half of a double click is, or that button took the focus by itself too short a time ago to be read.
 */
let keyStrayed = false;
let lastKey: Pick<globalThis.KeyboardEvent, "key" | "target" | "timeStamp"> | undefined;
/** The button that took the focus by itself, and when a key can be meant for it. */
let unread: { on: EventTarget; until: number } | undefined;

/** An unsteady hand presses a second time as soon and as near as this, too slowly or too far aside for a double click. */
export const AGAIN_MS = 1200;
const AGAIN_PX = 8;
/** From an answer on the screen to a press that takes it into account. */
const SEEN_MS = 500;

const CONTROLS = "button, [role=button]";
const controlOf = (at: Element): Element => at.closest(CONTROLS) ?? at;

interface Press {
  at: number;
  /** When the hand pressed there last, whatever was under it by then. */
  latest: number;
  x: number;
  y: number;
  on: Element;
  /** What stood within reach of a second press, and where. */
  around: ReadonlyMap<Element, DOMRect>;
}

function pressOf({ timeStamp: at, clientX: x, clientY: y }: PointerEvent, on: Element): Press {
  const steps = [-AGAIN_PX, 0, AGAIN_PX];
  const near = steps.flatMap((right) => steps.map((down) => document.elementFromPoint(x + right, y + down)));
  const controls = near.filter((one) => one !== null).map(controlOf);
  return { at, latest: at, x, y, on, around: new Map(controls.map((one) => [one, one.getBoundingClientRect()])) };
}

const isRightThere = ({ clientX, clientY }: PointerEvent, { x, y }: Press): boolean =>
  Math.hypot(clientX - x, clientY - y) <= AGAIN_PX;

/** Whether what was pressed stands there no more, or is a row about to go. What only covers it hasn't taken its place. */
const isGone = ({ on, x, y }: Press): boolean => !document.elementsFromPoint(x, y).includes(on);

/** Whoever goes on pressing where a button has gone still means that one, until they pause. */
const isSoonAfter = ({ timeStamp }: PointerEvent, before: Press): boolean =>
  timeStamp - (isGone(before) ? before.latest : before.at) <= AGAIN_MS;

/** Whether what is pressed has come under the hand since a press before, which was made right there. */
function hasComeUnder(event: PointerEvent, control: Element, before: Press): boolean {
  if (!isRightThere(event, before) || control === before.on) return false;
  // Between two rows lies what holds them.
  if (isGone(before) && !control.matches(CONTROLS)) return true;
  const [was, is] = [before.around.get(control), control.getBoundingClientRect()];
  return !was || Math.hypot(is.x - was.x, is.y - was.y) > 1;
}

/** The latest press that was meant for what it fell on. */
let meant: Press | undefined;
/** Where the pointer pressed last, and on what; nowhere for who has used a key since. */
export const lastPressedAt = (): Readonly<Pick<Press, "x" | "y" | "on">> | undefined => meant;

/** The presses whose user doesn't know yet what came of them, and until when. */
const unanswered = new Map<Press, number>();

/**
 * For what a press has just begun, and whose button may go before it is through: another press right there still means that
 * one. Answers what to call once its user is told.
 */
export function awaitAnswer(): () => void {
  const press = meant;
  // The yes to a question stands where that to the next one will, which names its own.
  if (!press || actorNow() || press.on.closest("[aria-modal]")) return () => {};
  unanswered.set(press, Number.POSITIVE_INFINITY);
  return () => void unanswered.set(press, performance.now() + SEEN_MS);
}

/** Whether the latest press of all was a second one, on what the first had brought under the hand. */
let isStray = false;

/** Whether the latest press fell on a disabled button, and how many did right before it. */
let onDisabled = false;
let idlePresses = 0;
globalThis.document?.addEventListener(
  "pointerdown",
  (event) => {
    idlePresses = onDisabled ? idlePresses + 1 : 0;
    const target = event.target instanceof Element ? event.target : document.documentElement;
    onDisabled = target.closest(":disabled") !== null;
    lastKey = undefined;
    const control = controlOf(target);
    for (const [press, until] of unanswered) if (event.timeStamp >= until) unanswered.delete(press);
    const before = [...unanswered.keys()].filter(isGone);
    if (meant && isSoonAfter(event, meant)) before.push(meant);
    isStray = before.some((press) => hasComeUnder(event, control, press));
    if (!isStray && !onDisabled) meant = pressOf(event, control);
    else if (meant && isRightThere(event, meant)) meant.latest = event.timeStamp;
  },
  true,
);

// What was dragged is dropped where the hand is by now, and a second press comes there.
globalThis.document?.addEventListener(
  "pointerup",
  (event) => {
    if (meant && !isStray && !isRightThere(event, meant)) meant = pressOf(event, meant.on);
  },
  true,
);

/** Whether a click fell on what the press before it, right there and a moment ago, has brought under the pointer. */
export const isOnNewcomer = ({ detail }: Pick<MouseEvent, "detail">): boolean => detail > 0 && isStray;

/**
 * Whether a click or a press is the second of a hand that meant one: of a double click, or one on what has only just come
 * under the pointer. Whoever works fast on a button that stays where it is isn't held up by the latter.
 */
export const isSecondPress = (event: Pick<MouseEvent, "detail">): boolean =>
  // Presses while the button was still disabled did nothing, so they don't count as the first of a double click.
  event.detail > 1 + idlePresses || isOnNewcomer(event);

globalThis.document?.addEventListener(
  "keydown",
  ({ key, target, timeStamp, repeat }) => {
    // Whoever has typed since presses anew.
    meant = undefined;
    if (repeat) return;
    const isPress = PRESSES.includes(key);
    const again = isPress && key === lastKey?.key && timeStamp - lastKey.timeStamp < DOUBLE_MS;
    const unmoved = target === lastKey?.target || (target instanceof Element && target.matches("[data-autofocus]"));
    const isUnread = isPress && target === unread?.on && timeStamp < unread.until;
    keyStrayed = (again && unmoved) || isUnread;
    lastKey = { key, target, timeStamp };
  },
  true,
);

globalThis.document?.addEventListener(
  "focusin",
  ({ target, timeStamp }) => {
    const isOwn = target instanceof Element && target.matches("[data-autofocus]") && lastKey?.key !== "Tab";
    // Whoever has opened it by a key has their hand there, and looks at it.
    const isByKey = lastKey !== undefined && PRESSES.includes(lastKey.key);
    unread = isOwn ? { on: target, until: timeStamp + (isByKey ? DOUBLE_MS : READ_MS) } : undefined;
  },
  true,
);

/** A click on a newcomer that was no double one may have been meant, so its user is told. */
function drop(event: Pick<MouseEvent, "detail" | "stopPropagation">): void {
  event.stopPropagation();
  if (isOnNewcomer(event) && event.detail !== 2) emit("zuv:press-dropped");
}

/**
 * Called by a button whose press moves the page under the hand, since what holds the button goes. Nothing there hears the
 * hand's second press, whatever it falls on.
 */
export function dropSecondPresses(): void {
  const end = new AbortController();
  const hear = (event: globalThis.MouseEvent) => {
    // An AI's press in between isn't the hand's.
    if (!event.isTrusted) return;
    if (!isSecondPress(event)) return end.abort();
    event.preventDefault();
    if (event.type === "click") drop(event);
    else event.stopPropagation();
  };
  for (const type of ["mousedown", "click", "dblclick"] as const) {
    document.addEventListener(type, hear, { capture: true, signal: end.signal });
  }
}

/**
 * Spread it on a button, or on a row of them, whose press puts another button in its place: the next row's, or the yes to
 * its own question. Neither the second press of an unsteady hand or of a double click, nor a key pressed twice, held down
 * or too soon to have read it, presses that one.
 */
export const SINGLE_PRESS = {
  onClickCapture(event: MouseEvent): void {
    if (isSecondPress(event)) drop(event);
  },
  onKeyDown(event: KeyboardEvent): void {
    pressOnce(event);
    if (keyStrayed && event.target instanceof HTMLButtonElement) event.preventDefault();
  },
};
