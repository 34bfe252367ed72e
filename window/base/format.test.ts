/*
 * Pins down how figures, times, decimals and UTC offsets are written in Indonesian and English.
 * Each test gets its functions from a fresh import made after the language is set, because the
 * formatters are cached at module level. Dates are checked against a set system clock or zone
 * where the result depends on it.
 */
import { beforeEach, expect, test, vi } from "vitest";

// The formatters are made once per language, as the window is loaded anew when it changes.
beforeEach(() => vi.resetModules());

/**
 * Both imports must come from the same module generation, so that the language is set on the
 * instance that `format.ts` reads.
 */
async function formats(lang: "id" | "en") {
  const { setLang } = await import("../../shared/i18n/t.ts");
  setLang(lang);
  return import("./format.ts");
}

test("figures in both languages, with the true minus sign", async () => {
  const id = await formats("id");
  expect(id.formatNumber(-1234.5)).toBe("−1.234,50");
  expect([0, 12.3, -12.3].map((value) => id.formatSigned(value))).toEqual(["0,00", "+12,30", "−12,30"]);
  // -0.004 rounds to zero at two decimals, and a written zero carries no sign.
  expect([-0.004, -0].flatMap((value) => [id.formatSigned(value), id.formatNumber(value)])).toEqual(
    Array(4).fill("0,00"),
  );
  expect([null, undefined, Number.NaN, Number.POSITIVE_INFINITY].map((value) => id.formatNumber(value))).toEqual(
    Array(4).fill("–"),
  );
  expect([id.formatPrice(0, 2), id.formatNumber(0), id.formatWithUnit(3, "lot", 1)]).toEqual(["–", "0,00", "3,0 lot"]);
  expect(id.monthShort(7)).toBe("Agu");
  // The number cache's key holds decimals and sign but no language, so English would otherwise
  // reuse the Indonesian format.
  vi.resetModules();
  const en = await formats("en");
  expect(en.formatNumber(-1234.5)).toBe("−1,234.50");
  expect(en.monthShort(7)).toBe("Aug");
});

test("a broker's time shows the digits as they stand, and names its clock where nothing else does", async () => {
  const { formatTime, serverTimeText } = await formats("id");
  const time = "2024-06-03T10:45:00Z";
  expect([formatTime(time), formatTime(time, "clock"), formatTime(time, "day")]).toEqual([
    "3 Jun, 10.45",
    "10.45",
    "3 Jun",
  ]);
  vi.stubEnv("TZ", "Asia/Jakarta");
  // Without the added Z, 10:45 would be read as Jakarta time and shown as 03.45.
  expect([time, time.replace("Z", "")].map(serverTimeText)).toEqual(Array(2).fill("3 Jun, 10.45 server"));
  vi.unstubAllEnvs();
  expect([formatTime("soon"), formatTime(""), formatTime(null)]).toEqual(["soon", "–", "–"]);
});

test.each([
  ["id", "15.05", "21 Des, 00.05", "21 Des 2024"],
  ["en", "15:05", "Dec 21, 00:05", "Dec 21, 2024"],
] as const)("a time has one form for each length in %s", async (lang, clock, moment, date) => {
  const { localClock, localMoment, dayClockText, formatDate, clockDigits } = await formats(lang);
  const [afternoon, night] = [new Date(2024, 11, 21, 15, 5).getTime(), new Date(2024, 11, 21, 0, 5).getTime()];
  expect([localClock(afternoon), clockDigits("15:05")]).toEqual([clock, clock]);
  vi.setSystemTime(new Date(2024, 11, 30));
  // With `night` as now it is the same day, so the clock suffices.
  expect([dayClockText(afternoon, night), dayClockText(night)]).toEqual([clock, moment]);
  vi.setSystemTime(new Date(2025, 0, 1));
  expect(localMoment(night)).toContain("2024");
  vi.useRealTimers();
  expect(formatDate(night)).toBe(date);
});

test("decimals and offsets", async () => {
  const { decimalsOf, utcOffsetLabel } = await formats("id");
  // 0.00000084 prints as "8.4e-7": one digit plus seven gives 8.
  expect([5, 0.01, 0.00001, 0.00000084, 1e21].map(decimalsOf)).toEqual([0, 2, 5, 8, 0]);
  expect([7, 5.5, -3.5, 5.75, 0].map(utcOffsetLabel)).toEqual(["UTC+7", "UTC+5:30", "UTC-3:30", "UTC+5:45", "UTC+0"]);
});
