/*
 * Checks the order, the search and the chart name of listed alerts.
 */
import { expect, test } from "vitest";
import { alertWith } from "../testing.ts";
import { type AlertSort, foundAlerts, sortedAlerts, watchedChart } from "./listing.ts";

/**
 * The mixed case matters: by character codes "C" would come before "b". The "xau" in a message
 * must not be found, so " xAu " finds only the alert with that symbol.
 */
const LIST = [
  alertWith({ id: "old", name: "b", created: 1, message: "xau" }),
  alertWith({ id: "paused", name: "C", created: 3, state: "paused", symbol: "XAUUSD" }),
  alertWith({ id: "new", name: "A", created: 2 }),
];

test.each<[AlertSort, string, string]>([
  ["baru", "", "paused new old"],
  ["nama", "", "new old paused"],
  ["status", "", "new old paused"],
  ["baru", " xAu ", "paused"],
])("by %s, searching for %j", (sort, search, ids) => {
  const found = foundAlerts(sortedAlerts(LIST, sort), search);
  expect(found.map(({ alert }) => alert.id).join(" ")).toBe(ids);
});

test("an alert on a drawn line tells its timeframe, one at a price doesn't", () => {
  const alert = alertWith({ symbol: "XAUUSD", tf: "H4" });
  expect(watchedChart(alert)).toBe("XAUUSD");
  expect(watchedChart({ ...alert, line: { drawing: 1, name: "Ray" } })).toBe("XAUUSD H4");
});
