import { expect, test } from "vitest";
import { quickOrderPatch } from "./quick-settings.ts";

test("choosing a quick mode settles both settings behind it, and that it was chosen", () => {
  expect(quickOrderPatch({ mode: "slip" })).toEqual({ quickBeast: false, oneClick: false, beastSeen: true });
  expect(quickOrderPatch({ limit: 20, ageSec: 5 })).toEqual({ beastLimit: 20, beastAgeSec: 5 });
});
