import { type Phrase, t } from "./i18n/t.ts";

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
