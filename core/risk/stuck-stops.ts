import { because } from "../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { groupBy } from "../analysis/group-by.ts";
import { directionOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { EaAutoRule, Position } from "../bridge/records.ts";
import { isOfLine } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import { steadyNow } from "../steady-clock.ts";
import { isSameRule, standingStops } from "./auto-stops.ts";
import type { TradeGuard } from "./guard.ts";
import { noteRuledStop } from "./overdue-stops.ts";

/** So many looks, each after new prices, find a stop that can't be moved where it was. The expert moves them each second. */
const LOOKS = 3;
/** After a look that failed otherwise than for the line: the next one may well fail, too. */
const REST_MS = 60_000;

interface Behind {
  /** The stop and its rule: once one of them changes, the looks begin anew. */
  as: string;
  /** Changes with every price that comes. */
  ticks: string;
  looks: number;
}

interface Looks {
  /** Endless while a look is under way. */
  restsUntil: number;
  /** By ticket. */
  behind: Map<number, Behind>;
}

const looks = new WeakMap<TradingAccount, Looks>();

interface StuckStop {
  position: Position;
  to: number;
}

/**
 * Tells the user of each automatic stop that the expert can't move on, once for a position and its rule: the broker may
 * want more distance from the price than the rule leaves, and the expert says nothing of it.
 */
export async function lookForStuckStops(rt: Runtime, account: TradingAccount): Promise<void> {
  const look = looks.get(account) ?? { restsUntil: 0, behind: new Map() };
  looks.set(account, look);
  const { key, guard } = account;
  if (steadyNow() < look.restsUntil || !rt.audit.rules.of(key).some(({ action }) => action === "auto")) return;
  let rest = 0;
  look.restsUntil = Number.POSITIVE_INFINITY;
  try {
    const stuck = await findStuck(account, look);
    const news = stuck.filter((stop) => note(rt, key, stop));
    for (const together of groupBy(news, ({ position: { symbol, sl }, to }) => `${symbol} ${sl} ${to}`).values()) {
      const [{ position, to }] = together;
      const tickets = together.map(({ position }) => position.ticket);
      const why = [because("auto_stop_stuck", { tickets, sl: position.sl, to })];
      guard.opts.onTrouble?.({ event: "warning", symbol: position.symbol, why });
    }
  } catch (error) {
    look.behind.clear();
    if (isOfLine(error)) return;
    rest = steadyNow() + REST_MS;
    throw error;
  } finally {
    look.restsUntil = rest;
  }
}

async function findStuck({ broker, guard }: TradingAccount, look: Looks): Promise<StuckStop[]> {
  const before = look.behind;
  const behind = new Map<number, Behind>();
  const ticksOf = new Map<string, string>();
  const stuck: StuckStop[] = [];
  const unsure = unsureRules(guard);
  const standing = await standingStops(guard, await broker.getAutoRules());
  const held = standing.map(({ rule }) => rule);
  noteHeld(guard, unsure, held);
  for (const { rule, position, belongsAt: to } of standing) {
    if (position) noteRuledStop(guard, position);
    if (!position || to === undefined) continue;
    const { ticket, symbol, sl } = position;
    if (!ticksOf.has(symbol)) {
      // No price comes while the market is closed, and no stop can be moved then.
      const [candle] = await broker.getCandles(symbol, "M1", 1);
      ticksOf.set(symbol, `${candle?.time} ${candle?.tick_volume}`);
    }
    const ticks = ticksOf.get(symbol)!;
    const as = [sl, rule.be_trigger, rule.be_offset, rule.trail].join(" ");
    const last = before.get(ticket);
    const looks = last?.as === as ? last.looks + Number(ticks !== last.ticks) : 0;
    behind.set(ticket, { as, ticks, looks });
    if (looks >= LOOKS) stuck.push({ position, to });
  }
  look.behind = behind;
  return stuck;
}

/** The positions whose rules are being set or removed, or where that had no answer. */
const unsureRules = ({ audit, opts }: TradeGuard): number[] =>
  audit.rules
    .of(opts.accountKey ?? "")
    .flatMap((rule) => (rule.action === "auto" && (rule.setting || rule.removing) ? rule.id : []));

/** Notes what the expert has of the rules that were `unsure` before it was asked. */
function noteHeld(guard: TradeGuard, unsure: readonly number[], held: readonly EaAutoRule[]): void {
  const { audit, opts } = guard;
  const account = opts.accountKey ?? "";
  const still = unsureRules(guard);
  for (const rule of audit.rules.of(account)) {
    if (rule.action !== "auto" || !unsure.includes(rule.id) || !still.includes(rule.id)) continue;
    const now = held.find(({ ticket }) => ticket === rule.id);
    if (now) {
      const { be_trigger, be_offset, trail } = now;
      const stuck = isSameRule(rule, now) ? rule.stuck : undefined;
      const settled = { setting: undefined, removing: undefined, stuck };
      audit.rules.keep(account, { ...rule, be_trigger, be_offset, trail, ...settled });
    } else if (rule.removing || rule.setting === true) audit.rules.drop(account, rule);
  }
}

/** Notes where the stop belongs, which the lists show; answers whether its user doesn't know of it yet. */
function note({ audit }: Runtime, account: string, { position, to }: StuckStop): boolean {
  const { ticket, type, sl } = position;
  for (const rule of audit.rules.of(account)) {
    if (rule.action !== "auto" || rule.id !== ticket) continue;
    const { stuck } = rule;
    // What the price had gained before it turned would be safe had the stop moved.
    const isFarther = stuck?.sl !== sl || (to - stuck.to) * directionOf(type) > NOISE;
    if (isFarther) audit.rules.keep(account, { ...rule, stuck: { ...stuck, sl, to } });
    return stuck === undefined;
  }
  return false;
}
