import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { isLeftOut, isUnread, onceRead } from "../../shared/once-read.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { filledInPart } from "../../shared/refusals/filled-in-part.ts";
import { because, isFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { NOISE } from "../analysis/round.ts";
import { exact, sum } from "../analysis/sum.ts";
import type { Position, TradeReply, TradeRequest } from "../bridge/records.ts";
import type { Level } from "../broker/levels-seen.ts";
import { onceBack } from "../broker/line.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import { byAi } from "../call/call.ts";
import { lookUntil } from "../desks/looks.ts";
import { Turns } from "../desks/turns.ts";
import type { Bundle } from "./bundles/bundle.ts";
import { joinTarget } from "./bundles/grid-target.ts";
import { ordersEnding } from "./case-rest.ts";
import type { TradeGuard } from "./guard.ts";
import { lossInUsd } from "./loss.ts";
import { mended, setMissing, untried, wasLeftOut, whyClosed } from "./missing-levels.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closedBefore, closing, isPart } from "./own-closes.ts";
import { unclosed } from "./ownership.ts";
import { oppositeWarnings } from "./previews/beside.ts";
import type { NewOrder } from "./previews/new-order.ts";
import { holdingsOn, marginCallWarnings } from "./stop-out.ts";
import { leftUnhedged } from "./unhedged.ts";
import { fixed, lossBeyond } from "./volume.ts";

/** Whoever has sent an order waits no longer for a look at what became of it. */
const LOOK_MS = 1000;
/** Setting what is missing may take so much longer. */
const SET_MS = 4000;
/** A terminal may list a new position a moment after it has told of its deal. */
const AGAIN_MS = 2000;
/** So often a terminal that tells nothing is asked: by then it has come back, or is told of as away. */
const TRIES = 10;

const lateLooks = new Turns<TradeGuard>();

interface Carried {
  reply: Pick<TradeReply, "order" | "deal" | "deals" | "filled_volume" | "realized_result" | "left_open">;
  /** What was asked for, if it was a new order. */
  order?: Asked;
  /** What was to be closed, if it was a close; `of` so many lots that the position held, if that is known. */
  closes?: { ticket: number; symbol: string; volume: number; of?: number };
  /** What was done to a waiting order. */
  waiting?: OfWaiting;
}

type OfWaiting = Extract<TradeRequest, { action: "cancel" | "modify_order" }>;

type Asked = Pick<NewOrder, "symbol" | "volume" | "price" | "worst_price" | "sl" | "tp">;
type Promised = Asked & Pick<Carried, "reply">;

/** An order that was found again has no answer with a deal, only its lots. */
const hasFilled = ({ deal, filled_volume }: Carried["reply"]): boolean => Boolean(deal || filled_volume);

/**
 * Notes in these replies how many lots their orders have filled by now: it may be less than was asked for. Answers what
 * their user must know of positions that opened otherwise than promised, and tells it them as well: some brokers open an
 * order without its stop or target, in part, or at a price that is worse than quoted. What is missing is set. `carried` is one
 * trade. `isNews`: its user hasn't been told yet. `isLate`: nobody waits for it any more, and their levels are looked after
 * already.
 */
export async function noteFilled(
  guard: TradeGuard,
  carried: readonly Carried[],
  isNews = true,
  isLate = false,
): Promise<Reason[]> {
  const promised = carried.flatMap(({ reply, order }) =>
    reply.order && (order?.sl || order?.tp) ? { reply, ...order } : [],
  );
  const [trouble, unreached, ...areRead] = await Promise.all([
    promised.some(({ reply }) => hasFilled(reply))
      ? Promise.race([lookAt(guard, promised, isNews && !isLate), ...(isLate ? [] : [lookedTooLong(guard, promised)])])
      : [],
    unreachedParts(guard, carried, isLate),
    ...carried.map((one) => noteVolume(guard, one, isLate)),
  ]);
  const parts = carried.flatMap(({ order, closes, reply: { filled_volume: filled } }) => {
    const { volume = 0 } = order ?? closes ?? {};
    if (!filled || filled >= volume - NOISE) return [];
    return closes
      ? because("closed_in_part", { ticket: closes.ticket, filled, volume })
      : because("filled_in_part", { filled, volume });
  });
  const symbol = carried.flatMap(({ order, closes }) => order?.symbol ?? closes?.symbol ?? [])[0];
  if (isNews && symbol && parts.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol, why: parts });
  const isRead = unreached !== undefined && !areRead.includes(false);
  // Known before, it would have been refused.
  const hasShown = guard.broker.knownNetting() && carried.some(({ order, reply }) => order && hasFilled(reply));
  const shown = hasShown ? [because("netting_shown")] : [];
  return [...shown, ...trouble, ...parts, ...(unreached ?? []), ...(isRead ? [] : [because("volume_unread")])];
}

/**
 * Of waiting orders that were cancelled or changed: what a part of them has opened before, and goes on as it was. Nothing if
 * the terminal doesn't tell.
 */
async function unreachedParts(
  { broker, opts }: TradeGuard,
  carried: readonly Carried[],
  isPatient: boolean,
): Promise<Reason[] | undefined> {
  const requests = carried.flatMap(({ waiting }) => waiting ?? []);
  if (requests.length === 0) return [];
  try {
    const tooLong = isPatient ? [] : [sleep(LOOK_MS, undefined, { ref: false })];
    const positions = await Promise.race([broker.getPositions(), ...tooLong]);
    return positions?.flatMap((position) => {
      const request = requests.find(({ ticket }) => ticket === position.ticket);
      return request && !hasAsked(position, request) ? filledInPart(position, request.action) : [];
    });
  } catch (error) {
    opts.log?.("whether a part of a waiting order had filled could not be read:", errorText(error));
    return undefined;
  }
}

/** Of the orders whose positions were closed: those of which only a part had filled, and the rest still waits. */
async function waitingRests(guard: TradeGuard, closed: readonly number[]): Promise<Reason[]> {
  if (closed.length === 0) return [];
  return lookBriefly(guard, "whether a part of a closed order still waits", async ({ broker }) => {
    const [orders, ending] = await Promise.all([broker.getPendingOrders(), ordersEnding(guard, closed)]);
    const ends = ({ ticket }: { ticket: number }) => ending.some((order) => order.ticket === ticket);
    return orders
      .filter((order) => closed.includes(order.ticket) && !ends(order))
      .map(({ ticket, volume, symbol, price_open: price }) =>
        because("order_rest_waits", { ticket, volume, symbol, price }),
      );
  });
}

/** An order may fill right after its change, and then opens with it. */
const hasAsked = (position: Position, request: OfWaiting): boolean =>
  request.action === "modify_order" &&
  (["sl", "tp"] as const).every((level) => Math.abs((request[level] ?? position[level]) - position[level]) < NOISE);

async function lookedTooLong({ audit, opts }: TradeGuard, promised: readonly Promised[]): Promise<Reason[]> {
  await sleep(LOOK_MS, undefined, { ref: false });
  const isSetting = audit.owed
    .missingLevels(opts.accountKey ?? "")
    .some(({ ticket }) => promised.some(({ reply }) => reply.order === ticket));
  if (isSetting) await sleep(SET_MS, undefined, { ref: false });
  return [because("levels_unchecked")];
}

/** Tells the user what is wrong with these orders' positions; looks once more if they aren't listed yet, or can't be read. */
async function lookAt(
  guard: TradeGuard,
  promised: readonly Promised[],
  isNews: boolean,
  again = true,
  tries = TRIES,
): Promise<Reason[]> {
  const { broker, opts } = guard;
  const { symbol } = promised[0];
  try {
    const look = async () => {
      const positions = await broker.getPositions();
      return promised.map((one) => ({ ...one, position: positions.find(({ ticket }) => ticket === one.reply.order) }));
    };
    let open = await look();
    const unlisted = open.flatMap(({ reply: { order = 0, ...reply }, position }) =>
      hasFilled(reply) && !position && !whyClosed(guard, order) ? order : [],
    );
    if (again && unlisted.length > 0) {
      setTimeout(() => void lookAt(guard, promised, isNews, false), AGAIN_MS).unref();
      return [];
    }
    const late = await unclosed(guard, unlisted);
    const tickets = promised.flatMap(({ reply }) => reply.order ?? []);
    const done = await setMissing(guard, open);
    // An order that was sent right after them may have had their levels set first.
    const all = mended(guard, tickets);
    if (all.length > 0) open = await look();
    const without = (level: Level) =>
      open.flatMap(({ position, [level]: asked }) =>
        asked && position && wasLeftOut(broker, position, level) ? position.ticket : [],
      );
    const [bare, aimless] = [without("sl"), without("tp")];
    const why = [
      ...(bare.length > 0
        ? [because("opened_without_stop", { tickets: bare, ...untried(guard, bare, "sl") })]
        : await riskAsFilled(guard, symbol, open)),
      ...(aimless.length > 0
        ? [because("opened_without_target", { tickets: aimless, ...untried(guard, aimless, "tp") })]
        : []),
    ];
    // Whoever has heard from another search that a level is missing hears that it is set.
    const news = isNews || done.length > 0 ? [...done, ...why] : [];
    if (news.length > 0) opts.onTrouble?.({ event: "warning", symbol, why: news });
    noteSeen(
      guard,
      tickets.filter((ticket) => !late.includes(ticket)),
    );
    noteLate(guard, late);
    return [...all, ...why];
  } catch (error) {
    opts.log?.(`what was just opened on ${symbol} could not be read:`, errorText(error));
    if (tries > 1) setTimeout(() => void lookAt(guard, promised, isNews, again, tries - 1), AGAIN_MS).unref();
    return [because("levels_unchecked")];
  }
}

/** Without this note, they are looked at once more when the terminal comes back. */
function noteSeen({ audit, opts }: Pick<TradeGuard, "audit" | "opts">, tickets: readonly number[]): void {
  try {
    audit.owed.seenLevels(opts.accountKey ?? "", tickets);
  } catch (error) {
    opts.log?.(`that ${tickets.join(", ")} was looked at could not be noted:`, errorText(error));
  }
}

/** The terminal doesn't list these positions yet: what they were to open with is looked at once it does. */
export function noteLate({ audit, opts }: TradeGuard, tickets: readonly number[]): void {
  if (tickets.length === 0) return;
  try {
    audit.owed.keepLate(opts.accountKey ?? "", tickets);
  } catch (error) {
    opts.log?.(`that ${tickets.join(", ")} isn't listed yet could not be noted:`, errorText(error));
  }
}

/** Sets what the broker has left out of positions that their terminal was late to list, and tells their user. */
export function lookForLate({ key, guard }: TradingAccount): Promise<void> {
  const { audit } = guard;
  return lateLooks.take(guard, async () => {
    const late = audit.owed.lateLevels(key);
    if (late.length === 0) return;
    // One by one: each may be an order of its own.
    for (const [ticket, order] of audit.askedWith(key, late)) {
      await lookAt(guard, [{ ...order, reply: { order: ticket, filled_volume: order.volume } }], true, false, 1);
    }
  });
}

/** The loss at the stops, as the orders were filled; one that is closed already loses nothing more. */
async function riskAsFilled(
  { broker, limits: { max_risk_per_trade_usd: most } }: TradeGuard,
  symbol: string,
  open: readonly (Promised & { position?: Position })[],
): Promise<Reason[]> {
  if (most === null && !open.some(({ worst_price }) => worst_price)) return [];
  const [{ currency }, info] = await Promise.all([broker.getAccount(), broker.getSymbolInfo(symbol)]);
  const loss = sum(open, ({ reply, position, volume, price, sl }) => {
    if (!sl || (hasFilled(reply) && !position)) return 0;
    const filled = position
      ? { distance: Math.abs(position.price_open - sl), volume: position.volume }
      : { distance: lostDistance(Math.abs((price ?? sl) - sl), info), volume };
    return lossInUsd(currency, info, { ...filled, sl }) ?? 0;
  });
  if (most !== null && loss > most + NOISE)
    return [because("filled_above_risk", { loss: lossBeyond(most, loss), most })];
  const ofPlans = open.flatMap(({ position, worst_price: worst, sl }) =>
    position && worst && sl ? { volume: position.volume, filled: position.price_open, worst, sl } : [],
  );
  const lossFrom = (price: "filled" | "worst") =>
    sum(ofPlans, (one) => lossInUsd(currency, info, { ...one, distance: Math.abs(one[price] - one.sl) }) ?? 0);
  const [now, planned] = [lossFrom("filled"), lossFrom("worst")];
  return now > planned + NOISE
    ? [because("filled_beyond_plan", { loss: fixed(now, 2), planned: fixed(planned, 2) })]
    : [];
}

/** What a quick order has left open on the other side: no preview told its user that it wouldn't close it. */
export const heldAgainst = (guard: TradeGuard, { symbol: name, side }: Pick<NewOrder, "symbol" | "side">) =>
  lookBriefly(guard, `what else is open on ${name}`, async ({ broker }) => {
    const symbol = await resolveSymbol(broker, name);
    const holdings = await holdingsOn(broker, symbol);
    // On a netting account it has reduced that, and what is open now is what it has left.
    return broker.knownNetting() === false ? oppositeWarnings(guard, { type: "market", side }, symbol, holdings) : [];
  });

/** What an AI's quick order has left of the margin: no preview told it of that. */
export const marginLeft = async (guard: TradeGuard): Promise<Reason[]> =>
  byAi()
    ? lookBriefly(guard, "the margin that an order has left", async ({ broker }) => {
        const account = await broker.getAccount();
        return marginCallWarnings(account, account.margin_level);
      })
    : [];

/** The order is through, and its sender waits to hear so. */
async function lookBriefly(
  guard: TradeGuard,
  what: string,
  look: (guard: TradeGuard) => Promise<Reason[]>,
): Promise<Reason[]> {
  try {
    return await Promise.race([look(guard), sleep(LOOK_MS, [], { ref: false })]);
  } catch (error) {
    guard.opts.log?.(`${what} could not be read:`, errorText(error));
    return [];
  }
}

/** Answers whether the terminal could be asked for it. */
async function noteVolume(
  { broker, opts }: TradeGuard,
  { reply, closes }: Carried,
  isPatient: boolean,
): Promise<boolean> {
  const deals = reply.deals ?? (reply.deal ? [reply.deal] : []);
  if (deals.length === 0) return true;
  try {
    const filled = (await Promise.all(deals.map((deal) => broker.getFilled(deal, isPatient)))).filter(
      (one) => one !== undefined,
    );
    if (filled.length < deals.length) return true;
    const volume = exact(sum(filled, (one) => one.volume));
    reply.filled_volume = volume;
    if (closes?.of === undefined) return true;
    const results = filled.flatMap(({ result }) => result ?? []);
    if (results.length === filled.length) {
      reply.realized_result = fixed(
        sum(results, (result) => result),
        2,
      );
    }
    reply.left_open = fixed(Math.max(0, closes.of - volume), 8);
    return true;
  } catch (error) {
    // The order is through, whether or not its deal can be read.
    opts.log?.(`the volume of deal ${deals.join(", ")} could not be read:`, errorText(error));
    return false;
  }
}

/** The same for what was confirmed with this token; what its user must know stands in the answer's result, and in the log. */
export async function noteConfirmed(
  guard: TradeGuard,
  token: string,
  preview: StoredPreview | Bundle | undefined,
  { result }: ConfirmResult<TradeReply>,
): Promise<void> {
  const previews = preview && "legs" in preview ? preview.legs.map((leg) => leg.preview) : [preview];
  const single = preview && "request" in preview ? preview.request : undefined;
  const carried = (result.steps ?? [result]).map((reply, i): Carried => {
    const { request, symbol = "", held, part } = previews[i] ?? {};
    if (request?.action === "open") return { reply, order: request };
    if (request?.action === "cancel" || request?.action === "modify_order") {
      const { error, gone } = result.steps?.[i] ?? {};
      // Of one of which all had filled, its step tells.
      return error || gone ? { reply } : { reply, waiting: request };
    }
    if (request?.action !== "close" || !request.volume) return { reply };
    const { ticket, volume } = request;
    // Of a whole position it closes what was left of that by then.
    const of = held && part && isPart(part, held) ? held.volume : volume;
    return { reply, closes: { ticket, symbol, volume, of } };
  });
  if (result.steps) noteTold(guard, carried);
  const goBack = previews.flatMap((each, i) => (each?.goesBack && !result.steps?.[i]?.error ? each.goesBack : []));
  // The window tells its user by itself, and no close of theirs waits for one more look.
  const ofAi = preview?.by.kind === "ai" ? previews.filter((each) => each !== undefined) : [];
  const closed = ofAi.flatMap(({ request, held }) =>
    request.action === "close" && isPart(request, held) ? [] : closing(request),
  );
  const gone = [...closedBefore(result), ...(result.steps ?? []).flatMap((step) => step.gone ?? [])];
  const [filled, rests, alone] = await Promise.all([
    noteFilled(guard, carried),
    waitingRests(guard, closed),
    lookBriefly(guard, "what a close has left open by itself", () => leftUnhedged(guard, ofAi, gone)),
  ]);
  const why = [
    ...(result.steps && goBack.length > 0 ? [because("auto_stops_move_back", { n: goBack.length })] : goBack),
    ...filled,
    ...rests,
    ...alone,
    ...(single?.action === "open" ? await joinTarget(guard, single.symbol, single.comment) : []),
  ];
  if (why.length === 0) return;
  addWarnings(result, why);
  noteForReaders(guard, token, carried, why);
}

/** Whoever finds one of these orders whose answer was lost doesn't tell its user once more what its whole tells. */
function noteTold({ audit, opts }: TradeGuard, carried: readonly Carried[]): void {
  const filled = carried.flatMap(({ reply }) => (reply.order && hasFilled(reply) ? reply.order : []));
  try {
    audit.lost.takeUntold(opts.accountKey ?? "", filled);
  } catch (error) {
    opts.log?.("that lost orders are told of could not be noted:", errorText(error));
  }
}

/** For whoever reads later what became of the preview, or still reads it when the rest is known. */
export function noteForReaders(
  guard: TradeGuard,
  token: string,
  carried: readonly Carried[],
  why: readonly Reason[],
): void {
  noteTrouble(guard, token, why);
  if (isUnread(why) || isLeftOut(why)) void readLate(guard, token, carried, why);
}

/**
 * Whoever has read that something isn't known yet reads what it is, once the terminal has told. Of a level that the broker left
 * out they read once it is set.
 */
async function readLate(
  guard: TradeGuard,
  token: string,
  carried: readonly Carried[],
  why: readonly Reason[],
): Promise<void> {
  // The answer comes first.
  await sleep(LOOK_MS, undefined, { ref: false });
  const look = async () => {
    await onceBack(guard.broker);
    return noteFilled(guard, carried, isFor(why, "volume_unread"), true);
  };
  for (let told = why; ; ) {
    const owed = owedLevels(guard, carried);
    const read = await lookUntil(look, (found) => !isUnread(found), guard.opts.lostMs);
    if (!read || isUnread(read)) return;
    told = onceRead(told, read);
    noteTrouble(guard, token, told);
    guard.opts.onLookedFor?.(token);
    if (!isLeftOut(told) || !owed) return;
    while (owedLevels(guard, carried) === owed) await sleep(AGAIN_MS, undefined, { ref: false });
  }
}

/** What the program is still to set on the positions of these orders, in one text; nothing if that can't be read any more. */
function owedLevels({ audit, opts }: TradeGuard, carried: readonly Carried[]): string {
  try {
    const missing = audit.owed.missingLevels(opts.accountKey ?? "");
    const those = missing.filter(({ ticket }) => carried.some(({ reply }) => reply.order === ticket));
    return those.map(({ ticket, sl, tp }) => `${ticket} ${sl} ${tp}`).join();
  } catch (error) {
    opts.log?.("what is still to be set could not be read:", errorText(error));
    return "";
  }
}

/** For whoever reads later what became of the preview. */
export function noteTrouble(
  { audit, opts }: Pick<TradeGuard, "audit" | "opts">,
  token: string,
  why: readonly Reason[],
) {
  try {
    audit.foundTrouble(token, why);
  } catch (error) {
    // The order is through, and its user is told now.
    opts.log?.("what was found after an order could not be noted:", errorText(error));
  }
}

/** For the reader of an answer: what `noteFilled` has found. */
export function addWarnings(result: TradeReply, why: readonly Reason[]): void {
  if (why.length === 0) return;
  result.warning = [result.warning, ...why.map(toAi)].filter(Boolean).join("; ");
  result.why = [...(result.why ?? []), ...why];
}
