/*
 * Resumes a paused alert through switchAlert and reads the outcome from the store. The PIN is
 * mocked as refused, so an alert that needs it stays paused, and one that doesn't turns active.
 * The call count shows that nobody was asked needlessly.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { switchAlert } from "./alert-switch.ts";
import { DEFAULT_ALERT_NOTIFY } from "./records.ts";
import { priceAlerts } from "./store.ts";
import { alertWith } from "./testing.ts";

/**
 * Hoisted, because the mock factories below are lifted above the imports. The mode sits in an
 * object so that readSettings sees each case's value.
 */
const { requireAiPin, mode } = vi.hoisted(() => ({ requireAiPin: vi.fn(), mode: { now: "auto" } }));
vi.mock("../pin/state.ts", () => ({ requireAiPin }));
vi.mock("../base/state/settings.ts", () => ({
  readSettings: async () => ({ ok: true, data: { team: { mode: mode.now } } }),
}));

beforeEach(() => {
  fakeStorage();
  requireAiPin.mockReset().mockResolvedValue(false);
});

test.each([
  ["an automatic team", "auto", "look for a setup", "paused"],
  ["a team that leaves the order to its user", "advisor", "look for a setup", "active"],
  ["nobody", "auto", undefined, "active"],
])("an alert that puts %s to work is resumed without a PIN or not", async (_, teamMode, team, state) => {
  mode.now = teamMode;
  const alert = alertWith({ state: "paused", account: "A", notify: { ...DEFAULT_ALERT_NOTIFY, team } });
  priceAlerts.set([alert]);
  await switchAlert(alert, "active");
  expect(priceAlerts.get()[0].state).toBe(state);
  expect(requireAiPin).toHaveBeenCalledTimes(state === "paused" ? 1 : 0);
});
