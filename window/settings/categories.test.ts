/*
 * Checks which category a hash opens, and which categories the PIN closes in each of its states.
 */
import { expect, test } from "vitest";
import type { PinView } from "../../shared/pin.ts";
import { type CategoryId, categoryFromHash, isPinClosed, SETTINGS_CATEGORIES } from "./categories.ts";

// Segments after the second don't matter here. "toString" exists on every plain object by
// inheritance, so only a lookup of own keys turns it down.
test.each([
  ["#/pengaturan/order", "order"],
  ["#pengaturan/app/mt5", "app"],
  ["#/pengaturan", undefined],
  ["#/pengaturan/toString", undefined],
])("%s opens %s", (hash, id) => expect(categoryFromHash(hash)).toBe(id));

const pin = (set: boolean, granted: boolean, ask: Partial<PinView["cfg"]["ask"]> = {}) =>
  ({ set, granted, cfg: { ask: { risk: false, ai: false, ...ask } } }) as PinView;

// The closed ids are joined in the order of `SETTINGS_CATEGORIES`, so moving a category there can
// change these strings.
test.each<[string, PinView | undefined, string]>([
  ["while nothing is known of a PIN", undefined, "order ai aman"],
  ["without a PIN", pin(false, true, { ai: true }), ""],
  ["with a PIN", pin(true, false), "aman"],
  ["with a PIN that also guards others", pin(true, false, { risk: true, ai: true }), "order ai aman"],
  ["after the PIN was given", pin(true, true, { risk: true }), ""],
])("%s these are closed: %s", (_, view, closed) => {
  const ids = Object.keys(SETTINGS_CATEGORIES) as CategoryId[];
  expect(ids.filter((id) => isPinClosed(id, view)).join(" ")).toBe(closed);
});
