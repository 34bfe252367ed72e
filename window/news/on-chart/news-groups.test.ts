import { expect, it } from "vitest";
import { bareChart, HOUR, START } from "../../base/chart/view/testing.ts";
import { groupNews } from "./news-groups.ts";

it("groups releases less than 12 pixels from a group's first", () => {
  // Each at the candle of its time, also late in that.
  const events = [402, 100, 400.9, 401].map((bar) => ({ t: START + bar * HOUR, label: `${bar}` }));
  const groups = groupNews(events, bareChart().plot().geo);
  expect(groups.map(({ items }) => items.map((item) => item.label))).toEqual([["400.9", "401"], ["402"]]);
});
