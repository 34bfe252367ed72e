/*
 * Checks how schedules are put into words, validated, previewed and sent. Nearly all of it runs at
 * a fixed moment and in a fixed zone, so that the results depend neither on the day nor on the
 * computer. The fields of a case are laid over defaultSchedule, so a case names only what matters
 * to it.
 */
import { expect, test } from "vitest";
import { nextRuns, scheduleInput } from "../../core/automation/schedule.ts";
import { defaultSchedule, type EditableSchedule, runsPerWeek, scheduleRequest, validateSchedule } from "./editable.ts";
import { ownClockText, runsAgainText, runTimeText, scheduleEndText, scheduleText } from "./texts.ts";
import { dateInZone, userZone } from "./zones.ts";

/** A Friday, 15.00 in Jakarta. */
const WINTER = Date.parse("2026-01-09T08:00:00Z");
/**
 * Also a Friday, 15.00 in Jakarta, but with London on summer time: its session then opens an hour
 * earlier by Jakarta's clock, so 14.45 becomes 13.45.
 */
const SUMMER = Date.parse("2026-07-10T08:00:00Z");

type Fields = Partial<EditableSchedule>;
/**
 * The default date still comes from the real clock, so cases of kind once set their own.
 */
const made = (fields: Fields = {}, team = false) => ({ ...defaultSchedule(team), tz: "Asia/Jakarta", ...fields });

// Days are told from Monday on, whatever their order: 0 and 6 read as Saturday, Sunday. Three in a
// row become a range, while 1, 2 and 4 are listed.
test.each<[Fields, string, number?]>([
  [{}, "Senin sampai Jumat pukul 14.00 WIB"],
  [{ days: [0, 6], times: ["16:00", "08:00", "12:00"] }, "Sabtu, Minggu pukul 08.00, 12.00 dan 16.00 WIB"],
  [{ days: [0, 5, 6], tz: "America/New_York" }, "Jumat sampai Minggu pukul 14.00 New York"],
  [
    { days: [1, 2, 4], every_min: 60, until: "22:00" },
    "Senin, Selasa, Kamis pukul 14.00 WIB, lalu tiap 60 menit sampai 22.00",
  ],
  [{ kind: "session" }, "15 menit sebelum sesi London buka, Senin sampai Jumat (yaitu 14.45 WIB)"],
  [{ kind: "session" }, "15 menit sebelum sesi London buka, Senin sampai Jumat (yaitu 13.45 WIB)", SUMMER],
  [{ kind: "candle" }, "Tiap candle H4 tutup, Senin sampai Jumat"],
  [{ kind: "once", date: "2025-03-03" }, "Sekali, Sen 3 Mar 14.00 WIB"],
])("%j reads %s", (fields, text, now = WINTER) => {
  expect(scheduleText(made(fields), now)).toBe(text);
});

test("a time of another zone is also told by the user's own clock", () => {
  const own = (fields: Fields, zone: string) => ownClockText(made(fields), WINTER, zone);
  // Friday's 09.00 has passed, so Monday is next; 09.00 in Jakarta is 02.00 UTC on the same day.
  expect(own({ times: ["09:00"] }, "UTC")).toBe("Berikutnya, menurut jam komputer ini: Sen 12 Jan 02.00.");
  // 03.30 on Monday in Jakarta is 20.30 UTC on Sunday, so every weekday moves back by one and the
  // days are told too.
  expect(own({ times: ["03:30"] }, "UTC")).toMatch(/: Min 11 Jan 20.30 \(Senin, Selasa, Rabu, Kamis, Minggu\)\.$/);
  // Bangkok's clock shows the same time as Jakarta's, so there is nothing to add.
  expect(own({ times: ["09:00"] }, "Asia/Bangkok")).toBe("");
  expect(own({ kind: "candle" }, "UTC")).toBe("");
});

// The run that was due is Monday 14.00 in Jakarta, and it is now Friday 15.00. Moved to 16.00 it
// runs again today, before that; at 14.00 it is next due on Monday, which isn't earlier.
test.each<[string, string | null, boolean]>([
  ["16:00", "2026-01-12T07:00:00Z", true],
  ["14:00", "2026-01-12T07:00:00Z", false],
  ["16:00", null, false],
])("what has just run, is moved to %s and was next due at %s, runs again before that: %s", (time, next, again) => {
  expect(runsAgainText(made({ times: [time] }), next, WINTER) !== undefined).toBe(again);
});

test("the preview passes over the weekend, stops at an end date, and leaves a count to the runner", () => {
  const runs = (fields: Fields) => nextRuns(made(fields), WINTER, 3).map((at) => runTimeText("Asia/Jakarta", at));
  // Three runs in spite of a count of 2: the picker's summary cuts the list itself.
  expect(runs({ end: { count: 2 } })).toEqual(["Sen 12 Jan 14.00", "Sel 13 Jan 14.00", "Rab 14 Jan 14.00"]);
  // The end date still counts as a day to run on.
  expect(runs({ end: { date: "2026-01-12" } })).toEqual(["Sen 12 Jan 14.00"]);
  expect(scheduleEndText(made({ end: { date: "2026-01-12" } }))).toBe("Berakhir 12/01/2026.");
  expect(scheduleEndText(made({ end: { date: "2026-01-12", count: 2 } }))).toMatch(/12\/01\/2026.* 2 kali/);
  // From 14.00 to 22.00 every hour, both included, makes 9 runs a day, and 45 in five days.
  expect(runsPerWeek(made({ every_min: 60, until: "22:00" }))).toBe(45);
});

// The single run at 14:59 is one minute too late. The end on Sunday the 11th is still ahead, but
// no run falls between Friday 15.00 and then, so it counts as over. A session passes without days,
// which only a repeating schedule needs.
test.each<[Fields, string | undefined]>([
  [{}, undefined],
  [{ kind: "once", date: "" }, "Isi tanggal"],
  [{ kind: "once", date: "2026-01-09", time: "14:59" }, "Tanggal dan jam itu sudah lewat"],
  [{ days: [] }, "satu hari"],
  [{ times: [] }, "satu jam"],
  [{ typedTime: "11:46" }, "Tekan Tambah jam untuk memakai 11.46"],
  [{ typedTime: "" }, undefined],
  [{ every_min: 15, until: "22:00" }, "Pengulangan"],
  [{ every_min: 60, until: "14:00" }, "Pengulangan"],
  [{ kind: "session", days: [], end: { date: "" } }, undefined],
  [{ end: { date: "2026-01-11" } }, "Tanggal berakhirnya"],
])("the check of %j", (fields, problem) => {
  // Where no problem is expected this compares with undefined itself.
  expect(validateSchedule(made(fields), WINTER)).toEqual(problem && expect.stringContaining(problem));
});

test("only the chosen kind is sent, in a form that the tools take", () => {
  const common = { tz: "Asia/Jakarta", missed: "catch_up" };
  // The fields always start from a team's defaults, so the first two calls also show that skip is
  // dropped for others. The strict parse fails on any field the tools don't know.
  const sent = (fields: Fields, team = false) =>
    scheduleInput.strict().parse(scheduleRequest(made(fields, true), team));
  // until goes because there is no every_min, and the days come out sorted.
  expect(sent({ days: [5, 1], until: "22:00", end: { date: "" } })).toEqual({
    ...common,
    kind: "repeat",
    days: [1, 5],
    times: ["14:00"],
  });
  expect(sent({ end: { date: "", count: 3 } }).end).toEqual({ count: 3 });
  // The broker's offset isn't sent, though it was in the value.
  expect(sent({ kind: "candle", server_offset_min: 180, end: { count: 3 } }, true)).toEqual({
    ...common,
    kind: "candle",
    timeframe: "H4",
    end: { count: 3 },
    skip: { busy: true, open_position: false },
  });
});

test("a new schedule begins in the Indonesian zone that shows the user's time", () => {
  const zones = ["Asia/Bangkok", "Asia/Singapore", "Asia/Kolkata", "Australia/Perth", "Asia/Nowhere", ""];
  // Bangkok and Singapore turn into the Indonesian zones with the same time, UTC+7 and UTC+8.
  // Kolkata and Perth stay as they are, and an unknown zone becomes Jakarta.
  expect(zones.map((zone) => userZone(zone, WINTER)).join(" ")).toBe(
    "Asia/Jakarta Asia/Makassar Asia/Kolkata Australia/Perth Asia/Jakarta Asia/Jakarta",
  );
});

test("tomorrow is the next date, also when the clocks are changed", () => {
  // This day has 25 hours, so adding 24 to 00.30 would end at 23.30 on the same date.
  expect(dateInZone("Europe/Berlin", 1, Date.parse("2026-10-25T00:30:00+02:00"))).toBe("2026-10-26");
  // The next day has only 23 hours, so adding 24 to 23.30 would skip it and land on the 30th.
  expect(dateInZone("Europe/Berlin", 1, Date.parse("2026-03-28T23:30:00+01:00"))).toBe("2026-03-29");
});
