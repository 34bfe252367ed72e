import { type TicketAction, type WatchTicket, wordsTo } from "../../shared/watch.ts";
import { loosens } from "../analysis/changed-since.ts";
import { closedByBroker, levelsOf } from "../analysis/deals.ts";
import { NOISE } from "../analysis/round.ts";
import type { Deal, PendingOrder, Position } from "../bridge/records.ts";
import { daysSince } from "../desks/find-order.ts";
import { closesAlone } from "../desks/own-words.ts";
import { lots, priceText } from "../report/page/format.ts";
import { fixed } from "../risk/volume.ts";
import { ct } from "../text/ct.ts";
import { isUsersToEnd } from "./care.ts";
import { type Held, holds, type Job, type WatchEvent } from "./job.ts";
import { isOfOthers, pastStart } from "./prices.ts";

/** What an action comes to at the broker. */
export interface Step {
  kind: WatchEvent["kind"];
  text: string;
  preview: () => Promise<{ confirm_token: string }>;
  /** For a close: these lots, `of` as many as are open, and how it is told what they, or a `part` of them, have brought. */
  closes?: { ticket: number; symbol: string; volume: number; of: number };
  closed?: (result: string, part?: number) => string;
  /** Whether the broker shows it done, if it can be told; asked when its answer was lost. */
  shows: (held: Held) => boolean | Promise<boolean | undefined>;
  /** For a change: its ticket as that leaves it. */
  leaves?: Held;
  /** Enters it in the books. */
  after?: () => void;
}

const LEVELS = ["price", "sl", "tp"] as const;
const WIDER = 1.0001;

const historyOf = ({ broker, now }: Job, { opened_at }: WatchTicket) => broker.getHistory(daysSince(opened_at, now()));

type Levels = Record<"price" | "sl" | "tp", number>;

/** As a part of the way from an order's old price to its new one. */
const SLIPPAGE = 0.05;

/** Which of its two prices an order was filled at, if that can be told. */
function filledAtNew(fill: number, before: number, asked: number): boolean | undefined {
  const isNear = (price: number) => Math.abs(fill - price) <= Math.abs(asked - before) * SLIPPAGE;
  return isNear(asked) || (isNear(before) ? false : undefined);
}

/**
 * Whether the ticket has the levels that were asked for. It may have filled and closed since: its deals tell then what they
 * can. The broker rounds a level to the symbol's digits: it has arrived when it is no longer the old one.
 */
async function isChanged(job: Job, own: WatchTicket, held: Held, before: Levels, asked: Levels) {
  const order = held.orders.get(own.ticket);
  const shown = order ?? held.positions.get(own.ticket);
  const now: Partial<Levels> = shown
    ? { price: shown.price_open, sl: shown.sl, tp: shown.tp }
    : levelsOf(await historyOf(job, own), own.ticket);
  const known = LEVELS.flatMap((level) => {
    const [is, was, to] = [now[level], before[level], asked[level]];
    if (is === undefined || to === was) return [];
    return (level === "price" && !order ? filledAtNew(is, was, to) : is !== was) ?? [];
  });
  return known.length > 0 ? known.every(Boolean) : undefined;
}

const tooFar = ({ first_sl: sl }: WatchTicket) => ct("Stop loss tidak boleh melewati posisi awalnya ({sl}).", { sl });

const OF_OTHERS = {
  price: () => ct("Harga order diubah di luar pantauan ini, jadi pantauan membiarkannya."),
  sl: () => ct("SL diubah di luar pantauan ini, jadi pantauan membiarkannya."),
  tp: () => ct("TP diubah di luar pantauan ini, jadi pantauan membiarkannya."),
};

/** The step, or why the program's rules refuse it, whatever the AI asked. */
export function stepFor(job: Job, own: WatchTicket, action: TicketAction, held: Held): Step | string {
  const position = held.positions.get(own.ticket);
  const order = held.orders.get(own.ticket);
  const cancels = action.do === "cancel_order" || (action.do === "close" && !position);
  const finding = job.watches.findings.get(own.finding_id);
  if (order && cancels && finding && isUsersToEnd(job, own, finding, order, false)) {
    return ct("Harga atau batas waktu order ini diubah di luar pantauan ini, jadi pantauan membiarkannya.");
  }
  if (position && order && action.do === "cancel_order") return restStep(job, own, action, position);
  if (position) return positionStep(job, own, action, position, order !== undefined);
  return order ? orderStep(job, own, action, order) : ct("Tiket ini tidak ada lagi di MT5.");
}

/** Cancels what still waits of an order that has filled in part. */
function restStep({ guard }: Job, { ticket, symbol }: WatchTicket, { reason }: TicketAction, opened: Position): Step {
  return {
    kind: "cancelled",
    text: ct("Sisa order {ticket} ({symbol}) yang belum terisi dibatalkan AI: {reason}", { ticket, symbol, reason }),
    preview: () => guard.previewCancel(ticket),
    shows: ({ orders, positions }) =>
      !orders.has(ticket) && (positions.get(ticket)?.volume ?? 0) <= opened.volume + NOISE,
  };
}

function positionStep(
  job: Job,
  own: WatchTicket,
  action: TicketAction,
  position: Position,
  restWaits: boolean,
): Step | string {
  const { ticket, symbol } = own;
  const { reason } = action;
  if (action.do === "move_sl") {
    const [from, to] = [position.sl, action.sl];
    const before = { price: position.price_open, sl: from, tp: position.tp };
    if (pastStart(own, to)) return tooFar(own);
    if (loosens(position, to)) {
      return ct("Stop loss hanya boleh digeser ke arah untung, dan sekarang ada di {from}.", { from });
    }
    if (isOfOthers(own, "sl", position)) return OF_OTHERS.sl();
    return {
      kind: "moved",
      text: ct("SL posisi {ticket} ({symbol}) digeser dari {from} ke {to}: {reason}", {
        ticket,
        symbol,
        from: priceText(from),
        to: priceText(to),
        reason,
      }),
      preview: () => job.guard.previewModify(ticket, to),
      shows: (now) => isChanged(job, own, now, before, { ...before, sl: to }),
      leaves: { orders: new Map(), positions: new Map([[ticket, { ...position, sl: to }]]) },
      after: () => job.watches.tickets.setOwn(own, "sl", to),
    };
  }
  if (action.do !== "close") {
    return ct("Order ini sudah terisi dan menjadi posisi; yang bisa dilakukan adalah menggeser SL atau menutupnya.");
  }
  const watch = job.watches.get(own.watch_id);
  if (watch && closesAlone(job.guard, wordsTo(watch))) {
    return ct("Anda menulis bahwa Anda sendiri yang menutup posisi. SL-nya tetap.");
  }
  const { volume } = position;
  const closed = (result: string, part?: number) =>
    part === undefined
      ? ct("Posisi {ticket} ({symbol}) ditutup lebih awal{result}: {reason}", { ticket, symbol, result, reason })
      : ct(
          "Posisi {ticket} ({symbol}) baru ditutup {filled} dari {volume} lot{result}, sisanya masih terbuka. {reason}",
          { ticket, symbol, filled: lots(part), volume: lots(volume), result, reason },
        );
  return {
    kind: "closed",
    text: closed(""),
    closes: { ticket, symbol, volume, of: volume },
    closed,
    preview: () => job.guard.previewClose(ticket),
    ...ending(job, own, (deal) => closedByBroker(deal) !== undefined, restWaits),
  };
}

/**
 * `isOther`: whether such a deal tells that the ticket has ended otherwise. `restWaits`: a part of its order still waits, and
 * the next look ends that.
 */
const ending = (
  job: Job,
  own: WatchTicket,
  isOther: (deal: Deal) => boolean,
  restWaits = false,
): Pick<Step, "shows" | "after"> => ({
  shows: async (held) =>
    !(restWaits ? held.positions.has(own.ticket) : holds(held, own.ticket)) &&
    !(await historyOf(job, own)).some((deal) => deal.position_id === own.ticket && isOther(deal)),
  ...(!restWaits && { after: () => job.watches.tickets.closeTicket(own, job.now()) }),
});

function orderStep(job: Job, own: WatchTicket, action: TicketAction, order: PendingOrder): Step | string {
  const { ticket, symbol } = own;
  const { reason } = action;
  if (action.do === "close" || action.do === "cancel_order") {
    return {
      kind: "cancelled",
      text: ct("Order {ticket} ({symbol}) dibatalkan AI: {reason}", { ticket, symbol, reason }),
      preview: () => job.guard.previewCancel(ticket),
      // It has filled, and closed since.
      ...ending(job, own, () => true),
    };
  }

  const before = { price: order.price_open, sl: order.sl, tp: order.tp };
  const { price = before.price, tp } = action.do === "modify_order" ? action : {};
  const { sl = order.sl } = action;
  if (!(sl > 0)) return ct("Order ini harus tetap punya stop loss.");
  const asked = { price, sl, tp: tp ?? before.tp };
  const theirs = LEVELS.find((level) => asked[level] !== before[level] && isOfOthers(own, level, order));
  if (theirs) return OF_OTHERS[theirs]();
  const found = job.watches.findings.get(own.finding_id);
  const was = Math.abs(found?.entry ? found.entry - found.sl : order.price_open - own.first_sl);
  if (Math.abs(price - sl) > was * WIDER + NOISE) {
    return ct("Jarak stop loss dari harga order tidak boleh lebih lebar dari semula ({was}).", { was: fixed(was, 5) });
  }
  if (action.do === "move_sl" && pastStart(own, sl)) return tooFar(own);
  const change = { price: price === order.price_open ? undefined : price, sl: sl === order.sl ? undefined : sl, tp };
  const changed = [
    change.price && `${ct("harga")} ${priceText(price)}`,
    change.sl && `SL ${priceText(sl)}`,
    tp && `TP ${priceText(tp)}`,
  ];
  const what = changed.filter(Boolean).join(", ");
  if (!what) return ct("Tidak ada yang berubah dari order ini.");
  return {
    kind: "changed",
    text: ct("Order {ticket} ({symbol}) diubah ({what}): {reason}", { ticket, symbol, what, reason }),
    preview: () => job.guard.previewModifyOrder(ticket, change),
    shows: (now) => isChanged(job, own, now, before, asked),
    leaves: { orders: new Map([[ticket, { ...order, ...asked, price_open: price }]]), positions: new Map() },
    after() {
      job.watches.tickets.setFirstSl(own, sl);
      for (const level of LEVELS) if (change[level]) job.watches.tickets.setOwn(own, level, asked[level]);
    },
  };
}
