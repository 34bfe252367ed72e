import { errorText } from "../../shared/error-text.ts";
import { because, Refusal, reasonsOf, refuse, refusedFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { loosens } from "../analysis/changed-since.ts";
import { levelsOf } from "../analysis/deals.ts";
import { groupBy } from "../analysis/group-by.ts";
import { NOISE } from "../analysis/round.ts";
import type { Position } from "../bridge/records.ts";
import { hasItsBroker, isOfLine } from "../broker/line.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { inNameOf, PROGRAM } from "../call/call.ts";
import type { ExpertRule } from "../store/expert-rules.ts";
import { type AutoRule, wantedStop } from "./auto-stops.ts";
import { stopProblems } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { isFreshlyOpened, wasLeftOut } from "./missing-levels.ts";
import { canBeByRule } from "./moved-by-rule.ts";
import { foreignFlag } from "./ownership.ts";
import { guardPersistence } from "./persistence.ts";
import { Refused } from "./refused.ts";
import { fixed } from "./volume.ts";

/** The program may have been closed for some days. */
const MOST_MINUTES = 10_000;

/** The positions whose stops the broker wouldn't move. */
const refused = new Refused();

/** A stop that belongs at `to`, and why it stays where it was if it couldn't go there. */
interface Overdue {
  position: Position;
  to: number;
  why?: readonly Reason[];
}

/** What the user was told of these positions. */
export interface ToldOverdue {
  tickets: number[];
  reason: Reason;
}

/** Where the stop of each position stood when the expert was last seen with its rule. */
const ruledStops = new WeakMap<TradeGuard, Map<number, number>>();

export function noteRuledStop(guard: TradeGuard, { ticket, sl }: Position): void {
  const known = ruledStops.get(guard) ?? new Map<number, number>();
  ruledStops.set(guard, known.set(ticket, sl));
}

/** The stop with which a position's order was sent, 0 for none; nothing for one of somebody else's. */
function sentStop({ audit, opts }: TradeGuard, { ticket }: Position): number | undefined {
  const asked = audit.askedWith(opts.accountKey ?? "", [ticket]).get(ticket);
  return asked && (asked.sl ?? 0);
}

/** Whether somebody has moved or removed the position's stop, which was there `before`: not the expert, by its rule. */
export async function isStopMoved(
  guard: TradeGuard,
  position: Position,
  before = sentStop(guard, position),
): Promise<boolean> {
  if (before === undefined) return false;
  const { broker } = guard;
  const { symbol, sl } = position;
  const { tick_size } = await broker.getSymbolInfo(symbol);
  // The broker rounds a stop to its ticks.
  if (Math.abs(sl - before) <= tick_size / 2 + NOISE) return false;
  const { server_time } = await broker.getAccount();
  if (wasLeftOut(broker, position, "sl") && isFreshlyOpened(position, server_time)) return false;
  return !(await canBeByRule(guard, [position]));
}

/**
 * For positions that were to have this rule from their opening on, or have lacked it `since` then, and have it only now. The
 * expert goes by the price of now, and leaves the stop where that has been far enough and has turned. It goes where the rule
 * would have put it, at once or as soon as the price allows, and its user is told. A stop that somebody has moved meanwhile
 * stays.
 */
export async function moveOverdueStops(
  guard: TradeGuard,
  tickets: readonly number[],
  rule: AutoRule,
  since = 0,
): Promise<ToldOverdue[]> {
  if (tickets.length === 0 || guard.mode !== "LIVE") return [];
  const { broker, opts } = guard;
  const persist = guardPersistence(guard);
  const stood = new Map(since > 0 ? ruledStops.get(guard) : []);
  const overdue: Overdue[] = [];
  try {
    const listed = await persist(() => broker.getPositions());
    for (const position of listed.filter(({ ticket }) => tickets.includes(ticket))) {
      const to = await persist(() => overdueStop(guard, position, rule, since));
      if (to === undefined || (await persist(() => isStopMoved(guard, position, stood.get(position.ticket))))) continue;
      try {
        await persist(() => move(guard, position, to), { twice: true });
        overdue.push({ position, to });
      } catch (error) {
        if (await hasClosedAt(guard, position, to)) {
          overdue.push({ position, to });
          continue;
        }
        owe(guard, position, to);
        overdue.push({ position, to, why: reasonsOf(error) });
      }
    }
  } catch (error) {
    opts.log?.("whether an automatic stop was set too late can't be told:", errorText(error));
  }
  return tell(guard, overdue);
}

/** Whether this stop has closed the position: it was set then, though its answer was lost. */
async function hasClosedAt({ broker, opts }: TradeGuard, { ticket }: Position, stop: number): Promise<boolean> {
  try {
    return levelsOf(await broker.getHistory(1), ticket).sl === stop;
  } catch (error) {
    opts.log?.(`whether ${ticket} was closed by its new stop can't be told:`, errorText(error));
    return false;
  }
}

function tell({ opts }: TradeGuard, overdue: readonly Overdue[]): ToldOverdue[] {
  const alike = groupBy(overdue, ({ position: { symbol, sl }, to, why }) => `${symbol} ${sl} ${to} ${!why}`);
  return [...alike.values()].map((together) => {
    const [{ position, to, why }] = together;
    const { symbol, sl } = position;
    const tickets = together.map(({ position }) => position.ticket);
    const reason = why
      ? because("auto_stop_missed", { tickets, sl, to, why })
      : because("auto_stop_made_up", { tickets, to });
    opts.onTrouble?.({ event: "warning", symbol, why: [reason] });
    return { tickets, reason };
  });
}

/** It does what the expert would have done, so nobody has taken the position over. */
async function move(guard: TradeGuard, position: Position, to: number): Promise<void> {
  const { broker, opts } = guard;
  const { ticket, symbol, type } = position;
  const request = { action: "modify", ticket, sl: to, ...foreignFlag(guard, position) } as const;
  const info = await broker.getSymbolInfo(symbol);
  const problems = stopProblems(type, type === "BUY" ? info.bid : info.ask, to, undefined, info, true);
  if (problems.length > 0) throw new Refusal(problems);
  if (guard.mode === "DRY_RUN") throw refuse("simulation_began");
  await broker.trade(request, false);
  const row = { action: "set_levels", symbol, request, account: opts.accountKey };
  inNameOf(PROGRAM, () => guard.auditSafe("executed", row));
}

type RuleOfStop = Extract<ExpertRule, { action: "auto" }>;

const ruleOf = ({ audit, opts }: TradeGuard, ticket: number): RuleOfStop | undefined =>
  audit.rules
    .of(opts.accountKey ?? "")
    .find((rule): rule is RuleOfStop => rule.action === "auto" && rule.id === ticket);

/** It hangs on the rule: whoever removes or replaces that wants this stop no more. */
function owe(guard: TradeGuard, { ticket, type, sl }: Pick<Position, "ticket" | "type" | "sl">, to: number): void {
  const { audit, opts } = guard;
  try {
    const rule = ruleOf(guard, ticket);
    if (!rule) return;
    // The price may have been farther before.
    const { stuck } = rule;
    const farthest = stuck?.isOwed && loosens({ type, sl: stuck.to }, to) ? stuck.to : to;
    audit.rules.keep(opts.accountKey ?? "", { ...rule, stuck: { sl, to: farthest, isOwed: true } });
  } catch (error) {
    opts.log?.(`that the stop of ${ticket} is to be moved later could not be written down:`, errorText(error));
  }
}

/** Whether the position's stop is to be moved to where it belongs as soon as the price allows. */
export function isStopOwed(guard: TradeGuard, { ticket, type, sl }: Position): boolean {
  const { stuck, removing } = ruleOf(guard, ticket) ?? {};
  return stuck?.isOwed === true && !removing && loosens({ type, sl: stuck.to }, sl);
}

/** Moves the stops that couldn't go where they belong as soon as the price allows, unless somebody has moved them since. */
export async function lookForOwedStops({ key, broker, guard }: TradingAccount): Promise<void> {
  const { audit, opts } = guard;
  const owed = audit.rules.of(key).filter((rule) => rule.action === "auto" && rule.stuck?.isOwed);
  if (owed.length === 0 || guard.mode !== "LIVE" || !(await hasItsBroker(broker))) return;
  const moved: Overdue[] = [];
  for (const { id: ticket } of owed) {
    if (refused.isPausing(guard, ticket)) continue;
    // A change of the stop that is just leaving goes first, and then nothing is owed any more.
    const left = await guard.turns.look({ action: "modify", ticket });
    try {
      const position = (await broker.getPositions()).find((each) => each.ticket === ticket);
      const rule = ruleOf(guard, ticket);
      if (!position || !rule?.stuck?.isOwed || rule.removing) continue;
      const { sl, to } = rule.stuck;
      if (Math.abs(position.sl - sl) > NOISE) {
        // By the price of now, the expert may move it a part of the way.
        const isOnItsWay = isStopOwed(guard, position) && (await canBeByRule(guard, [position]));
        audit.rules.keep(key, { ...rule, stuck: isOnItsWay ? { ...rule.stuck, sl: position.sl } : undefined });
        if (!isOnItsWay) continue;
      }
      await move(guard, position, to);
      refused.forget(guard, ticket);
      moved.push({ position, to });
    } catch (error) {
      const isEarly = refusedFor(error, "level_above_price", "level_below_price", "level_too_close");
      if (isEarly || isOfLine(error)) continue;
      opts.log?.(`the stop of ${ticket} could not be moved to where it belongs:`, errorText(error));
      refused.note(guard, ticket);
    } finally {
      left();
    }
  }
  tell(guard, moved);
}

/** Where the rule would have put the stop by now, if the price of now doesn't bring it there any more. */
async function overdueStop(
  guard: TradeGuard,
  position: Position,
  rule: AutoRule,
  lacking: number,
): Promise<number | undefined> {
  const { symbol, type, sl, price_current: now } = position;
  const time = Math.max(position.time, lacking);
  const { be_trigger = 0, be_offset = 0, trail = 0 } = rule;
  const candles = (await pricesSince(guard, symbol, time, MOST_MINUTES)) ?? [];
  // One that had begun before also tells the prices of before.
  const since = candles.filter((candle) => candle.time > time);
  const { bid, ask, digits, point } = await guard.broker.getSymbolInfo(symbol);
  // The candles tell the bids, and a sell's rule goes by the ask: with the widest spread it surely was as low as that.
  const spread = Math.max(ask - bid, ...candles.map((candle) => candle.spread * point));
  const best =
    type === "BUY"
      ? Math.max(now, ...since.map(({ high }) => high))
      : Math.min(now, ...since.map(({ low }) => low + spread));
  const wanted = (price: number) => wantedStop({ be_trigger, be_offset, trail }, position, price, sl);
  const to = wanted(best);
  if (to === undefined || Math.abs(to - (wanted(now) ?? sl)) <= NOISE) return undefined;
  return fixed(to, digits);
}
