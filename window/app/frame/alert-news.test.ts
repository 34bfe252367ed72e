/*
 * Checks that alertNews tells a firing once when window and expert both report it, without
 * swallowing news that merely resembles it.
 */
import { expect, test } from "vitest";
import { alertNews } from "./alert-news.ts";

test("an alert that the expert keeps too is one piece of news, and another at its level elsewhere is not the same", () => {
  const alerts = [{ id: "a", price: 4800, account: "mine" }];
  const fired = { alert: "a", name: "Gold", at: 2, read: false };
  // Matches the alert in both level and account; the first of the others shares only the level.
  const copy = { text: "copy", at: 1, price: { level: 4800, account: "mine" } };
  const others = [
    { text: "other account", at: 1, price: { level: 4800, account: "other" } },
    { text: "equity", at: 1 },
  ];
  const texts = (log: (typeof fired)[]) => alertNews([copy, ...others], log, alerts).map(({ text }) => text);
  expect(texts([fired])).toEqual(["other account", "equity", "Gold"]);
  // Once read, the window's firing no longer covers the expert's copy, so the copy appears.
  expect(texts([{ ...fired, read: true }])).toEqual(["copy", "other account", "equity"]);
});
