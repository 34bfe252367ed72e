import { expect, onTestFinished, test, vi } from "vitest";

/** Rows of one list, each with a button; the first one stands under the hand. */
async function pressedRows() {
  vi.useFakeTimers();
  vi.advanceTimersByTime(10_000);
  class Button {
    /**
     * Answers the search for a control with itself, but null for `:disabled` and `[aria-modal]`,
     * so a row is neither idle nor part of a question.
     */
    closest = (selector: string) => (selector.includes("button") ? this : null);
    matches = () => true;
    /**
     * Worked out on each call, so the rows below move up by 30 once the first is closed.
     */
    getBoundingClientRect = () => ({ x: 0, y: 30 * rows.indexOf(this) });
  }
  const rows = [new Button(), new Button(), new Button()];
  let over: Button | undefined;
  // Topmost first. A covered row stays in the list and so isn't gone, while a closed one drops out
  // of it.
  const under = () => [over, rows[0]].filter((one) => one !== undefined);
  const page = Object.assign(new EventTarget(), {
    elementFromPoint: () => under()[0],
    elementsFromPoint: under,
  });
  vi.stubGlobal("document", page);
  vi.stubGlobal("Element", Button);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  vi.resetModules();
  const { awaitAnswer, isSecondPress } = await import("./single-press.ts");
  return {
    awaitAnswer,
    close: () => void rows.shift(),
    cover: () => (over = new Button()),
    /** Whether a press that comes so much later counts for what stands there by then. */
    counts(afterMs: number, clientX = 10) {
      vi.advanceTimersByTime(afterMs);
      // The event's own `timeStamp` and `target` can't be assigned, hence `defineProperty` below.
      // The time comes from the faked clock.
      const facts = { timeStamp: performance.now(), target: under()[0], clientX, clientY: 10 };
      const event = new Event("pointerdown");
      for (const [name, value] of Object.entries(facts)) Object.defineProperty(event, name, { value });
      page.dispatchEvent(event);
      // With a detail of 1 the double click rule stays out of it, and only what has come under the
      // hand decides.
      return !isSecondPress({ detail: 1 });
    },
  };
}

test("whoever goes on pressing where a row has closed presses no other, until they pause or go elsewhere", async () => {
  const { counts, close } = await pressedRows();
  expect(counts(0)).toBe(true);
  // The broker is slow.
  expect(counts(650)).toBe(true);
  close();
  // Each dropped press starts the wait of 1200 ms again, so 1100 is still too soon though far more
  // has passed since the row closed. 1201 is a pause.
  expect([650, 320, 1100, 650, 1201].map((ms) => counts(ms))).toEqual([false, false, false, false, true]);
  close();
  // 30 pixels aside is beyond the reach of 8, so that press counts at once.
  expect([counts(300), counts(300, 40)]).toEqual([false, true]);
});

test("until what a press has begun is answered, one in its place presses no other, however late or roundabout", async () => {
  const { counts, close, awaitAnswer } = await pressedRows();
  counts(0);
  const answered = awaitAnswer();
  close();
  // The press at 40 becomes the latest meant one, yet the unanswered one still guards its own
  // place 2000 ms later.
  expect([counts(1500), counts(100, 40), counts(2000)]).toEqual([false, true, false]);
  answered();
  // The guard ends 500 ms after the answer: 499 falls short, and one more reaches it.
  expect([counts(499), counts(1)]).toEqual([false, true]);
});

test("what has come over the button hears whoever goes on pressing", async () => {
  const { counts, cover } = await pressedRows();
  counts(0);
  cover();
  // The covered button is still there, so time runs from the first press and dropped ones don't
  // prolong it: 650 and 1150 are within 1200, 1250 is not.
  expect([650, 500, 100].map((ms) => counts(ms))).toEqual([false, false, true]);
});

test("where a button has gone and the page has moved up, the rest of a double click reaches nothing", async () => {
  const page = Object.assign(new EventTarget(), { elementFromPoint: () => null, elementsFromPoint: () => [] });
  vi.stubGlobal("document", page);
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.resetModules();
  const { dropSecondPresses } = await import("./single-press.ts");
  /** Whether the page hears it. */
  const hears = (type: string, detail: number, isTrusted = true) => {
    const event = new Event(type, { cancelable: true });
    const stopPropagation = vi.fn();
    Object.defineProperties(event, {
      detail: { value: detail },
      isTrusted: { value: isTrusted },
      stopPropagation: { value: stopPropagation },
    });
    page.dispatchEvent(event);
    return !event.defaultPrevented && stopPropagation.mock.calls.length === 0;
  };
  dropSecondPresses();
  // An AI that was allowed to presses at once.
  expect(hears("click", 0, false)).toBe(true);
  expect(["mousedown", "click", "dblclick"].map((type) => hears(type, 2))).toEqual([false, false, false]);
  // The single press ends the listening, so even a detail of 2 gets through after it.
  expect([1, 2].map((detail) => hears("mousedown", detail))).toEqual([true, true]);
});

/** A question has opened, and its button has taken the focus by itself. */
async function askedBy(opening: "click" | "Enter" | "Tab") {
  const page = Object.assign(new EventTarget(), { elementFromPoint: () => null, elementsFromPoint: () => [] });
  class Button {
    closest = () => null;
    matches = (selector: string) => selector === "[data-autofocus]";
  }
  vi.stubGlobal("document", page);
  vi.stubGlobal("Element", Button);
  vi.stubGlobal("HTMLButtonElement", Button);
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.resetModules();
  const { SINGLE_PRESS } = await import("./single-press.ts");
  const yes = new Button();
  const send = (type: string, facts: object) => {
    const event = new Event(type, { cancelable: true });
    for (const [name, value] of Object.entries(facts)) Object.defineProperty(event, name, { value });
    page.dispatchEvent(event);
    return event;
  };
  if (opening === "click") send("pointerdown", { timeStamp: 0, target: new Button() });
  else send("keydown", { timeStamp: 0, target: new Button(), key: opening });
  // Must follow the opening event, since the kind of that event sets how long the button counts as
  // unread: 1000 ms after a pointer, 500 after Enter, not at all after Tab.
  send("focusin", { timeStamp: 0, target: yes });
  /** Whether a key that comes so much later presses the button. */
  return (key: string, timeStamp: number) => {
    const event = send("keydown", { timeStamp, target: yes, key });
    // The page's listener has judged the key by now; this handler only acts on that verdict.
    SINGLE_PRESS.onKeyDown(event as unknown as Parameters<typeof SINGLE_PRESS.onKeyDown>[0]);
    return !event.defaultPrevented;
  };
}

test.each([
  ["click", 800, false],
  ["click", 1000, true],
  ["Enter", 400, false],
  ["Enter", 500, true],
  ["Tab", 100, true],
] as const)("a button that has got the focus by %s hears a key after %i ms: %s", async (opening, afterMs, isHeard) => {
  const hears = await askedBy(opening);
  // Space, not Enter, so that the rule against the same key twice can't be what stops it.
  expect(hears(" ", afterMs)).toBe(isHeard);
  // Whoever means it presses again.
  expect(hears("Enter", afterMs + 1000)).toBe(true);
});
