import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";

export type ListedEvent = ToolAnswer<"get_events">["events"][number];

/** How a trade came about: for a closing deal, and for an opening one. */
const REASONS: Record<string, readonly [closing: Phrase, opening: Phrase]> = {
  TP: ["kena TP", "kena TP"],
  SL: ["kena SL", "kena SL"],
  CLIENT: ["ditutup manual di MT5", "manual di MT5"],
  MOBILE: ["ditutup dari HP", "dari HP"],
  WEB: ["ditutup dari web", "dari web"],
};
/** By whose opening or closing it was: each may close the others' positions as well. */
const BY_EXPERT = {
  own: ["ditutup ZUV", "lewat ZUV"],
  other: ["ditutup EA", "lewat EA lain"],
  unknown: ["ditutup EA", "lewat EA"],
} as const satisfies Record<string, readonly [Phrase, Phrase]>;

export function dealCloseReason(reason: string, closing: boolean, byUs: unknown): string {
  if (reason === "SO" || reason === "STOP_OUT") return "stop out";
  if (reason === "OTHER") return "";
  const expert = BY_EXPERT[byUs === true ? "own" : byUs === false ? "other" : "unknown"];
  const texts = reason === "EXPERT" ? expert : Object.hasOwn(REASONS, reason) ? REASONS[reason] : undefined;
  return texts ? t(texts[closing ? 0 : 1]) : reason;
}

/**
 * When it happened, on the broker's clock like every time of the account. An event that doesn't say counts from its
 * arrival; `clockOffset` is the broker's clock minus UTC.
 */
export function eventTime({ data, received_at }: Pick<ListedEvent, "data" | "received_at">, clockOffset = 0): string {
  const at = typeof data.time === "number" ? data.time * 1000 : Date.parse(received_at) + clockOffset;
  return Number.isFinite(at) ? new Date(at).toISOString() : received_at;
}
