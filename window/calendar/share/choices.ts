import { z } from "zod";
import { type ClockZone, toZoneDate, zoneDayStart } from "../../base/clocks.ts";
import { fields, keyOf } from "../../base/state/schemas.ts";
import { stored } from "../../base/state/stored.ts";
import { CARD_PALETTES, SHARE_SIZES } from "../card/style.ts";
import { CALENDAR_CURRENCIES, IMPACT_RANK, type Impact } from "../choices.ts";
import { type Clock, DAY, HOUR, type Release } from "../releases.ts";

const prefs = fields({
  size: keyOf(SHARE_SIZES).catch("feed"),
  theme: keyOf(CARD_PALETTES).catch("light"),
  zone: z.enum(["wib", "wita", "wit", "all"]).catch("wib"),
  /** Lists show forecast and previous figures. */
  fx: z.boolean().catch(true),
});
export const sharePrefs = stored("zuv.calshare", prefs);

export const MAX_TITLE = 60;

export type Content = "today" | "tomorrow" | "week" | "pick";

export interface ShareChoices extends z.infer<typeof prefs> {
  content: Content;
  impact: Impact;
  currencies: readonly string[];
  /** Empty for the usual one. */
  title: string;
  /** The keys of the releases that were picked one by one. */
  ticked: readonly string[];
  /** When the choices last changed. The card shows that moment, so it doesn't change by itself. */
  now: number;
}

/** "all" is WIB, with the other two Indonesian zones under it. */
export interface ImageClock extends Clock {
  all: boolean;
}

export function imageClock(zone: ShareChoices["zone"], offset: number | null): ImageClock {
  const cardZone: ClockZone = offset === null ? "server" : zone === "all" ? "wib" : zone;
  return { zone: cardZone, offset: offset ?? 0, all: offset !== null && zone === "all" };
}

export interface ShareRange {
  from: number;
  /** Excluded. */
  to: number;
  /** Whether it is the weekend, when "week" means the coming one. */
  next: boolean;
}

export function shareRange(content: Content, now: number, { zone, offset }: Clock): ShareRange {
  if (content === "pick") return { from: now - 12 * HOUR, to: now + 7 * DAY, next: false };
  const today = zoneDayStart(now, zone, offset);
  if (content !== "week") {
    const from = content === "today" ? today : today + DAY;
    return { from, to: from + DAY, next: false };
  }
  const weekday = toZoneDate(now, zone, offset).getUTCDay();
  const monday = today + (weekday === 6 ? 2 : 1 - weekday) * DAY;
  // America's Friday evening is Saturday here.
  return { from: monday, to: monday + 6 * DAY, next: weekday === 6 || weekday === 0 };
}

/** Asks for every release in the range, so that impact and currencies can change without a new request. */
export function rangeQuestion({ from, to }: ShareRange, now: number) {
  const hours = (span: number) => Math.min(336, Math.max(0, Math.ceil(span / HOUR) + 1));
  return {
    currencies: CALENDAR_CURRENCIES,
    min_importance: "low",
    limit: 2000,
    hours_back: hours(now - from),
    hours_ahead: hours(to - now),
  } as const;
}

export const passing = (releases: readonly Release[], { from, to }: ShareRange, { impact, currencies }: ShareChoices) =>
  releases.filter(
    ({ at, importance, currency }) =>
      at >= from &&
      at < to &&
      IMPACT_RANK[importance] >= IMPACT_RANK[impact] &&
      (currencies.length === 0 || currencies.includes(currency)),
  );
