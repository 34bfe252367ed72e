import { isDeepStrictEqual } from "node:util";
import { isRead, newOrderOf } from "./also-sent.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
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

const actionOf = (preview: StoredPreview | Bundle) => ("legs" in preview ? preview.asked : preview.request).action;

/** Whether the later change sets a level that the earlier one does as well, and leaves alone another one that it would set. */
function leavesOut(later: StoredPreview | Bundle, earlier: StoredPreview | Bundle): boolean {
  if (actionOf(later) !== actionOf(earlier)) return false;
  const [now, before] = [allOf(later), [...allOf(earlier).keys()]];
  return before.some((what) => now.has(what)) && !before.every((what) => now.has(what));
}

/**
 * The slip of an AI's new order takes the place of its earlier one for the same symbol and side, which may have been meant
 * as well: its user would never be asked for that. So does a change that corrects an earlier one, and leaves out some of it.
 * AI Chat's slips wait for one another.
 */
export function noLongerAsked(guard: TradeGuard, preview: StoredPreview | Bundle): string | undefined {
  const { by } = preview;
  const order = newOrderOf(preview);
  if (by.kind !== "ai" || by.click || by.client === "chat") return undefined;
  if (by.client === "terminal" && guard.opts.rules().terminalSends) return undefined;
  const replaced = guard.previews
    .openOf(by)
    .filter((other) => isRead(other) && !other.declined && !other.awaitsTurn && !guard.expired(other))
    .filter((other) => (order ? isDeepStrictEqual(newOrderOf(other)?.about, order.about) : leavesOut(preview, other)))
    .map((other) => `${newOrderOf(other)?.order ?? other.order} (confirm_token ${other.token})`);
  if (replaced.length === 0) return undefined;
  const instead = `instead of ${replaced.join(" and ")}: they can't answer that there any more.`;
  if (!order) {
    return `The app's window now asks the user for this change ${instead} If they want the rest of that as well, preview it by itself.`;
  }
  return `The app's window now asks the user for this order ${instead} If they want both, tell them so. Then place both as one entry (place_bracket_order) on their yes, or preview the other one again once this one was sent.`;
}
