import { errorText } from "../../shared/error-text.ts";
import { because, refusedFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { EaAutoRule, Position } from "../bridge/records.ts";
import { sanitize } from "../bridge/wire.ts";
import { hasItsBroker, isOfLine } from "../broker/line.ts";
import { arrangedBy, asProgram, PROGRAM } from "../call/call.ts";
import { daysSince, entriesOf, type FoundOrder, foundOf } from "../desks/find-order.ts";
import type { Runtime } from "../runtime.ts";
import type { BracketUnderWay, OutgoingOrders } from "../store/outgoing-orders.ts";
import { isSecured, setFirstRule, setsInBeforeTarget, wantedStop } from "./auto-stops.ts";
import { joinTarget } from "./bundles/grid-target.ts";
import { announce } from "./bundles/under-way.ts";
import { correctUnsure } from "./cut-unsure.ts";
import { noteFound } from "./found-again.ts";
import { aiStopReason } from "./halt.ts";
import { findAmongOthers, noteLostOrders } from "./lost-orders.ts";
import { ownMagics } from "./magic.ts";
import { isStopMoved, moveOverdueStops, type ToldOverdue } from "./overdue-stops.ts";
import { unclosed } from "./ownership.ts";
import { Refused } from "./refused.ts";
import { tellEach } from "./tell-each.ts";

/** The tokens of the entries whose rules are being set. */
const setting = new Set<string>();
/** The tokens of those of which some position couldn't get its rule. Their user knows. */
const unset = new Refused<string>();

/** What went of an entry with several targets when the program ended while it sent it. */
export interface CutBracket {
  account: string;
  symbol: string;
  /** What became of the order of each target. One that was sent and isn't there any more has ended. */
  targets: { tp: number; state: "open" | "waiting" | "ended" | "unsent" }[];
  /** Whether what is open or waits has the break-even rule that was asked for; absent if it has had it all along. */
  rule?: "set" | "missing";
  /** What its user must know of the positions. */
  why: readonly Reason[];
}

/**
 * Tells the user of each entry with several targets that the program's end has cut short, as soon as the account's
 * terminal can say what went. No more orders are sent, but the positions get the break-even rule that was to follow.
 */
export async function tellCutBrackets(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  // The latest first: whoever reads of an older one takes that for the entry that they have just seen go.
  await tellEach(rt, known, rt.audit.outgoing.brackets(account).reverse(), async (bracket) => {
    const { token, symbol, request } = bracket;
    const come = await lookFor(rt, known, bracket);
    if (!come) return;
    const { sent, found } = come;
    const targets = request.legs.map(({ token, tp }) => ({ tp, state: stateOf(found, sent.get(token)) }));
    correctUnsure(rt, account, bracket, targets.filter(({ state }) => state !== "unsent").length);
    const { set, missing, later, paused, overdue } = await setRules(rt, known, request, come);
    const isOwed = missing.length + later.length > 0;
    const rule = isOwed || paused.length > 0 ? "missing" : set.length > 0 ? "set" : undefined;
    if (isOwed && !request.waits) {
      const owed = { token: `${token} rules`, action: "late_rules", symbol, request, account };
      asProgram(() => announce(known.guard, owed, false));
      unset.note(known.guard, owed.token);
    }
    const unjoined = await joinTarget(known.guard, symbol, request.comment);
    const why = [...overdue.map(({ reason }) => reason), ...(await noteFound(known.guard, found)), ...unjoined];
    const cut: CutBracket = { account, symbol, targets, rule, why };
    const look = async (): Promise<CutBracket> => {
      const now = await lacking(known, request, sent);
      if (!now) return cut;
      const states = request.legs.map(({ token, tp }) => ({ tp, state: stateOf(now, sent.get(token)) }));
      return { ...cut, targets: states, rule: rule === "missing" && now.bare.length === 0 ? undefined : rule };
    };
    return async () => {
      await rt.hooks.onBracketCut(cut, () => asProgram(look).catch(() => cut));
      known.guard.unsure.told(request.legs.map((leg) => leg.token));
      if (!rule && targets.every(({ state }) => state !== "unsent")) {
        rt.audit.outgoing.arrived(token);
        return;
      }
      const detail = { error: "the program ended while it sent this entry", ...cut };
      asProgram(() => rt.audit.record("failed", { token, action: "bracket", symbol, request, detail, account }));
    };
  });
}

/**
 * Sets the break-even rules that a broken line, a lost answer or a refusal has kept from positions while their entry was sent,
 * and tells its user. Without the line, they wait for the next round; what is refused again is tried for as long as its position
 * is open. What an AI has asked for ends with a pause of AIs: its user has read that none changes their positions until then, and
 * no stop is to move by surprise once they go on.
 */
export async function setLateRules(rt: Runtime, known: TradingAccount): Promise<void> {
  const { key, broker, guard } = known;
  for (const bracket of rt.audit.outgoing.lateRules(key)) {
    const { token, symbol, request } = bracket;
    const isTold = unset.has(guard, token);
    if (setting.has(token) || (isTold && (guard.mode !== "LIVE" || unset.isPausing(guard, token)))) continue;
    if (!(await hasItsBroker(broker))) continue;
    setting.add(token);
    try {
      const come = await lookFor(rt, known, bracket);
      if (!come) continue;
      const { set, missing, later, paused, overdue } = await setRules(rt, known, request, come);
      const isMissing = missing.length > 0 && later.length === 0;
      // What was told of an overdue stop says so, too.
      const late = set.filter((ticket) => !overdue.some(({ tickets }) => tickets.includes(ticket)));
      const why = [
        ...(late.length > 0 ? [because("break_even_late", { tickets: late })] : []),
        ...(isMissing && !isTold ? [because("break_even_missing", { tickets: missing })] : []),
        ...(paused.length > 0 ? [because("break_even_paused", { tickets: paused })] : []),
      ];
      if (why.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol, why });
      if (isMissing) unset.note(guard, token);
      else if (later.length === 0) rt.audit.outgoing.arrived(token);
    } finally {
      setting.delete(token);
    }
  }
}

/** Looks for what came of the orders of an entry; answers nothing while the terminal can't tell. */
async function lookFor(
  { audit }: Runtime,
  { key, guard }: TradingAccount,
  { at, symbol, request: { side, comment, server_time: since, legs } }: ReturnType<OutgoingOrders["brackets"]>[number],
) {
  const sentNow = () => {
    const sent = audit.sentWith(
      legs.map((leg) => leg.token),
      key,
    );
    return { sent, tickets: [...sent.values()].filter((ticket) => ticket !== null) };
  };
  const seen = await findAmongOthers(guard, {
    ...{ symbol, side, comment: sanitize(comment), magics: () => ownMagics(guard), since },
    others: () => {
      const { tickets } = sentNow();
      return audit.knownTickets(key).filter((ticket) => !tickets.includes(ticket));
    },
    days: daysSince(at, Date.now()),
    expected: sentNow().sent.size,
    pauseMs: guard.opts.lostMs,
  });
  // The terminal has lost its broker: it is asked again once that is back.
  if (!seen) return undefined;

  // What was seen may belong to another entry like this one that was cut short as well.
  await noteLostOrders(guard, entriesOf(seen));
  const now = sentNow();
  return { sent: now.sent, found: foundOf(now.tickets, seen) };
}

/** What of an entry waits or is open by now, and what of it lacks its break-even rule; nothing while the terminal can't tell. */
async function lacking(
  { broker }: TradingAccount,
  { break_even, waits }: BracketUnderWay,
  sent: ReadonlyMap<string, number | null>,
) {
  const isOfIt = ({ ticket }: { ticket: number }) => [...sent.values()].includes(ticket);
  const orders = (await broker.getPendingOrders()).filter(isOfIt);
  const positions = (await broker.getPositions()).filter(isOfIt);
  const rules = break_even ? await broker.getAutoRules() : [];
  if (!(await hasItsBroker(broker))) return undefined;
  const bare = break_even ? withoutRule(positions, rules, break_even) : [];
  return { orders, positions, bare: waits ? [...bare, ...orders] : bare };
}

/** The positions that lack a break-even rule which could still do something. */
const withoutRule = (
  positions: readonly Position[],
  rules: readonly EaAutoRule[],
  { be_trigger, be_offset }: NonNullable<BracketUnderWay["break_even"]>,
): Position[] =>
  positions.filter(
    (position) =>
      !rules.some(({ ticket }) => ticket === position.ticket) &&
      !isSecured(position, be_offset) &&
      setsInBeforeTarget(position, be_trigger),
  );

function stateOf(
  { orders, positions }: Pick<FoundOrder, "orders" | "positions">,
  ticket: number | null | undefined,
): CutBracket["targets"][number]["state"] {
  if (!ticket) return "unsent";
  if (positions.some((position) => position.ticket === ticket)) return "open";
  return orders.some((order) => order.ticket === ticket) ? "waiting" : "ended";
}

/**
 * Sets the break-even rule on the positions that lack it. Answers the tickets of those that have it now, of those that can't
 * have it, of those that the line or a late list has kept from it, and of those that a pause of AIs keeps without it; and what
 * the user was told of those for which it came too late.
 */
async function setRules(
  rt: Runtime,
  account: TradingAccount,
  { break_even, waits, by_ai }: BracketUnderWay,
  { sent, found: { positions, orders } }: NonNullable<Awaited<ReturnType<typeof lookFor>>>,
) {
  const [set, missing, later]: number[][] = [[], [], []];
  const none = { set, missing, later, paused: [] as number[], overdue: [] as ToldOverdue[] };
  if (!break_even) return none;
  const { broker, guard } = account;
  const bare = withoutRule(positions, await broker.getAutoRules(), break_even);
  if (waits) return { ...none, missing: [...bare, ...orders].map(({ ticket }) => ticket) };
  const unlisted = [...sent.values()].flatMap((ticket) =>
    !ticket || positions.some((position) => position.ticket === ticket) ? [] : ticket,
  );
  later.push(...(await unclosed(guard, unlisted)));
  const asAsked = <T>(work: () => T): T => asProgram(() => (by_ai ? arrangedBy(PROGRAM, work) : work()), account);
  if (asAsked(() => aiStopReason(guard))) {
    return { ...none, later: [], paused: [...bare.map(({ ticket }) => ticket), ...later] };
  }
  for (const position of bare) {
    const { ticket, price_current, sl } = position;
    try {
      // The expert would undo at once what somebody has set since. Once the price has turned, the rule is for what comes.
      const isDue = wantedStop({ ...break_even, trail: 0 }, position, price_current, sl) !== undefined;
      if (isDue && (await isStopMoved(guard, position))) {
        missing.push(ticket);
        continue;
      }
      const { executed } = await asAsked(() => setFirstRule(guard, ticket, break_even));
      (executed ? set : missing).push(ticket);
    } catch (error) {
      // It has closed meanwhile, or somebody has decided otherwise since.
      if (refusedFor(error, "position_gone", "ea_position_gone", "auto_stop_set_since", "changed_since")) continue;
      rt.log(`no break-even rule for ${ticket} (${account.key}):`, errorText(error));
      // The next round tells of a pause that has begun just now.
      (isOfLine(error) || refusedFor(error, "ai_paused") ? later : missing).push(ticket);
    }
  }
  return { ...none, overdue: await asProgram(() => moveOverdueStops(guard, set, break_even), account) };
}
