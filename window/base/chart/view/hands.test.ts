/*
 * Drives `Hands` on a bare chart under fake timers, to hold down when `moving` is true.
 */
import { afterEach, expect, test, vi } from "vitest";
import { panDrag } from "./gestures.ts";
import { Hands } from "./hands.ts";
import { bareChart } from "./testing.ts";

const POINTER = { clientX: 300, clientY: 200, timeStamp: 0, pointerId: 1, buttons: 1 };
const WHEEL = { ...POINTER, deltaX: 0, deltaY: 100, deltaMode: 0, shiftKey: false, ctrlKey: false };

afterEach(() => void vi.useRealTimers());

test("a chart that is caught while it moves rests only when it is let go; a plain press moves nothing", () => {
  vi.useFakeTimers();
  const { camera, plot } = bareChart();
  const hands = new Hands(camera, plot, () => {});

  hands.wheel(WHEEL);
  hands.press(panDrag, POINTER);
  // This runs out the wheel's rest timer, so from here only the held press that caught the turn
  // can keep `moving` true.
  vi.runAllTimers();
  expect(hands.moving).toBe(true);
  hands.release(POINTER);
  expect(hands.moving).toBe(false);

  // Nothing was moving at this press, so it catches nothing.
  hands.press(panDrag, POINTER);
  expect(hands.moving).toBe(false);
});
