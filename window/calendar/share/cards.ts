/*
 * Turns releases and the dialog's choices into card data whose texts are already formatted, and
 * names the files. Both kinds of card build their rows through shareRow, so a release reads the
 * same on either. Dates and times all go through the clock that is passed in, and listSpan decides
 * which days a list's date line and its file name tell of. The current time isn't read here: what
 * counts as past, and the time left, rest on the `now` of the choices.
 */
import { getLang, t } from "../../../shared/i18n/t.ts";
import { toZoneDate, zoneClockText } from "../../base/clocks.ts";
import { figureText } from "../../base/format.ts";
import { relativeMinutesText } from "../../news/news.ts";
import type { ListCard, OneCard, ShareRow } from "../card/model.ts";
import { CALENDAR_CURRENCIES } from "../choices.ts";
import {
  type Clock,
  DAY,
  dateText,
  groupByDay,
  indonesianTimes,
  MINUTE,
  type Release,
  surpriseOf,
  zonedTime,
  zoneName,
} from "../releases.ts";
import type { Content, ImageClock, ShareChoices, ShareRange } from "./choices.ts";

const DAY_AND_MONTH = { day: "numeric", month: "long" } as const;
const longDate = (at: number, clock: Clock) =>
  dateText(at, clock, { weekday: "long", ...DAY_AND_MONTH, year: "numeric" });
/**
 * toZoneDate gives a date whose UTC fields hold the zone's own day and time, so the ISO text
 * starts with the local date.
 */
const isoDate = (at: number, { zone, offset }: Clock) => toZoneDate(at, zone, offset).toISOString().slice(0, 10);

/**
 * The first date loses its month only in Indonesian and within one month: the 3rd to the 7th of
 * March reads "3 sampai 7 Maret" and the year. Comparing seven characters takes in the year, so
 * March of two different years isn't one month.
 */
function rangeText(first: number, last: number, clock: Clock): string {
  const oneMonth = isoDate(first, clock).slice(0, 7) === isoDate(last, clock).slice(0, 7);
  return t("{a} sampai {b}", {
    a: dateText(first, clock, getLang() === "id" && oneMonth ? { day: "numeric" } : DAY_AND_MONTH),
    b: dateText(last, clock, { ...DAY_AND_MONTH, year: "numeric" }),
  });
}

function shareRow(release: Release, clock: ImageClock): ShareRow {
  const { id, currency, event, at, actual } = release;
  return {
    id,
    currency,
    event,
    time: zoneClockText(at, clock.zone, clock.offset),
    alt: clock.all ? indonesianTimes(at, clock) : [],
    imp: release.importance,
    actual: actual === null ? null : figureText(actual),
    vs: surpriseOf(release),
    forecast: figureText(release.forecast),
    previous: figureText(release.previous),
  };
}

/**
 * A release at exactly `now` is past. Before that, minutes left are rounded up: 90 seconds count
 * as 2, so a coming release never reads 0.
 */
export function oneCard(release: Release, { now, title }: ShareChoices, clock: ImageClock): OneCard {
  const { at } = release;
  const past = at <= now;
  const zone = zoneName(clock.zone);
  return {
    kind: "one",
    title: title.trim() || t(past ? "Hasil rilis" : "Rilis mendatang"),
    date: past ? `${longDate(at, clock)}, ${zonedTime(at, clock)}` : longDate(at, clock),
    zone,
    row: shareRow(release, clock),
    alt: indonesianTimes(at, clock).join(", "),
    countdown: past
      ? undefined
      : {
          left: relativeMinutesText(Math.ceil((at - now) / MINUTE)),
          asOf: t("per {time} {zone}", { time: zoneClockText(now, clock.zone, clock.offset), zone }),
        },
    past,
  };
}

const TITLES = {
  today: "Jadwal berita hari ini",
  tomorrow: "Jadwal berita besok",
  week: "Jadwal berita minggu ini",
  pick: "Jadwal berita pilihan",
} as const;

/**
 * `next` goes before the content, which is right only because shareRange sets it for a week alone.
 */
export const listTitle = (content: Content, { next }: ShareRange): string =>
  t(next ? "Jadwal berita minggu depan" : TITLES[content]);

const IMPACT_TEXTS = { high: "Dampak tinggi", moderate: "Dampak sedang ke atas", low: "Semua dampak" } as const;

/**
 * No currency chosen means no filter, so it reads like all of them. Six chosen ones give the first
 * four and " +2".
 */
function currencyText(chosen: readonly string[]): string {
  if (chosen.length === 0 || chosen.length === CALENDAR_CURRENCIES.length) return t("semua mata uang");
  return chosen.slice(0, 4).join(", ") + (chosen.length > 4 ? ` +${chosen.length - 4}` : "");
}

/** The first and the last moment that a list tells of. */
function listSpan(releases: readonly Release[], { content, now }: ShareChoices, range: ShareRange): [number, number] {
  // Taking the ends of the list as its span needs releases in order of time.
  const last = releases.at(-1)?.at;
  // A picked list spans its own releases. With none ticked both ends are `now`, so the card still
  // has a date.
  if (content === "pick") return [releases[0]?.at ?? now, last ?? now];
  // A week has its Saturday only for a release on it.
  return [range.from, content === "week" ? Math.max(range.from + 5 * DAY - 1, last ?? 0) : range.to - 1];
}

export function listCard(
  releases: readonly Release[],
  choices: ShareChoices,
  range: ShareRange,
  clock: ImageClock,
): ListCard {
  const [first, last] = listSpan(releases, choices, range);
  // Compares calendar days, not hours: two moments an hour apart can lie on different days. Within
  // one day the groups get no label, as the date line names it already.
  const byDay = isoDate(first, clock) !== isoDate(last, clock);
  return {
    kind: "list",
    title: choices.title.trim() || listTitle(choices.content, range),
    date: byDay ? rangeText(first, last, clock) : longDate(first, clock),
    meta: `${t(IMPACT_TEXTS[choices.impact])}, ${currencyText(choices.currencies)}`,
    zone: t("Jam {zone}", { zone: zoneName(clock.zone) }),
    groups: groupByDay(releases, clock).map((day) => ({
      label: byDay ? day.label : undefined,
      rows: day.releases.map((release) => shareRow(release, clock)),
    })),
    showFx: choices.fx,
  };
}

/** Files carry the date that their card shows, which east of Greenwich is often not that of UTC. */
export const oneFileName = ({ currency, at }: Release, clock: Clock): string =>
  `rilis-${currency}-${isoDate(at, clock)}`;

/**
 * Named after the start of the span, so a week's file bears Monday's date even if its first
 * release comes later.
 */
export const listFileName = (releases: readonly Release[], choices: ShareChoices, range: ShareRange, clock: Clock) =>
  `kalender-${isoDate(listSpan(releases, choices, range)[0], clock)}`;
