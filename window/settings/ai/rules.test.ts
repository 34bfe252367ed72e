/*
 * Pins down the small rules behind the AI settings: which preset a set of permissions amounts to,
 * when the slip overrules them, how limits are worded, and how a stored number or a role's model
 * is merged in. The functions are called directly, without rendering a component.
 */
import { expect, test } from "vitest";
import { AI_UI_PRESETS, PERMS_DEFAULT } from "../../../shared/ai-presets.ts";
import { limitsText, unsetLimitsText } from "./limit-texts.ts";
import { matchingPreset, slipOverrules } from "./permission-kinds.ts";
import { withModel, withStored } from "./team-change.ts";

// Each row is laid over the defaults, so the empty one shows that the defaults themselves count as
// full. A single deviating field, such as stepsPerSession, is enough to match no preset.
test.each([
  [{}, "full"],
  [{ ...AI_UI_PRESETS.balanced, risk: "auto" }, "balanced"],
  [{ ...AI_UI_PRESETS.careful, alert: "auto" }, undefined],
  [{ stepsPerSession: 1 }, undefined],
] as const)("permissions with %j are the preset %s", (changed, preset) => {
  expect(matchingPreset({ ...PERMS_DEFAULT, ...changed })).toBe(preset);
});

// The first two rows differ in order alone: once order is "never" as well, there is nothing left
// to tell.
test.each([
  ["act", "slip", { position: "never" }, true],
  ["act", "slip", { order: "never", position: "never" }, false],
  ["act", "auto", {}, false],
  ["guide", "slip", {}, false],
] as const)("the terminal at %s, orders %s, %j: told of the slip: %s", (terminal, terminalOrders, changed, told) => {
  const aiUiControl = { terminal, chat: "act", mcp: "act" } as const;
  expect(slipOverrules({ aiUiControl, terminalOrders, aiUiPermissions: { ...PERMS_DEFAULT, ...changed } })).toBe(told);
});

// A null limit moves from the first text to the second. With no risk and a daily loss of 1500, the
// first ends in "1.500 USD" and the second names the risk alone.
test.each([
  [null, null, ".", "rugi harian maksimal, risiko per order maksimal."],
  [null, 1500, ", rugi harian 1.500 USD.", "risiko per order maksimal."],
  [12.5, 50, ", risiko per order 12,50 USD, rugi harian 50 USD.", undefined],
])("a risk of %s and a daily loss of %s are told, or told as missing", (risk, loss, end, unset) => {
  const limits = {
    max_lot_per_order: 0.1,
    max_assistant_entries: 3,
    max_risk_per_trade_usd: risk,
    max_daily_loss_usd: loss,
  };
  expect(limitsText(limits)).toBe(`Batas yang menahan AI: lot maksimal 0,10 per order, paling banyak 3 entry${end}`);
  expect(unsetLimitsText(limits)?.match(/: (.*?\.)/)?.[1]).toBe(unset);
});

test("a stored value stands among the usual ones, once", () => {
  expect(withStored([0, 200, 1000], 300)).toEqual([0, 200, 300, 1000]);
  expect(withStored([5, 15], 15)).toEqual([5, 15]);
});

// toStrictEqual also fails on a key that holds undefined, so the entry must really be gone.
test("a role that follows the preset has no entry", () => {
  expect(withModel({ analyst: "opus", risk: "opus" }, "risk", "")).toStrictEqual({ analyst: "opus" });
});
