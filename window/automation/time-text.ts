import { clockText, isToday } from "../format.ts";

/** On this computer's clock: "09.05" today, "24/12 09.05" on any other day. */
export function automationTimeText(at: string | number | null | undefined): string {
  if (!at) return "–";
  if (isToday(at)) return clockText(at);
  const date = new Date(at);
  return `${[date.getDate(), date.getMonth() + 1].map((part) => String(part).padStart(2, "0")).join("/")} ${clockText(at)}`;
}
