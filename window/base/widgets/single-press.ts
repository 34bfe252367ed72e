import type { KeyboardEvent, MouseEvent } from "react";
import { pressOnce } from "./keys.ts";

/** As long as two clicks count as a double one. */
export const DOUBLE_MS = 500;
const PRESSES = ["Enter", " "];

/**
 * Whether the latest key was the same Enter or Space again, as the second half of a double click is, on the same button or
 * on one that took the focus by itself.
 */
let keyDoubled = false;
let lastKey: Pick<globalThis.KeyboardEvent, "key" | "target" | "timeStamp"> | undefined;

/** An unsteady hand presses a second time as soon and as near as this, too slowly or too far aside for a double click. */
export const AGAIN_MS = 1200;
const AGAIN_PX = 8;

const controlOf = (at: Element): Element => at.closest("button, [role=button]") ?? at;

interface Press {
  at: number;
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
  return { at, x, y, on, around: new Map(controls.map((one) => [one, one.getBoundingClientRect()])) };
}

/** Whether the control has come to its place since that press, which was made right there a moment ago. */
function hasComeUnder({ timeStamp, clientX, clientY }: PointerEvent, control: Element, before: Press): boolean {
  if (timeStamp - before.at > AGAIN_MS || Math.hypot(clientX - before.x, clientY - before.y) > AGAIN_PX) return false;
  if (control === before.on) return false;
  const [was, is] = [before.around.get(control), control.getBoundingClientRect()];
  return !was || Math.hypot(is.x - was.x, is.y - was.y) > 1;
}

/** The latest press that was meant for what it fell on. */
let meant: Press | undefined;
/** Where the pointer pressed last, and on what; nowhere for who has used a key since. */
export const lastPressedAt = (): Readonly<Pick<Press, "x" | "y" | "on">> | undefined => meant;

/** How long after the first the latest press came, where it fell on what that one had brought under the hand. */
let strayAfter: number | undefined;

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
    strayAfter = meant && hasComeUnder(event, control, meant) ? event.timeStamp - meant.at : undefined;
    if (strayAfter === undefined && !onDisabled) meant = pressOf(event, control);
  },
  true,
);

// What was dragged is dropped where the hand is by now, and a second press comes there.
globalThis.document?.addEventListener(
  "pointerup",
  (event) => {
    const dragged =
      meant && strayAfter === undefined && Math.hypot(event.clientX - meant.x, event.clientY - meant.y) > AGAIN_PX;
    if (dragged) meant = pressOf(event, meant!.on);
  },
  true,
);

/** Whether a click fell on what the press before it, right there and at most `againMs` ago, has brought under the pointer. */
export const isOnNewcomer = ({ detail }: Pick<MouseEvent, "detail">, againMs = AGAIN_MS): boolean =>
  detail > 0 && strayAfter !== undefined && strayAfter < againMs;

/**
 * Whether a click or a press is the second of a hand that meant one: of a double click, or one on what has only just come
 * under the pointer, at most `againMs` ago. Whoever works fast on a button that stays where it is isn't held up by the latter.
 */
export const isSecondPress = (event: Pick<MouseEvent, "detail">, againMs = AGAIN_MS): boolean =>
  // Presses while the button was still disabled did nothing, so they don't count as the first of a double click.
  event.detail > 1 + idlePresses || isOnNewcomer(event, againMs);

globalThis.document?.addEventListener(
  "keydown",
  ({ key, target, timeStamp, repeat }) => {
    // Whoever has typed since presses anew.
    meant = undefined;
    if (repeat) return;
    const again = PRESSES.includes(key) && key === lastKey?.key && timeStamp - lastKey.timeStamp < DOUBLE_MS;
    const unmoved = target === lastKey?.target || (target instanceof Element && target.matches("[data-autofocus]"));
    keyDoubled = again && unmoved;
    lastKey = { key, target, timeStamp };
  },
  true,
);

/**
 * Spread it on a button, or on a row of them, whose press puts another button in its place: the next row's, or the yes to
 * its own question. Neither the second press of an unsteady hand or of a double click, nor a key pressed twice or held
 * down, presses that one.
 */
export const SINGLE_PRESS = {
  onClickCapture(event: MouseEvent): void {
    if (isSecondPress(event)) event.stopPropagation();
  },
  onKeyDown(event: KeyboardEvent): void {
    pressOnce(event);
    if (keyDoubled && event.target instanceof HTMLButtonElement) event.preventDefault();
  },
};
