/** Spread it on what holds buttons that do something real at one press: a press on one that has just come there is stray. */
export const ONE_PRESS = { "data-one-press": "" };

const BUTTONS = "button, [role=button]";

/** From choosing a button to pressing it, and from seeing that another has come under the hand. */
const AIM_MS = 1000;
const LOOK_MS = 200;
/** The same where the user has called for nothing. A screen that opens for the first time is loaded late, too. */
const UNASKED_MS = 2500;
/** A list glides on for as long after its user has turned the wheel. */
const GLIDE_MS = 300;
/** A hand that only trembles, or presses, is at rest. */
const REST_PX = 8;

interface Look {
  at: number;
  places: ReadonlyMap<Element, DOMRect>;
}

/** Where the buttons have stood since the hand set out; with a hand at rest, since it came there. */
let looks: readonly Look[] = [];
let next: ReturnType<typeof setTimeout> | undefined;
let lookedAt = 0;
let movedAt = 0;
let [x, y] = [0, 0];
let isStray = false;
/** What changes the screen, and isn't the user's own doing. */
let underWay = 0;

function look(): void {
  const at = performance.now();
  const buttons = [...document.querySelectorAll(BUTTONS)];
  const places = new Map(buttons.map((button) => [button, button.getBoundingClientRect()]));
  looks = [...looks.filter((one) => at - one.at < AIM_MS), { at, places }];
  lookedAt = at;
}

function lookIn(ms: number): void {
  clearTimeout(next);
  next = setTimeout(look, ms);
}

/** What the user's own hand has moved is no surprise. */
function beginAnew(ms: number): void {
  looks = [];
  lookedAt = performance.now();
  lookIn(ms);
}

const isAtRest = ({ clientX, clientY }: PointerEvent) => Math.hypot(clientX - x, clientY - y) <= REST_PX;

const covers = ({ left, right, top, bottom }: DOMRect, { clientX, clientY }: PointerEvent) =>
  clientX >= left && clientX < right && clientY >= top && clientY < bottom;

/**
 * Whether the button has come to where another one stood when the hand chose it, and that one stands elsewhere by now. What
 * isn't the user's own doing may bring it to where none stood, too.
 */
function hasTakenPlace(pressed: Element, press: PointerEvent): boolean {
  return looks.some(({ at, places }) => {
    const isOld = press.timeStamp - at > AIM_MS && at < movedAt;
    const was = places.get(pressed);
    if (isOld || (was && covers(was, press))) return false;
    return (
      underWay > 0 ||
      [...places].some(
        ([other, place]) => covers(place, press) && other.isConnected && !covers(other.getBoundingClientRect(), press),
      )
    );
  });
}

/**
 * Whether the press under way may be meant for another button, which stood there a moment ago: a note has come above them, a
 * panel has opened, a line has followed its price. Nobody has to tell of what moves them. It holds for all that stand in what
 * `ONE_PRESS` marks, and is answered once.
 */
export function takeStrayPress(): boolean {
  const was = isStray;
  isStray = false;
  return was;
}

/** Does what isn't the user's own doing. */
export async function holdWhatMoves<T>(act: () => T): Promise<Awaited<T>> {
  underWay++;
  try {
    return await act();
  } finally {
    setTimeout(() => underWay--, UNASKED_MS);
  }
}

globalThis.document?.addEventListener(
  "pointermove",
  (event) => {
    if (isAtRest(event)) return;
    movedAt = event.timeStamp;
    [x, y] = [event.clientX, event.clientY];
    if (performance.now() - lookedAt >= LOOK_MS) look();
    lookIn(LOOK_MS);
  },
  { capture: true, passive: true },
);
// Also told of what comes under a hand at rest, which has seen it a moment later.
globalThis.document?.addEventListener(
  "pointerover",
  (event) => isAtRest(event) && lookIn(underWay > 0 ? UNASKED_MS : AIM_MS),
  true,
);
globalThis.document?.addEventListener(
  "pointerdown",
  (event) => {
    const pressed = event.target instanceof Element ? event.target.closest(BUTTONS) : null;
    isStray = pressed?.closest("[data-one-press]") ? hasTakenPlace(pressed, event) : false;
    beginAnew(LOOK_MS);
  },
  true,
);
globalThis.document?.addEventListener("keydown", () => (isStray = false), true);
globalThis.document?.addEventListener("wheel", () => beginAnew(GLIDE_MS), { capture: true, passive: true });
