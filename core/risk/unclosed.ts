import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because, reasonsOf } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { filledWith, inTimeOrder, isClosing, lotsLeft } from "../analysis/deals.ts";
import { NOISE } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal, TradeReply } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { assertGone } from "../broker/line.ts";
import { steadyNow } from "../steady-clock.ts";
import { type CloseManyRequest, closeTooLarge } from "./close-parts.ts";
import { addWarnings, noteTrouble } from "./filled.ts";
import type { TradeGuard } from "./guard.ts";
import { isRefusedFor } from "./off-tick.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing } from "./own-closes.ts";
import { fixed } from "./volume.ts";

const LOOK_MS = 250;
/** How long after the last one went the others are given up. */
const QUIET_MS = 6000;
const LONGEST_MS = 30_000;
/** Where none has gone for so long, the broker may have refused them. */
const PROMPT_MS = 1000;
/** The broker's codes for a symbol that it doesn't trade now, whatever is asked of it. */
const NOT_TRADED = [10_017, 10_018];

interface Closing {
  ticket: number;
  symbol: string;
  /** What is open of it; absent until it was read. */
  volume?: number;
}

const ticketsOf = (list: unknown): { ticket: number; profit?: number }[] => (Array.isArray(list) ? list : []);

/**
 * The expert answers a request to close several positions once it has asked the broker for each. Waits until they are gone,
 * moves those that stay from the reply's `sent` to its `skipped`, and tells the user of them, and why where that is known. Of
 * which the broker has closed a part, that part is noted in `sent`, also where another close has taken the rest meanwhile; so is
 * what has opened again. Answers what there is to say where nobody knows what becomes of some. `leftAt`: when the request left.
 */
export async function noteUnclosed(
  guard: TradeGuard,
  preview: StoredPreview,
  reply: TradeReply,
  leftAt: number,
): Promise<readonly Reason[]> {
  const { token, request, symbol, heldEach } = preview;
  if (request.action !== "close_many") return [];
  const { broker, opts } = guard;
  const { sent, skipped } = reply;
  const asked = Array.isArray(sent)
    ? ticketsOf(sent).map(({ ticket }) => ticket)
    : request.tickets.split(",").map(Number);
  const inParts = await closeTooLarge(guard, preview, request, asked).catch((error) => {
    opts.log?.("whether a position is too large for one close could not be read:", errorText(error));
    return new Map<number, readonly Reason[]>();
  });
  const late = await stillOpen(
    broker,
    asked.map((ticket) => ({ ticket, symbol })),
    PROMPT_MS,
  );
  if (late.length === 0) return [];
  const untraded = await untradedAmong(broker, request, late);
  const isUntraded = ({ symbol }: Closing) => untraded.has(symbol);
  const open = await stillOpen(broker, late, QUIET_MS, isUntraded);
  const lotsOf = (ticket: number) => heldEach?.of.get(ticket)?.volume ?? 0;
  const isOpen = ({ ticket }: Closing) => open.some((one) => one.ticket === ticket);
  const hadRest = ({ ticket, volume = Number.POSITIVE_INFINITY }: Closing) => volume < lotsOf(ticket) - NOISE;
  const gone = late.filter((one) => hadRest(one) && !isOpen(one)).map((one) => ({ ...one, volume: 0 }));
  if (open.length === 0 && gone.length === 0) return [];

  const byDeals = await closedSince(broker, leftAt, inParts).catch((error) => {
    opts.log?.("what was closed of positions could not be read:", errorText(error));
    return () => undefined;
  });
  const closes = new Map(
    [...open, ...gone].map(({ ticket, volume = Number.POSITIVE_INFINITY }): [number, OwnClose] => {
      const held = lotsOf(ticket);
      return [ticket, byDeals(ticket, held, volume) ?? { lots: Math.max(0, fixed(held - volume, 8)) }];
    }),
  );
  const closedOf = ({ ticket }: Closing) => closes.get(ticket)?.lots ?? 0;
  const overtaken = new Map(
    gone.flatMap((one) => (closedOf(one) < lotsOf(one.ticket) - NOISE ? [[one.ticket, closedOf(one)]] : [])),
  );
  const again = new Map(
    open.flatMap((one) =>
      one.volume && closedOf(one) >= lotsOf(one.ticket) - NOISE ? [[one.ticket, one.volume]] : [],
    ),
  );
  const rest = open.filter(({ ticket }) => !again.has(ticket));
  const parts = new Map(rest.flatMap((one) => (closedOf(one) > 0 ? [[one.ticket, closedOf(one)]] : [])));
  const whole = rest.filter(({ ticket }) => !parts.has(ticket));
  const tickets = whole.map(({ ticket }) => ticket);
  const unsure = whole.flatMap((one) => (isUntraded(one) ? [] : one.ticket));
  if (Array.isArray(sent)) {
    reply.sent = ticketsOf(sent)
      .filter(({ ticket }) => !tickets.includes(ticket))
      .map((one) => {
        const { ticket, profit } = one;
        if (again.has(ticket)) return { ...one, filled_again: again.get(ticket) };
        const filled = parts.get(ticket) ?? overtaken.get(ticket);
        if (!filled) return one;
        // The expert gives that of all that it was to close.
        const ofPart = profit !== undefined && { profit: fixed((profit * filled) / lotsOf(ticket), 2) };
        const deal = closes.get(ticket)?.deal;
        return { ...one, ...ofPart, filled_volume: filled, ...(deal && { deal }) };
      });
    const left = tickets.map((ticket) => ({ ticket, reason: unsure.includes(ticket) ? "open" : "refused" }));
    reply.skipped = [...ticketsOf(skipped), ...left];
  }
  const unclosed = [...untraded].flatMap(([symbol, why]) => {
    const tickets = whole.flatMap((one) => (one.symbol === symbol ? one.ticket : []));
    return tickets.length > 0 ? because("closes_refused", { tickets, why }) : [];
  });
  if (unsure.length > 0) unclosed.push(because("still_open", { tickets: unsure }));
  const inPart = [
    ...[...parts].map(([ticket, filled]) => because("closed_in_part", { ticket, filled, volume: lotsOf(ticket) })),
    ...[...again].map(([ticket, volume]) => because("filled_again", { ticket, volume })),
  ];
  const restClosed = [...overtaken].map(([ticket, filled]) =>
    because("rest_closed", { ticket, filled, volume: lotsOf(ticket) }),
  );
  const why = [...unclosed, ...inPart, ...restClosed, ...open.flatMap(({ ticket }) => inParts.get(ticket) ?? [])];
  addWarnings(reply, why);
  const tell = (event: "refused" | "warning", why: readonly Reason[], isMeant: (ticket: number) => boolean) => {
    const symbols = new Set(open.flatMap((one) => (isMeant(one.ticket) ? one.symbol : [])));
    if (why.length > 0) opts.onTrouble?.({ event, symbol: [...symbols].join(", "), why });
  };
  tell("refused", unclosed, (ticket) => tickets.includes(ticket));
  tell("warning", inPart, (ticket) => !tickets.includes(ticket));
  if (tickets.length > 0) return why;
  if (why.length > 0) noteTrouble(guard, token, why);
  return [];
}

/**
 * The symbols of these that aren't traded now, with what the broker says to a close. The expert has heard of no refusal, and
 * whoever has pressed shouldn't wait for what can't come.
 */
async function untradedAmong(
  broker: Broker,
  { tickets: _, only_profit: __, ...request }: CloseManyRequest,
  open: readonly Closing[],
): Promise<ReadonlyMap<string, readonly Reason[]>> {
  const untraded = new Map<string, readonly Reason[]>();
  const check = ({ ticket, symbol }: Closing) =>
    broker.trade({ ...request, action: "close", ticket }, true).catch((error) => {
      if (isRefusedFor(error, NOT_TRADED)) untraded.set(symbol, reasonsOf(error));
    });
  await Promise.all([...new Map(open.map((one) => [one.symbol, one])).values()].map(check));
  return untraded;
}

/** What a request has closed of a position. */
interface OwnClose {
  lots: number;
  /** One of its deals, where they are all of one order. */
  deal?: number;
}

/**
 * What was closed of a position by a request that left then. Its order may have filled further, so what is open doesn't tell.
 * Deals are told to the second, and others may have closed a part right before: only those count that lead from what it `held`
 * to what is open `now`. Of these the first order is the request's own, unless that went out `inParts`: the rest may have been
 * closed by another since.
 */
async function closedSince(
  broker: Broker,
  leftAt: number,
  inParts: ReadonlyMap<number, unknown>,
): Promise<(ticket: number, held: number, now: number) => OwnClose | undefined> {
  const deals = await broker.getHistory(1);
  const { server_time } = await broker.getAccount();
  const since = Math.floor(server_time - (Date.now() - leftAt) / 1000) - 1;
  const late = inTimeOrder(deals.filter(({ time }) => time >= since));
  return (ticket, held, now) => {
    const all = late.filter(({ position_id }) => position_id === ticket);
    const first = all.findIndex((_, i) => Math.abs(held + lotsLeft(all.slice(i)) - now) < NOISE);
    const closes = first < 0 ? [] : all.slice(first).filter(isClosing);
    if (closes.length === 0) return undefined;
    const lotsIn = (some: readonly Deal[]) => sum(some, ({ volume }) => volume);
    const [{ ticket: deal }] = closes;
    return inParts.has(ticket) ? { lots: lotsIn(closes) } : { lots: lotsIn(filledWith(closes, deal)), deal };
  };
}

/**
 * How many of the positions of a closing whose answer was lost are known to be gone; none for any other request. Waits for
 * them as for those whose closing was answered.
 */
export async function closedUnanswered({ broker }: TradeGuard, { request, symbol }: StoredPreview) {
  const asked = closing(request);
  if (asked.length === 0) return undefined;
  const open = await stillOpen(
    broker,
    asked.map((ticket) => ({ ticket, symbol })),
  );
  return { closed: asked.length - open.length, open: open.length };
}

/** Those that are left once none has gone for so long, or all that are left stay anyway. */
async function stillOpen(
  broker: Broker,
  asked: readonly Closing[],
  quietMs = QUIET_MS,
  stays: (one: Closing) => boolean = () => false,
): Promise<readonly Closing[]> {
  const end = steadyNow() + LONGEST_MS;
  let quietEnd = steadyNow() + quietMs;
  for (let open = asked; ; await sleep(LOOK_MS)) {
    const before = open.length;
    open = await lookFor(broker, open).catch(() => open);
    if (open.length < before) quietEnd = steadyNow() + quietMs;
    if (open.every(stays) || steadyNow() >= Math.min(end, quietEnd)) return open;
  }
}

async function lookFor(broker: Broker, closing: readonly Closing[]): Promise<Closing[]> {
  const positions = await broker.getPositions();
  if (positions.length === 0) await assertGone(broker);
  const tickets = new Set(closing.map(({ ticket }) => ticket));
  return positions.filter(({ ticket }) => tickets.has(ticket));
}
