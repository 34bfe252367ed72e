import type { SentOrder } from "../../shared/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OpenRequest } from "../bridge/records.ts";
import { type Caller, lastingName, sourceOf, theCall } from "../call/call.ts";
import { isSame } from "../call/may.ts";
import { conditionalToken } from "../store/audit.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
import { aiStopReason } from "./halt.ts";
import type { StoredPreview } from "./open-previews.ts";
import { fixed } from "./volume.ts";

/** Who has prepared a new order; "mt5" for whatever others have opened or placed there. */
export type Sender = Caller | "mt5";

/** As `senderText` knows them. */
export const senderName = (by: Sender): string => (by === "mt5" ? by : (lastingName(by) ?? sourceOf({ by }) ?? "user"));

type Opens = Pick<OpenRequest, "side" | "type" | "volume" | "price">;

/** `entry`: what is shared by the orders that are one entry. */
export function openedOrder({ side, type, volume, price }: Opens, symbol: string, entry: string): SentOrder {
  const order = `${side} ${type.toUpperCase().replace("_", " ")} ${volume} ${symbol}`;
  return { entry, about: { action: "open", symbol, side, type }, order, volume, ...(price && { price }) };
}

/** What a yes to this preview sends, if that is a new order or a grid. */
export function newOrderOf(preview: StoredPreview | Bundle): SentOrder | undefined {
  const { token, symbol } = preview;
  if (!("legs" in preview)) {
    const { request, bracket = token } = preview;
    return request.action === "open" ? openedOrder(request, symbol, bracket) : undefined;
  }
  const [leg] = preview.legs.flatMap(({ preview: { request } }) => (request.action === "open" ? request : []));
  if (!leg) return undefined;
  const { side } = leg;
  const type = String(preview.asked.kind);
  const order = `GRID ${side} ${type.toUpperCase()} ${preview.legs.length} orders ${symbol}`;
  return { entry: token, about: { action: "grid", symbol, side, type }, order };
}

/** The list with one more order in it. Those of one entry are told as one; a conditional order that has gone out, as sent. */
export function withSent(sent: readonly SentOrder[], order: SentOrder): SentOrder[] {
  const { entry, about, volume = 0 } = order;
  const before = sent.find((other) => other.entry === entry);
  const { side, type } = about as Pick<Opens, "side" | "type">;
  const all =
    before && !before.condition
      ? {
          ...order,
          ...openedOrder({ ...order, side, type, volume: fixed(volume + before.volume!, 8) }, about.symbol, entry),
        }
      : order;
  return [...sent.filter((other) => other !== before), all];
}

/**
 * Without the conditional orders that wait no more, and the orders that never came to the broker after all: whoever reads of
 * one would leave out their own order for nothing.
 */
export function stillStanding(
  { audit, opts }: TradeGuard,
  sent: readonly SentOrder[],
  symbol: string,
): readonly SentOrder[] {
  const waiting = new Set(opts.conditionalsOn?.(symbol).map(({ id }) => conditionalToken(id)));
  return sent.filter(({ condition, entry }) => (condition ? waiting.has(entry) : !audit.lost.neverCame(entry)));
}

/** Somebody reads it before it is sent. */
export const isRead = (preview: StoredPreview | Bundle): boolean =>
  "legs" in preview || (!preview.bracket && preview.leavesBy === undefined);

/** An AI confirms a new order that somebody has read: what has come up since its preview stops that once. */
export function isHeldOnce(preview: StoredPreview | Bundle): boolean {
  const { by, arranged } = theCall();
  return by.kind === "ai" && !by.click && !arranged && newOrderOf(preview) !== undefined && isRead(preview);
}

/**
 * An AI that corrects an order leaves its first preview behind, and confirming that one as well would make two orders. The
 * same comes of it where another AI, or the user, has sent one meanwhile. So it is refused once for whatever this AI has
 * prepared, or anybody has sent or set to be sent, for the symbol since; asked again, both are meant.
 */
export function leftBehind(guard: TradeGuard, preview: StoredPreview | Bundle): Reason | undefined {
  const { by } = theCall();
  const order = newOrderOf(preview);
  if (!order || !isHeldOnce(preview)) return undefined;
  // It is refused for good.
  if (preview.declined || guard.expired(preview) || aiStopReason(guard, true)) return undefined;
  const { symbol, account, beside = [] } = preview;
  const later = guard.previews
    .after(preview)
    .filter((other) => other.symbol === symbol && isSame(other.by, by) && newOrderOf(other) && isRead(other))
    .filter((other) => !other.declined && !guard.expired(other));
  // What is confirmed at the same time is meant as well.
  const prepared = later.filter(({ token, awaitsTurn }) => !awaitsTurn && !beside.includes(token));
  const waiting = new Map(guard.opts.conditionalsOn?.(symbol).map((each) => [conditionalToken(each.id), each]));
  const sent = stillStanding(guard, preview.alsoSent ?? [], symbol).filter(
    (other) => other.account === account && other.about.symbol === symbol && !beside.includes(other.entry),
  );
  const gone = sent.filter(({ condition }) => !condition);
  const set = sent.flatMap(({ by, order, condition, entry }) =>
    condition ? { by, order: `${order} on ${condition.type} ${condition.level} (id ${waiting.get(entry)!.id})` } : [],
  );
  // An AI that is told of several at once isn't told again at each of them.
  const told = [order.entry, ...later.map(({ token }) => token), ...sent.map(({ entry }) => entry)];
  for (const each of [preview, ...later]) each.beside = [...(each.beside ?? []), ...told];
  if (prepared.length + sent.length === 0) return undefined;
  return because("order_left_behind", {
    symbol,
    prepared: prepared.map((other) => ({ order: newOrderOf(other)!.order, token: other.token })),
    sent: gone.flatMap(({ by, order }) => (by === undefined ? order : [])),
    others: gone.flatMap(({ by, order }) => (by === undefined ? [] : { by, order })),
    ...(set.length > 0 && { set }),
  });
}
