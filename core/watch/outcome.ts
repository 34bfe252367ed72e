import type { WatchTally } from "../../shared/desks.ts";
import type { TeamCase } from "../../shared/team.ts";
import type { TicketOutcome, WatchFinding, WatchTicket } from "../../shared/watch.ts";
import { inTimeOrder, isClosing, isTrade, wasAskedFor } from "../analysis/deals.ts";
import { lotsOf } from "../analysis/positions.ts";
import { NOISE, round, roundOrNull } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { AccountInfo, Deal, SymbolInfo } from "../bridge/records.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { dealResult, inRisk, moneyAtRisk, toStop } from "../desks/deal-result.ts";
import { iso } from "../iso.ts";
import { stepDecimals } from "../risk/volume.ts";
import { orderComment } from "./order.ts";

/** A broker may show a deal this late. */
const LATE_DEALS_MS = 60_000;
/** An exit this near to a level, as a part of the risk, counts as made by that level. */
const NEAR = 0.05;
const NEVER_FILLED = { filled_at: null, entry: null, exit: null, profit: null, currency: null, r: null };

const meanPrice = (deals: Deal[]) => sum(deals, ({ price, volume }) => price * volume) / (lotsOf(deals) || 1);

/** What the broker says closed it: in a field, or in the comment that it gives to such a deal. */
function toldKind(deal: Deal): TicketOutcome["kind"] | undefined {
  const reason = "reason" in deal ? deal.reason : /^\[(sl|tp)\b/.exec(deal.comment)?.[1].toUpperCase();
  if (!reason) return undefined;
  if (reason === "SL") return "sl";
  return reason === "TP" ? "tp" : "closed";
}

/** How a ticket that the books have closed ended; null while its deals don't tell. `byUs`: its AI closed it, or the program. */
export function outcomeOf(
  { ticket, side, first_sl, levels, closed_at }: WatchTicket,
  finding: WatchFinding | undefined,
  history: readonly Deal[],
  account: Pick<AccountInfo, "currency" | "server_time">,
  now: number,
  info?: SymbolInfo,
  byUs = false,
): TicketOutcome | null {
  const deals = inTimeOrder(history.filter((deal) => deal.position_id === ticket && isTrade(deal)));
  if (deals.length === 0) {
    // An account that holds one position a symbol has added this order to an older one: how it ended can't be told.
    const joined = history.some((deal) => deal.entry === "IN" && finding && deal.comment === orderComment(finding));
    if (joined) return null;
    if (closed_at === null || now - Date.parse(closed_at) < LATE_DEALS_MS) return null;
    // The books close it once it is missed. If the program was closed meanwhile, the broker had removed it at its end.
    const end = Math.min(Date.parse(closed_at), Date.parse(finding?.valid_until ?? closed_at));
    return { kind: "not_filled", closed_at: iso(end), ...NEVER_FILLED };
  }
  const entries = deals.filter((deal) => deal.entry === "IN");
  const exits = deals.filter(isClosing);
  const last = exits.at(-1);
  if (!last || lotsOf(exits) < lotsOf(entries) - NOISE) return null;

  const exit = meanPrice(exits);
  const entry = entries.length > 0 ? meanPrice(entries) : (finding?.entry ?? finding?.size?.entry);
  const risk = entry === undefined ? 0 : toStop(side === "buy", entry, levels?.start ?? first_sl);
  const near = (level?: number) => level !== undefined && Math.abs(exit - level) <= risk * NEAR;
  const guessed = near(first_sl) ? "sl" : "closed";
  // A mean of several prices is written as one of them.
  const digits = Math.max(2, ...deals.map(({ price }) => stepDecimals(price)));
  const offset = serverUtcOffsetHours(account.server_time, now);
  const timeOf = ({ time }: Deal) => iso((time - offset * 3600) * 1000);
  const result = dealResult(deals);
  const risked = moneyAtRisk(info, risk * (lotsOf(entries) || lotsOf(exits)));
  return {
    kind: toldKind(last) ?? (near(finding?.tp) ? "tp" : guessed),
    filled_at: entries.length > 0 ? timeOf(entries[0]) : null,
    closed_at: timeOf(last),
    entry: roundOrNull(entry, digits),
    exit: roundOrNull(exit, digits),
    profit: roundOrNull(result),
    currency: account.currency,
    lot: lotsOf(exits),
    r: inRisk(result, risked),
    ...(risked !== undefined && { risk_money: round(risked) }),
    ...(!byUs && wasAskedFor(last) && { by_user: true }),
  };
}

/** The same of a case that the team has traded, as that has told it; null where its result isn't known. */
export function outcomeOfCase({ execution, updated_at }: TeamCase): TicketOutcome | null {
  if (!execution) return null;
  const { filled_at, closed_at, price: entry, profit, lot, r } = execution;
  if (!filled_at) return { kind: "not_filled", closed_at: updated_at, ...NEVER_FILLED };
  if (!closed_at || profit === null) return null;
  return { kind: "closed", filled_at, closed_at, entry, exit: null, profit, currency: null, lot, r };
}

/**
 * Earlier versions counted R by the price alone, and costs may have made a loss of such a gain. What the order was sized to
 * lose at its stop tells it then, as it does where the broker gave no tick value.
 */
export function withCosts(outcome: TicketOutcome, finding: WatchFinding | undefined): TicketOutcome {
  if (outcome.risk_money !== undefined) return outcome;
  const { size, lot: sent } = finding ?? {};
  const part = sent ? (outcome.lot ?? sent) / sent : 0;
  return { ...outcome, r: inRisk(outcome.profit, size ? size.risk_money * part : undefined) };
}

export function tally(results: readonly { outcome: TicketOutcome }[]): WatchTally {
  const filled = results.map(({ outcome }) => outcome).filter(({ kind }) => kind !== "not_filled");
  // A small result is 0.00 R.
  const won = filled.filter(({ r, profit }) => (profit ?? r ?? 0) > 0).length;
  const net = sum(filled, ({ r }) => r ?? 0);
  return { won, lost: filled.length - won, unfilled: results.length - filled.length, net_r: round(net) };
}
