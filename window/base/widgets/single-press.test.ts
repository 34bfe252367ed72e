import { expect, onTestFinished, test, vi } from "vitest";

/** Rows of one list, each with a button; the first one stands under the hand. */
async function pressedRows() {
  vi.useFakeTimers();
  vi.advanceTimersByTime(10_000);
  class Button {
    closest = (selector: string) => (selector === ":disabled" ? null : this);
    matches = () => true;
    getBoundingClientRect = () => ({ x: 0, y: 30 * rows.indexOf(this) });
  }
  const rows = [new Button(), new Button(), new Button()];
  let over: Button | undefined;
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
  const { isSecondPress } = await import("./single-press.ts");
  return {
    close: () => void rows.shift(),
    cover: () => (over = new Button()),
    /** Whether a press that comes so much later counts for what stands there by then. */
    counts(afterMs: number, clientX = 10) {
      vi.advanceTimersByTime(afterMs);
      const facts = { timeStamp: performance.now(), target: under()[0], clientX, clientY: 10 };
      const event = new Event("pointerdown");
      for (const [name, value] of Object.entries(facts)) Object.defineProperty(event, name, { value });
      page.dispatchEvent(event);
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
  expect([650, 320, 1100, 650, 1201].map((ms) => counts(ms))).toEqual([false, false, false, false, true]);
  close();
  expect([counts(300), counts(300, 40)]).toEqual([false, true]);
});

test("what has come over the button hears whoever goes on pressing", async () => {
  const { counts, cover } = await pressedRows();
  counts(0);
  cover();
  expect([650, 500, 100].map((ms) => counts(ms))).toEqual([false, false, true]);
});
