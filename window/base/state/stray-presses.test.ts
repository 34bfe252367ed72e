/*
 * Plays a hand over a fake list of buttons and asks whether its press was stray. `listUnderHand`
 * puts up a mocked clock and page before it imports the module, which attaches its listeners as it
 * loads; resetting the modules gives each test a state of its own. The tests let the hand arrive,
 * push the list down by 30, and press the button that then stands at 30, under the hand's fixed
 * height of 35.
 */
import { expect, onTestFinished, test, vi } from "vitest";

/** Two buttons below each other, in a list that something may push down. */
async function listUnderHand(secondAt = 30) {
  vi.useFakeTimers();
  // The time of the last look starts at 0, and a first move within 200 ms of that would record no
  // places.
  vi.advanceTimersByTime(10_000);
  let pushed = 0;
  class Button {
    readonly isConnected = true;
    readonly #top: number;
    constructor(top: number) {
      this.#top = top;
    }
    closest = () => this;
    getBoundingClientRect = () => ({ left: 0, right: 50, top: this.#top + pushed, bottom: this.#top + pushed + 20 });
  }
  const buttons = [new Button(0), new Button(secondAt)];
  const page = Object.assign(new EventTarget(), { querySelectorAll: () => buttons });
  vi.stubGlobal("document", page);
  vi.stubGlobal("Element", Button);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  vi.resetModules();
  const { holdWhatMoves, takeStrayPress } = await import("./stray-presses.ts");
  let clientX = 10;
  const hand = (type: string, target: Button | null = null) => {
    const event = Object.assign(new Event(type), { clientX, clientY: 35 });
    // `timeStamp` has to come from the mocked clock, since the module compares it with
    // `performance.now()`.
    page.dispatchEvent(
      Object.defineProperties(event, { timeStamp: { value: performance.now() }, target: { value: target } }),
    );
  };
  return {
    holdWhatMoves,
    move(px: number) {
      clientX = (clientX + px) % 50;
      hand("pointermove");
    },
    push() {
      pushed = 30;
      hand("pointerover");
    },
    isStray() {
      hand(
        "pointerdown",
        buttons.find((one) => one.getBoundingClientRect().top === 30),
      );
      return takeStrayPress();
    },
  };
}

// At rest, the next look comes 1000 ms after the push: a press at 900 still knows the second
// button at 30, one at 1100 finds the first already there.
test.each([
  ["as the hand was on its way", 20, 400, true],
  ["long before the hand arrived", 20, 1500, false],
  ["under a hand at rest, just now", 0.01, 900, true],
  ["under a hand at rest, a while ago", 0.01, 1100, false],
])("buttons moved %s", async (_, px, after, expected) => {
  const { move, push, isStray } = await listUnderHand();
  move(20);
  vi.advanceTimersByTime(3000);
  move(px);
  push();
  for (let ms = 0; ms < after; ms += 100) {
    vi.advanceTimersByTime(100);
    move(px);
  }
  expect(isStray()).toBe(expected);
  // The next press is meant.
  expect(isStray()).toBe(false);
});

test.each([
  ["an AI's", 2400, true],
  ["an AI's, a while ago", 2600, false],
  ["the user's own", 100, false],
])("a button came under a hand at rest where none stood, by %s doing", async (who, after, expected) => {
  // With the second button at 60, nothing covers 35 before the push, so only what is under way can
  // make the press stray, and that counts for 2500 ms.
  const { holdWhatMoves, move, push, isStray } = await listUnderHand(60);
  move(20);
  vi.advanceTimersByTime(3000);
  if (who === "the user's own") push();
  else await holdWhatMoves(push);
  vi.advanceTimersByTime(after);
  expect(isStray()).toBe(expected);
});
