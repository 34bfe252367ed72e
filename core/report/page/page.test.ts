/*
 * Checks the small pieces that a report page is built from: escaping in markup and JSON, figures
 * and dates, amounts in other currencies, and the layout of ticks and labels. The language is
 * state shared between calls, so the table of figures holds functions: each is called once in
 * Indonesian and again after the switch to English. The hook after each test puts Indonesian back,
 * which the next first expectation counts on.
 */
import { afterEach, expect, test } from "vitest";
import type { FxInfo } from "../../broker/usd-rates.ts";
import { setCoreLang } from "../../text/ct.ts";
import { conv, equalsSentence, rateNote } from "./currency.ts";
import { fmt, longDate, lots, minutes, pct, signed } from "./format.ts";
import { html, jsonBlock } from "./html.ts";
import { axisLabel, spread, ticks } from "./scale.ts";

afterEach(() => setCoreLang("id"));

test("what is put into markup is text, unless it is markup", () => {
  const outside = `"'><img src=x>&`;
  const escaped = "&quot;&#39;&gt;&lt;img src=x&gt;&amp;";
  expect(String(html`<p title="${outside}">${[outside, html`<b>${0}</b>`, null, false]}</p>`)).toBe(
    `<p title="${escaped}">${escaped}<b>0</b></p>`,
  );
  // The pattern allows no < between the tags, so it finds no match if the note's closing tag comes
  // through as it is, and the destructuring then throws. Parsing must still give the same note
  // back.
  const [, json] = /^<script[^<]*?>([^<]*)<\/script>$/.exec(String(jsonBlock({ note: "</script><!--" })))!;
  expect(JSON.parse(json)).toEqual({ note: "</script><!--" });
});

test.each<[() => string, string, string]>([
  [() => fmt(null), "–", "–"],
  [() => fmt(-1234.5), "−1.234,50", "−1,234.50"],
  [() => signed(-0.001), "0,00", "0.00"],
  [() => pct(1.5), "+1,50%", "+1.50%"],
  [() => `${lots(0.1 + 0.2)} ${lots(0.005)}`, "0,30 0,005", "0.30 0.005"],
  [() => [45, 150, 2880].map(minutes).join("; "), "45 mnt; 2,5 jam; 2,0 hari", "45 min; 2.5 hr; 2.0 days"],
  [
    () => `${longDate("2026-10-02T10:00")}, ${longDate("2026-05")}`,
    "2 Oktober 2026, Mei 2026",
    "2 October 2026, May 2026",
  ],
  [() => axisLabel(1_500_000, 2e6, 5e5), "1,5 jt", "1.5M"],
  [() => axisLabel(10_050, 10_200, 50), "10.050", "10,050"],
])("figures and dates in both languages: %#", (write, indonesian, english) => {
  expect(write()).toBe(indonesian);
  setCoreLang("en");
  expect(write()).toBe(english);
});

test.each<[string, number | null, number | null, string, string]>([
  ["USC", 0.01, 16_250, "≈ −50,00 USD, Rp −812.500", "1 USD = 100 USC = Rp 16.250"],
  ["USD", 1, 16_250, "≈ Rp −81,25 juta", "1 USD = Rp 16.250"],
  ["IDR", 1 / 16_250, 16_250, "≈ −0,31 USD", "1 USD = Rp 16.250"],
  ["USD", 1, null, "", "1 USD. Nilai rupiah tidak ditampilkan"],
  ["EUR", 1.25, null, "≈ −6.250,00 USD", "1 USD = 0,8000 EUR."],
  ["CHF", null, null, "", "kurs CHF belum diketahui"],
])("an amount in %s at %s USD and %s rupiah", (currency, usd_per_unit, idr_per_usd, line, note) => {
  const fx: FxInfo = { currency, usd_per_unit, idr_per_usd, idr_source: "MT5", idr_time: "2026-03-04" };
  // In the first row −5000 USC at 0.01 USD is −50 USD, and at 16,250 rupiah −812,500. Non-breaking
  // spaces become plain ones so that they compare with the expected text.
  expect(conv(fx, -5000).replaceAll("\u00a0", " ")).toBe(line);
  expect(rateNote(fx)).toContain(note);
});

test("beside a headline that gives a loss with its sign, the other currencies have theirs", () => {
  const fx: FxInfo = { currency: "USC", usd_per_unit: 0.01, idr_per_usd: null, idr_source: "MT5", idr_time: null };
  const told = [true, false].map((withSign) => equalsSentence(fx, -5000, withSign).replaceAll("\u00a0", " "));
  expect(told).toEqual(["Setara −50,00 USD.", "Setara 50,00 USD."]);
});

test("ticks are round and cover the values; labels keep apart and inside", () => {
  expect([ticks(0, 1234, 4), ticks(-250, 900, 4), ticks(5, 5, 4)]).toEqual([
    [0, 500, 1000, 1500],
    [-500, 0, 500, 1000],
    [4, 5, 6],
  ]);
  // On the way down 12 moves to 20 and 99 to 105; on the way back up from the floor 105 returns to
  // 100, and 95 gives way to 90.
  expect(spread([10, 12, 95, 99], 10, 100)).toEqual([10, 20, 90, 100]);
});
