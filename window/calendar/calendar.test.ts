/*
 * Checks the calendar's countdown words and its share cards, at fixed moments in March 2026.
 * Releases are filtered by the choices, made into a card, and the card is then checked as data, as
 * text for a chat or as laid-out pages. `list` runs that path for cards of many releases, and
 * `oneCard` is called directly for a single one. `ruler` takes the place of a canvas, so that
 * widths follow from the number of letters alone.
 */
import { expect, test } from "vitest";
import { cardFrame, pageCards, type Ruler, rowLayout } from "./card/layout.ts";
import { singleLayout } from "./card/single-layout.ts";
import { DAY_HEAD_HEIGHT } from "./card/style.ts";
import { DAY, groupByDay, HOUR, MINUTE, type Release, standingOf, timeLeftText } from "./releases.ts";
import { listCard, listFileName, oneCard, oneFileName } from "./share/cards.ts";
import { imageClock, passing, type ShareChoices, shareRange } from "./share/choices.ts";
import { shareCardText } from "./share/text.ts";

/**
 * Takes the day of March and the time, and reads them at UTC+7 whatever zone the tests run in:
 * "11T05:00" is 22:00 UTC on the 10th.
 */
const wib = (time: string) => Date.parse(`2026-03-${time}+07:00`);
/** A Wednesday, while it is still Tuesday in UTC. */
const NOW = wib("11T05:00");
const WIB = imageClock("wib", 2 * HOUR);

/**
 * The id is the moment itself, so two releases of one test need different times to be told apart.
 * `more` comes last and overrides any of the defaults.
 */
const release = (at: number, more: Partial<Release> = {}): Release => ({
  id: at,
  at,
  time: "",
  currency: "USD",
  event: "CPI m/m",
  importance: "high",
  actual: null,
  forecast: 0.3,
  previous: 2,
  minutes_from_now: 0,
  ...more,
});

const CHOICES: ShareChoices = {
  size: "feed",
  theme: "light",
  zone: "wib",
  fx: true,
  content: "today",
  impact: "low",
  currencies: [],
  title: "",
  ticked: [],
  now: NOW,
};

/**
 * Clock and range are made from the choices after `changed` is applied, so a test that moves `now`
 * or `zone` gets the days that belong to it.
 */
function list(releases: Release[], changed: Partial<ShareChoices> = {}) {
  const choices = { ...CHOICES, ...changed };
  const clock = imageClock(choices.zone, 2 * HOUR);
  const range = shareRange(choices.content, choices.now, clock);
  return listCard(passing(releases, range, choices), choices, range, clock);
}

/** Every letter is half as wide as the type is high. */
const ruler: Ruler = {
  font: "",
  // Reads the size from the second word of the font, which must be set before measuring. At size
  // 60 a text of 10 letters is 10 * 60 / 2 = 300 wide.
  measureText: (text) => ({ width: (text.length * Number.parseFloat(ruler.font.split(" ")[1])) / 2 }),
};

// Under an hour the time left is a clock of minutes and seconds. Above it a begun minute counts as
// whole, so one millisecond over the hour says 1 minute; after the release only full minutes
// count, so 119 seconds ago is still 1.
test.each([
  [60 * MINUTE + 1, "1 jam 1 menit lagi"],
  [HOUR, "1 jam lagi"],
  [45 * MINUTE, "45:00 lagi"],
  [0, "00:00 lagi"],
  [-1000, "0 menit lalu"],
  [-119_000, "1 menit lalu"],
])("%i ms before a release", (left, text) => expect(timeLeftText(left)).toBe(text));

// Both ends of the three hours count as soon: 0 and exactly 3 hours are in, one minute more is
// not. 23:30 WIB on the 9th is 01:30 WIT on the 10th, hence the Tuesday.
test("a release of high impact is soon for three hours, and falls on the day of the chosen zone", () => {
  const standings = [-1, 0, 3 * HOUR, 3 * HOUR + MINUTE].map((left) => standingOf(release(NOW + left), NOW));
  expect(standings).toEqual(["past", "soon", "soon", undefined]);
  expect(groupByDay([release(wib("09T23:30"))], { zone: "wit", offset: 0 })[0].label).toBe("Selasa, 10 Maret");
});

// The turn to the next week comes at Saturday 00:00 WIB: one minute before, the card still shows
// the week that is ending.
test.each([
  ["09T00:00", "9 sampai 13 Maret 2026", "ini"],
  ["13T23:59", "9 sampai 13 Maret 2026", "ini"],
  ["14T00:00", "16 sampai 20 Maret 2026", "depan"],
  ["29T12:00", "30 Maret sampai 3 April 2026", "depan"],
])("the week as of March %s", (now, date, which) => {
  expect(list([], { content: "week", now: wib(now) })).toMatchObject({ date, title: `Jadwal berita minggu ${which}` });
});

// An array in `toMatchObject` must match in length, so this also proves that the release of Sunday
// 00:00 is left out. The date line reaches to the 14th because a Saturday release is there.
test("a week has America's Friday evening, which is Saturday here", () => {
  const releases = [release(wib("14T00:00")), release(wib("15T00:00"))];
  expect(list(releases, { content: "week" })).toMatchObject({
    date: "9 sampai 14 Maret 2026",
    groups: [{ label: "Sabtu, 14 Maret", rows: [{ id: releases[0].id }] }],
  });
});

test("a file carries the date that its card shows", () => {
  expect(listFileName([], CHOICES, shareRange("today", NOW, WIB), WIB)).toBe("kalender-2026-03-11");
  expect(oneFileName(release(wib("11T23:30")), imageClock("wit", 0))).toBe("rilis-USD-2026-03-12");
});

// Each release left out fails one choice: the second its impact, the third its currency, the last
// the day, which ends before the next midnight. Actual 0.4 over forecast 0.3 gives the ▲, and a
// missing forecast shows as a dash.
test("a list for a chat group holds what passes the choices", () => {
  const releases = [
    release(wib("11T00:00"), { actual: 0.4 }),
    release(wib("11T08:00"), { importance: "low" }),
    release(wib("11T09:00"), { currency: "JPY" }),
    release(wib("11T19:30"), { importance: "moderate", currency: "EUR", event: "ZEW", forecast: null }),
    release(wib("12T00:00")),
  ];
  expect(shareCardText(list(releases, { impact: "moderate", currencies: ["USD", "EUR"] })).split("\n")).toEqual([
    "*Jadwal berita hari ini*",
    "Rabu, 11 Maret 2026, jam wib",
    "",
    "🔴 00.00  USD  *CPI m/m*",
    "      Aktual 0,40 ▲, perk. 0,30, seb. 2",
    "🟠 19.30  EUR  ZEW",
    "      perk. –, seb. 2",
    "",
    "🔴 tinggi  🟠 sedang  ⚪ rendah",
    expect.stringMatching(/^Sumber: kalender MT5. Dibuat dengan ZUV, /),
  ]);
});

test("a list in all three zones names each of them for a chat group, too", () => {
  expect(shareCardText(list([release(wib("11T08:00"))], { zone: "all" }))).toContain(
    "🔴 08.00  USD  *CPI m/m*\n      09.00 WITA, 10.00 WIT\n      perk. 0,30, seb. 2",
  );
});

test("another zone's time tells its day where that is another", () => {
  expect(shareCardText(list([release(wib("11T22:00"))], { zone: "all" }))).toContain("23.00 WITA, 00.00 WIT (Kam)");
});

test("one release for a chat group, in server time while the broker's offset is unknown", () => {
  const text = (offset: number | null) =>
    shareCardText(oneCard(release(NOW + 90 * MINUTE), CHOICES, imageClock("all", offset)));
  // 90 minutes after `NOW` is 06:30 WIB, or 23:30 UTC. Without an offset the text gives that same
  // 23.30 and calls it server time.
  expect(text(0)).toContain(
    "🔴 06.30 WIB  USD  *CPI m/m*\n      07.30 WITA, 08.30 WIT\n      perk. 0,30, seb. 2\n      1 jam 30 menit lagi\n\n",
  );
  expect(text(null)).toContain("23.30 server");
});

test.each(["feed", "story", "wide"] as const)(
  "%s: no row is lost or runs into the foot; a day that goes on says so",
  (size) => {
    // Sixty releases two hours apart are 12 a day from Monday to Friday. The names repeat a word 1
    // to 9 times, so that rows wrap to different heights.
    const releases = Array.from({ length: 60 }, (_, k) =>
      release(wib("09T00:00") + (k * DAY) / 12, { event: "Index ".repeat(1 + (k % 9)) }),
    );
    const card = list(releases, { content: "week" });
    const pages = pageCards(ruler, card, size);
    const groups = pages.flatMap((page) => page.groups);
    // Comparing the ids in order catches a row that is lost, doubled or moved at a break.
    expect(groups.flatMap(({ rows }) => rows.map(({ id }) => id))).toEqual(releases.map(({ id }) => id));
    expect(new Set(groups.map(({ column }) => column)).size).toBe(size === "wide" ? 2 : 1);
    // There are only five days, so more than five groups means that at least one day was split and
    // its heading repeated.
    expect(groups.length).toBeGreaterThan(5);
    const { listTop, footTop } = cardFrame(ruler, card, size);
    for (const { label, total, top, rows } of groups) {
      // `total` stays 12 on each part of a split day, since it counts the whole day and not the
      // rows in that column.
      expect([label?.endsWith("Maret"), total]).toEqual([true, 12]);
      const height = rows.reduce((sum, row) => sum + rowLayout(ruler, row, size, true).height, DAY_HEAD_HEIGHT);
      expect(listTop + top + height).toBeLessThan(footTop);
    }
    // A list without releases still gives one page to paint.
    expect(pageCards(ruler, list([]), size)).toMatchObject([{ groups: [], n: 1, of: 1 }]);
  },
);

test("a long name under a long title is cut, and still ends above the foot", () => {
  const long = "Monetary Policy ".repeat(9);
  const card = oneCard(release(NOW + HOUR, { event: long }), { ...CHOICES, title: long }, WIB);
  const frame = cardFrame(ruler, card, "wide");
  const { lines, top, scale, figuresTop } = singleLayout(ruler, card, "wide", frame);
  // The title is held to two lines and the name to three, whose last one ends in the ellipsis.
  expect([frame.titleLines.length, lines.length, lines[2].at(-1)]).toEqual([2, 3, "…"]);
  expect(top + scale * figuresTop).toBeLessThanOrEqual(frame.footTop);
});
