import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { sum } from "../analysis/sum.ts";
import type { EaCondGuard } from "../bridge/records.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { fixed } from "../risk/volume.ts";
import type { Runtime } from "../runtime.ts";
import { stateOf } from "./ea-state.ts";
import { type ConditionalRow, noteHeldBack } from "./outcome.ts";
import { heldBack } from "./passed.ts";
import type { ConditionalOrder } from "./records.ts";

const SILENT_MS = 7 * 86_400_000;

/** Whether the order's time ended so long ago that nobody will tell any more what the expert did with it. */
export function eaCondSilent(row: ConditionalRow, now: number): boolean {
  return now - Date.parse(row.due_at) > SILENT_MS;
}

/** The end of an order's time as an expert is told it. */
export const endOf = (dueAt: string): number => Math.floor(Date.parse(dueAt) / 1000);

/** Sends the limits as they are now, unless the expert has them: by `everyMs` it gets them again all the same. */
export async function sendGuard(rt: Runtime, everyMs = 0): Promise<void> {
  const { key, broker, guard } = rt.account();
  const state = stateOf(key);
  let limits: EaCondGuard;
  try {
    limits = withinDay(rt, key, await guard.condGuard());
    const text = JSON.stringify(limits);
    if (text === state.guard && Date.now() - state.guardAt < everyMs) return;
    // Noted before the answer: the expert keeps what was sent last, not what was answered last.
    Object.assign(state, { guard: text, guardAt: Date.now() });
    await broker.condGuard(limits);
  } catch (error) {
    Object.assign(state, { guard: "", deaf: true });
    throw error;
  }
  state.deaf = false;
  noteTaken(rt, key, { ea_sends: !limits.dry && !limits.paused, ea_limits: limitsToKeep(guard) });
}

/** So much more than planned an order may always lose: for the spread, and for the way to the next tick. */
const SLIPPED = 1.1;

/**
 * Where the price jumps over their levels, orders lose more at their stops than was planned. So none may lose more than what
 * lets all that the expert keeps still fit into the day together, if each loses more by the same factor.
 */
function withinDay(rt: Runtime, account: string, limits: EaCondGuard): EaCondGuard {
  const { day_loss, risk_trade } = limits;
  const { dayLeft, costs } = stateOf(account);
  const kept = keptOn(rt, account);
  if (!(day_loss > 0) || kept.length === 0) return limits;
  // Not a number where one may have no stop: with any limit for one order, the expert would refuse that.
  const losses = kept.map(({ data }) => -(data.loss_if_sl?.amount ?? Number.NaN));
  const ofDay = kept.map(({ id }, i) => losses[i] + (costs?.get(id) ?? 0));
  const left = day_loss * (dayLeft ?? 1);
  const most = Math.max(...losses) * Math.max(SLIPPED, left / sum(ofDay, (loss) => loss));
  const isLower = most > 0 && (risk_trade === 0 || most < risk_trade);
  return {
    ...limits,
    ...(isLower && { risk_trade: fixed(most, 2) }),
    // Until the day was looked at, nobody knows how much of it is planned.
    day_loss: lostBefore(day_loss, day_loss * (1 - (dayLeft ?? 0)), ofDay),
  };
}

/**
 * The day's loss from which on the expert sends none of the orders that it keeps, as what is open may have lost more than its
 * stops tell, or has none. The largest must still fit into the day. But where all goes as planned, each has its turn, also
 * the smallest after all others have lost.
 */
function lostBefore(limit: number, planned: number, losses: readonly number[]): number {
  const together = Math.min(limit, planned + sum(losses, (loss) => loss));
  const most = Math.max(limit - Math.max(...losses), together - Math.min(...losses));
  // The expert refuses at this very loss, and takes 0 for no limit. No number where an order's loss isn't known.
  return Math.min(limit, fixed(Math.max(0, most) + 0.01, 2) || limit);
}

/** Those that wait. Who was set first goes first: the limits may have no room for all that come true together. */
export const oldestFirst = (rt: Runtime, account?: string): ConditionalRow[] =>
  rt.automations.list("conditional", { status: "pending", account }).reverse();

export const leftToExperts = (rt: Runtime, account: string) =>
  rt.automations.list("conditional", { status: "pending", account }).filter(({ data }) => data.runner === "ea");

/** Those that the account's expert of now keeps. */
export const keptOn = (rt: Runtime, account: string) =>
  leftToExperts(rt, account).filter((row) => !isWithAnother(rt, row));

/**
 * Whether another expert was given it, and may still keep it: its terminal is away or on another account, and the one that the
 * account has now can't speak for it. Given to both, the order would go out twice.
 */
export const isWithAnother = ({ bridge }: Runtime, { account, data }: ConditionalRow): boolean =>
  data.runner === "ea" && !!account && !!data.ea_expert && bridge.isAnother(account, data.ea_expert);

/**
 * Whether this program watches the order since its expert was replaced by an older version, which keeps none. The newer one may
 * still have it, and send it once it is back.
 */
export function isInNewerExpert({ accounts, bridge }: Runtime, { account, data }: ConditionalRow): boolean {
  if (!account || data.runner || !data.ea_expert || accounts.get(account)?.broker.condSupported()) return false;
  return data.ea_expert === bridge.expertOf(account);
}

/** Whether the order has to wait for the return of the expert that keeps it. Its user is told. */
export function awaitsExpert(rt: Runtime, row: ConditionalRow, now: number): boolean {
  if (!isWithAnother(rt, row)) return false;
  const why = [because("conditional_with_another", { cancelled: false })];
  if (heldBack(rt, row, why, now)) noteHeldBack(rt, row, why);
  return true;
}

type Told = Required<Pick<ConditionalOrder, "ea_sends" | "ea_limits">>;

/** Written with the orders: also after a restart it is known what an expert does that is away. */
function noteTaken(rt: Runtime, account: string, told: Told): void {
  for (const { id, data } of keptOn(rt, account)) {
    const isNoted = data.ea_sends === told.ea_sends && data.ea_limits === told.ea_limits;
    if (!isNoted) rt.automations.note(id, { data: { ...data, ...told } });
  }
}

/** The limits on a conditional order, in one text: those that the expert is sent, and the symbols that are watched here. */
const KEPT_LIMITS: readonly (keyof RiskLimits)[] = [
  "max_lot_per_order",
  "max_assistant_entries",
  "allowed_symbols",
  "max_daily_loss_usd",
  "max_risk_per_trade_usd",
  "max_spread_points",
  "trading_hours_wib",
  "news_block_minutes",
  "unseen",
];

const limitsToKeep = ({ limits }: TradeGuard): string => JSON.stringify(limits, [...KEPT_LIMITS]);

/** What an expert goes by that was told just now. */
export const toldNow = (rt: Runtime): Told => ({
  ea_sends: expertsSend(rt),
  ea_limits: limitsToKeep(rt.account().guard),
});

/** Whether an expert would really send the orders that it keeps, were it told now. */
const expertsSend = (rt: Runtime): boolean => rt.mode === "LIVE" && !rt.aiPause();

/** The orders whose expert is out of reach. */
function unreached(rt: Runtime, account: string): ConditionalRow[] {
  const rows = [...leftToExperts(rt, account), ...cancelledInExperts(rt, account)];
  const isThere = rt.bridge.isConnected(account) && !stateOf(account).deaf;
  return isThere ? rows.filter((row) => isWithAnother(rt, row)) : rows;
}

/** It was cancelled here, and its expert has never answered that. */
const isCancelUnheard = ({ status, created_at, data }: ConditionalRow): boolean =>
  status === "cancelled" && data.ended_at === undefined && Date.now() - Date.parse(created_at) < SILENT_MS;

/** Whether its expert would really send it, as far as that has heard of the mode and of a pause. */
export const isArmed = ({ data }: ConditionalRow): boolean => data.runner === "ea" && data.ea_sends !== false;

/** It was cancelled here, and its expert may send it all the same. */
export const isStillToRemove = (row: ConditionalRow): boolean => isArmed(row) && isCancelUnheard(row);

/** The expert never said whether it had taken it, and is known by now to have dropped it unsent. */
export const isTakenBack = ({ status, data }: ConditionalRow): boolean =>
  status === "cancelled" && isFor(data.why, "conditional_taken_back");

/** Whether its expert is away, and may have sent it meanwhile. */
export function maySendUnheard(rt: Runtime, row: ConditionalRow): boolean {
  const { status, account } = row;
  const isThere = (status === "pending" && isArmed(row)) || isStillToRemove(row);
  return isThere && !!account && (!rt.bridge.isConnected(account) || isWithAnother(rt, row));
}

export const cancelsUnheard = (rt: Runtime, account?: string): ConditionalRow[] =>
  rt.automations.list("conditional", { status: "cancelled", account }).filter(isCancelUnheard);

/** The orders that were cancelled here and that their expert may send all the same, also on an account that was removed. */
export const cancelledInExperts = (rt: Runtime, account?: string): ConditionalRow[] =>
  cancelsUnheard(rt, account).filter((row) => isArmed(row) && Date.parse(row.due_at) > Date.now());

/** Those of known accounts: their expert hears of the cancel only while this program is open, so they count as waiting. */
export const stillToRemove = (rt: Runtime, account?: string): ConditionalRow[] =>
  cancelledInExperts(rt, account).filter((row) => rt.accounts.has(row.account!));

/** Those whose expert still goes by the mode, or the pause, of before. */
export const underOldMode = (rt: Runtime, account: string): ConditionalRow[] =>
  unreached(rt, account).filter(({ data }) => data.ea_sends === !expertsSend(rt));

/** Those that it would send within the limits of before. */
export function underOldLimits(rt: Runtime, account: string): ConditionalRow[] {
  const known = rt.accounts.get(account);
  if (!known) return [];
  const now = limitsToKeep(known.guard);
  return unreached(rt, account).filter(({ data }) => data.ea_sends && data.ea_limits && data.ea_limits !== now);
}
