import { unfit } from "../../../shared/refusals/refusals.ts";
import { isDay } from "../../automation/wall-clock.ts";

/** Above it a number is taken for milliseconds: as seconds it would lie beyond the year 5000. */
const MOST_SECONDS = 100_000_000_000;

const ISO_TIME = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:?\d\d)?)?$/i;

function timeFigure(text: string): number {
  if (/^\d+(\.\d+)?$/.test(text)) return Number(text);
  // Candles tell the server's clock as UTC, so a time without a zone is that, and never this computer's.
  const [, day = "", time = "00:00", zone = "Z"] = ISO_TIME.exec(text) ?? [];
  return isDay(day) ? Date.parse(`${day}T${time}${zone}`) / 1000 : Number.NaN;
}

export const inSeconds = (figure: number): number => (figure > MOST_SECONDS ? figure / 1000 : figure);

/** A time on the server's clock, as candles have it in text or as unix seconds. `name` tells the caller which one is wrong. */
export function secondsOf(name: string, given: string | number): number {
  const figure = typeof given === "number" ? given : timeFigure(given.trim());
  if (!(Number.isFinite(figure) && figure > 0)) throw unfit(`${name}: give an ISO 8601 time or unix seconds`);
  return Math.floor(inSeconds(figure));
}
