/*
 * Checks how chart settings are read, offered in the dialog and kept as templates. Each test
 * starts with fake storage, and most expectations are the defaults plus the differences, so they
 * hold when a default changes.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { CHART_SETTINGS_DEFAULTS, normalizeChartSettings } from "../../base/chart-settings.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { chartSettingsSchema } from "./sections.ts";
import { chartTemplates, deleteTemplate, saveTemplate } from "./templates.ts";

beforeEach(() => void fakeStorage());

// Each row is a stored value and what should differ from the defaults. Numbers out of range are
// clamped and padRight is rounded from 3.6 to 4, while unknown names and wrong types are dropped.
test.each([
  [
    { palette: "pink", text: 20, padRight: 3.6, extra: 1 },
    { text: 14, padRight: 4 },
  ],
  [{ lineBuy: "#AABBCC", lineSell: "#abc" }, { lineBuy: "#aabbcc" }],
  [
    { precision: 0, padTop: 2.5 },
    { precision: 0, padTop: 2.5 },
  ],
  [{ precision: 2.5, toastSeconds: "30", body: 0, vGrid: "true" }, {}],
  [
    { toastSeconds: 200, lineOpacity: 0 },
    { toastSeconds: 120, lineOpacity: 20 },
  ],
  ["no record", {}],
])("%j is read field by field", (value, changed) => {
  expect(normalizeChartSettings(value)).toEqual({ ...CHART_SETTINGS_DEFAULTS, ...changed });
});

test("what the axis menu once kept holds until there are settings", async () => {
  localStorage.setItem("zuv.chart.axis", '{"plus":false,"tz":"local","breaks":true,"vGrid":true}');
  // The settings module is loaded anew, so that it starts with the old record already in storage.
  vi.resetModules();
  const { chartSettings } = await import("../../base/chart-settings.ts");
  expect(chartSettings.get()).toEqual({ ...CHART_SETTINGS_DEFAULTS, plus: false, tz: "local", breaks: true });
  // Even an empty record counts as settings and ends the use of the old one.
  localStorage.setItem("zuv.chart.settings", "{}");
  expect(chartSettings.get()).toEqual(CHART_SETTINGS_DEFAULTS);
});

test("the dialog reaches every setting but the two that are switched elsewhere", () => {
  const fields = chartSettingsSchema.flatMap(({ groups }) => groups.flatMap((group) => group.fields));
  const keys: string[] = fields.flatMap((field) => (field.t === "candle" ? [field.k, field.up, field.down] : field.k));
  const missing = Object.keys(CHART_SETTINGS_DEFAULTS).filter((key) => !keys.includes(key));
  expect(missing).toEqual(["hollowUp", "studiesPerSymbol"]);
});

test("a template keeps settings alone, is replaced where it stands, and a 21st is refused", () => {
  // The form has a lot but the settings don't, so no template may contain it.
  const form = { ...CHART_SETTINGS_DEFAULTS, lot: "0.5" };
  const names = Array.from({ length: 20 }, (_, n) => `look ${n}`);
  for (const name of names) saveTemplate(name, form);
  expect(saveTemplate("one more", form)).toBe(false);
  // Accepted although the list is full: the trimmed name is already there.
  expect(saveTemplate(" look 3 ", { ...form, vGrid: true })).toBe(true);
  expect(Object.keys(chartTemplates.get())).toEqual(names);
  expect(chartTemplates.get()["look 3"]).toEqual({ ...CHART_SETTINGS_DEFAULTS, vGrid: true });

  deleteTemplate("look 0");
  // The deletion made room, so only the length can refuse this name.
  expect(saveTemplate("x".repeat(31), form)).toBe(false);
  saveTemplate("x".repeat(30), form);
  expect(Object.keys(chartTemplates.get())).toEqual([...names.slice(1), "x".repeat(30)]);
});
