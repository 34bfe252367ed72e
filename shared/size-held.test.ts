import { expect, test } from "vitest";
import { type SizeHeld, sizeHeld } from "./size-held.ts";
import type { WatchConfig } from "./watch.ts";

const lot = (lot: number) => ({ sizing: { mode: "lot", lot }, exits: "ai" }) as const;
const risk = (percent: number) => ({ sizing: { mode: "risk", percent }, exits: "ai" }) as const;

test.each<[string, Pick<WatchConfig, "sizing" | "exits"> | undefined, SizeHeld | undefined]>([
  ["Pullbacks on gold.", lot(1), undefined],
  ["Half the size", lot(0.01), "unread"],
  ["Half the size", undefined, "unread"],
  ["Risk 0.5%", undefined, undefined],
  ["Smallest lot", lot(0.01), undefined],
  ["0.01 lot", lot(0.01), undefined],
  ["0.01 lot", lot(0.02), "larger"],
  ["0.01 lot", risk(1), "some"],
  ["Risk half a percent", lot(0.01), undefined],
  ["Risk half a percent", { ...lot(0.01), exits: "manual" }, "larger"],
  ["Risk half a percent", lot(0.5), "some"],
  ["Risk half a percent", risk(0.5), undefined],
  ["Risk half a percent", risk(1), "larger"],
  ["Ask me above 20 dollars", undefined, "some"],
  ["Ask me above 20 dollars", lot(0.01), "some"],
  ["Ask me above half a percent", risk(1), "some"],
  ["Ask me above half a percent", risk(0.5), undefined],
  ["Ask me above 0.05 lots", lot(0.05), undefined],
])("what its user is told beforehand of %s with %j: %s", (said, watch, held) =>
  expect(sizeHeld(said, watch)).toBe(held),
);
