import type { Bundle } from "./bundles/bundle.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing, isPart } from "./own-closes.ts";

/** What a yes to this request does to positions and orders that are there: by each of them, and what of it changes. */
function deedsOf({ request, held }: StoredPreview): [what: string, how: unknown][] {
  const { action } = request;
  if (action === "close") return [[`close ${request.ticket}`, isPart(request, held) ? request.volume : "all"]];
  if (action === "close_many") {
    return closing(request).map((ticket) => [`close ${ticket}`, request.only_profit ? "profit" : "all"]);
  }
  if (action === "cancel") return [[`cancel ${request.ticket}`, "all"]];
  if (action === "auto") {
    const { ticket, be_trigger, be_offset, trail } = request;
    return [[`auto ${ticket}`, [be_trigger, be_offset, trail].join()]];
  }
  if (action !== "modify" && action !== "modify_order") return [];
  const levels: { price?: number; sl?: number; tp?: number } = request;
  return (["price", "sl", "tp"] as const).flatMap((level) =>
    levels[level] === undefined ? [] : [[`${level} ${request.ticket}`, levels[level]]],
  );
}

const allOf = (preview: StoredPreview | Bundle) =>
  new Map(("legs" in preview ? preview.legs.map((leg) => leg.preview) : [preview]).flatMap(deedsOf));

/**
 * Whether the later preview is about something that the earlier one would change, close or cancel otherwise, or with more
 * beside it. Those of different positions and orders are all meant: they are often prepared together.
 */
export function corrects(later: StoredPreview | Bundle, earlier: StoredPreview | Bundle): boolean {
  if (later === earlier) return false;
  const [now, before] = [allOf(later), [...allOf(earlier)]];
  return before.some(([what]) => now.has(what)) && before.some(([what, how]) => now.get(what) !== how);
}
