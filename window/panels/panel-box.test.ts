/*
 * Covers the reading of a stored panel box and the geometry of dragging and resizing it. The
 * expected figures follow from the toolbox defaults, a host of 1000 by 600 and the least sizes
 * below.
 */
import { expect, test } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { toolboxBoxStore } from "./panel-box.ts";
import { draggedTo, resizedBy } from "./use-panel-box.ts";

const defaults = toolboxBoxStore.get();
const host = { width: 1000, height: 600 };
const least = { h: 140, w: 320, fw: 420, fh: 180 };

test("a stored box is mended field by field", () => {
  const storage = fakeStorage();
  const read = (value: unknown) => {
    storage.set("zuv.toolbox", JSON.stringify(value));
    return toolboxBoxStore.get();
  };
  expect(read({ mode: "float", fw: 50 })).toEqual({ ...defaults, mode: "float", fw: 420 });
  // Values of the wrong type fall back to the default, while numbers out of range move to the
  // nearest bound.
  const spoilt = { shown: "yes", mode: 3, pos: "middle", h: null, w: 99999, fx: -5 };
  expect(read(spoilt)).toEqual({ ...defaults, w: 3000, fx: 0 });
  expect(read("nonsense")).toEqual(defaults);
});

// At 820 wide, the box stops at 1000 - 820 = 180 from the left; downwards, 40 of the 600 stay in
// view.
test("a floating box can always be taken hold of", () => {
  expect(draggedTo({ ...defaults, fx: 5000, fy: 5000 }, 0, 0, host)).toEqual({ fx: 180, fy: 560 });
  expect(draggedTo({ ...defaults, fx: 50, fy: 50 }, 0, 0, { width: 100, height: 30 })).toEqual({ fx: 0, fy: 0 });
  expect(draggedTo({ ...defaults, fx: 10, fy: 10, fw: 820 }, 900, -50, host)).toEqual({ fx: 180, fy: 0 });
});

// At the bottom the height ends at 480, four fifths of the host.
test("a docked box grows away from its edge, within its host", () => {
  expect(resizedBy(defaults, "bottom", 0, -1000, host, least)).toEqual({ h: 480 });
  expect(resizedBy(defaults, "bottom", 0, 1000, host, least)).toEqual({ h: 140 });
  expect(resizedBy(defaults, "left", 50, 0, host, least)).toEqual({ w: 670 });
  expect(resizedBy(defaults, "right", 50, 0, host, least)).toEqual({ w: 570 });
  expect(resizedBy(defaults, "float", 500, 20, host, least)).toEqual({ fw: 1000, fh: 400 });
});
