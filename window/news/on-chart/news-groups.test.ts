import { expect, it } from "vitest";
import { bareChart, HOUR, START } from "../../base/chart/view/testing.ts";
import { groupNews } from "./news-groups.ts";

it("groups releases less than 12 pixels from a group's first", () => {
  const events = [402, 100, 400, 401].map((bar) => ({ t: START + bar * HOUR, label: `${bar}` }));
  const groups = groupNews(events, bareChart().plot().geo);
  expect(groups.map(({ items }) => items.map((item) => item.label))).toEqual([["400", "401"], ["402"]]);
});
