/*
 * Checks that damaged stored options are repaired field by field, that drawings are grouped into
 * sets with the chart's timeframe in front, and that the sessions layer stops at H1.
 */
import { expect, test } from "vitest";
import { fakeStorage } from "../../base/state/testing.ts";
import { sketch } from "../testing.ts";
import { fitsTimeframe } from "./layers.ts";
import { structureOptions } from "./options.ts";
import { structureSetsOf } from "./sets.ts";

// An unknown layer is dropped while the known one beside it stays. With no known layer left, or
// with text that isn't JSON, the default layers come back.
test.each([
  ['{"layers":["sessions","moon"],"density":"dense","ask":"true","lang":"de"}', ["sessions"]],
  ['{"layers":["moon"]}', ["structure", "zones", "liquidity"]],
  ["{", ["structure", "zones", "liquidity"]],
])("the stored options %s", (text, layers) => {
  fakeStorage().set("zuv.struktur.opts", text);
  expect(structureOptions.get()).toEqual({ layers, density: "compact", ask: false, lang: "id" });
});

test("the set of the chart's timeframe comes first, and other drawings belong to none", () => {
  // Bare "analisa" and the drawing without a set must both be left out.
  const list = ["analisa:H4", "analisa:M15", "analisa", undefined, "analisa:H1", "analisa:H4"].map((set) =>
    sketch("hline", [[0, 1]], set ? { set } : {}),
  );
  const sets = structureSetsOf(list, "M15").map(({ tf, drawings }) => `${tf} ${drawings.length}`);
  expect(sets).toEqual(["M15 1", "H1 1", "H4 2"]);
});

test("sessions are drawn up to H1", () => {
  expect(["M1", "H1", "H2", "M45"].map((tf) => fitsTimeframe("sessions", tf))).toEqual([true, true, false, false]);
});
