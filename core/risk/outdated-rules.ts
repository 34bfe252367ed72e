import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { EaAlert, EaAutoRule, TradeReply } from "../bridge/records.ts";
import type { Ask } from "../bridge/server.ts";
import type { Broker } from "../broker/broker.ts";
import { hasItsBroker, isOfLine } from "../broker/line.ts";
import { asProgram } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import type { AutoRequest } from "../store/expert-rules.ts";
import { isSameRule } from "./auto-stops.ts";
import { isAlike } from "./own-alerts.ts";

/** One expert, whether or not it is the account's own of now. */
type ExpertLine = Pick<Broker, "getAutoRules" | "trade" | "listAlerts" | "deleteAlerts">;

/** The accounts whose experts are being put right. */
const busy = new Set<string>();
/** The accounts whose experts refuse it, as while algo trading is off: then they move no stop either. */
const refusing = new Set<string>();

/**
 * What tells the expert the automatic stops of now, for those of its `autos` that their user has removed or changed through
 * another expert since. One that was changed in the expert itself meanwhile stays.
 */
export function outdatedStops(
  { audit }: Pick<Runtime, "audit">,
  account: string,
  expert: string | undefined,
  autos: readonly EaAutoRule[],
): AutoRequest[] {
  const left = audit.rules.leftBy(account, expert);
  if (!left) return [];
  const wanted = [...audit.rules.of(account), ...audit.rules.gone(account)];
  return autos.flatMap((held) => {
    const { ticket } = held;
    const before = left.find(({ action, id }) => action === "auto" && id === ticket);
    if (before?.action !== "auto" || !isSameRule(before, held)) return [];
    const now = wanted.find(({ action, id }) => action === "auto" && id === ticket);
    const { be_trigger = 0, be_offset = 0, trail = 0 } = now?.action === "auto" ? now : {};
    if (isSameRule({ be_trigger, be_offset, trail }, held)) return [];
    // It was given to an expert before, whoever has opened the position.
    return { action: "auto", ticket, be_trigger, be_offset, trail, foreign: 1 };
  });
}

/**
 * An expert keeps what it was given while its terminal is closed, and the account may have had another one meanwhile. What its
 * user has removed or changed there would move a stop, or ring, as if nothing had happened: it is put right before all else.
 * `isSettled`: the terminal lists all that is open, so a rule without its position needs nothing any more.
 */
export async function putOutdatedRight(rt: Runtime, account: string, isSettled = false): Promise<void> {
  const known = rt.accounts.get(account);
  const expert = rt.bridge.expertOf(account);
  if (!known || !expert || busy.has(account)) return;
  busy.add(account);
  try {
    // Without its broker it may list too little, and moves nothing.
    if (!rt.audit.rules.leftBy(account, expert) || !(await hasItsBroker(known.broker))) return;
    const isDone = await putRight(rt, known, expert, known.broker);
    refusing.delete(account);
    if ((isDone || isSettled) && rt.bridge.expertOf(account) === expert) rt.audit.rules.forgetLeft(account, expert);
  } catch (error) {
    // It is tried again at the next heartbeat.
    if (isOfLine(error) || refusing.has(account)) return;
    refusing.add(account);
    rt.log(`what the EA of ${account} still keeps of before could not be put right:`, errorText(error));
  } finally {
    busy.delete(account);
  }
}

/** The same for one that is turned away, since its account has another: it goes on with all that it keeps. */
export async function putRefusedRight(rt: Runtime, account: string, expert: string, ask: Ask): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known || !rt.audit.rules.leftBy(account, expert)) return;
  await putRight(rt, known, expert, {
    getAutoRules: () => ask("autos") as Promise<EaAutoRule[]>,
    trade: (request) => ask("trade", { ...request, dry: 0 }) as Promise<TradeReply>,
    listAlerts: () => ask("alerts") as Promise<EaAlert[]>,
    deleteAlerts: (id) => ask("alert_del", { id }) as Promise<{ removed: number }>,
  });
}

/** Answers whether nothing is left, also of positions that the terminal doesn't list. */
async function putRight(rt: Runtime, account: TradingAccount, expert: string, line: ExpertLine): Promise<boolean> {
  const outdated = outdatedStops(rt, account.key, expert, await line.getAutoRules());
  const positions = outdated.length > 0 ? await account.broker.getPositions() : [];
  const open = outdated.filter(({ ticket }) => positions.some((position) => position.ticket === ticket));
  const refused: unknown[] = [];
  for (const { ticket } of open) {
    const put = () => putStopRight(rt, account, expert, line, ticket);
    await asProgram(put, account).catch((error) => refused.push(error));
  }
  await dropOutdatedAlerts(rt, account, expert, line);
  if (refused.length > 0) throw refused[0];
  return open.length === outdated.length;
}

async function putStopRight(
  rt: Runtime,
  { key, broker, guard }: TradingAccount,
  expert: string,
  line: ExpertLine,
  ticket: number,
): Promise<void> {
  // A change that is just leaving knows better.
  const left = await guard.turns.look({ action: "auto", ticket, be_trigger: 0, be_offset: 0, trail: 0 });
  try {
    const autos = await line.getAutoRules();
    const request = outdatedStops(rt, key, expert, autos).find((one) => one.ticket === ticket);
    if (!request) return;
    // Also in simulation: the expert moves real stops there, too.
    await line.trade(request, false);
    rt.audit.rules.noteLeftStop(key, expert, request);
    const { symbol } = autos.find((one) => one.ticket === ticket)!;
    guard.auditSafe("executed", { action: "auto", symbol, request, account: key });
    const position = (await broker.getPositions()).find((one) => one.ticket === ticket);
    const isSet = request.be_trigger > 0 || request.trail > 0;
    const why = [because("auto_stop_outdated", { ticket, isSet, sl: position?.sl ?? 0 })];
    guard.opts.onTrouble?.({ event: "warning", symbol, why });
  } finally {
    left();
  }
}

/** Those that were deleted, or have rung, while the account had another expert. */
async function dropOutdatedAlerts(
  rt: Runtime,
  { key, guard }: TradingAccount,
  expert: string,
  line: ExpertLine,
): Promise<void> {
  const left = rt.audit.rules.leftBy(key, expert) ?? [];
  const wanted = rt.audit.rules.of(key).filter((rule) => rule.action === "alert");
  const outdated = (await line.listAlerts()).filter(
    (alert) =>
      alert.state === "active" &&
      left.some((rule) => rule.action === "alert" && rule.id === alert.id && isAlike(rule, alert)) &&
      !wanted.some((rule) => isAlike(rule, alert)),
  );
  if (outdated.length === 0) return;
  for (const { id } of outdated) await line.deleteAlerts(id);
  const currency = rt.book.get(key)?.last?.currency ?? undefined;
  const alerts = outdated.map(({ symbol, kind, threshold }) => ({ symbol, kind, threshold, currency }));
  const symbol = [...new Set(outdated.flatMap((alert) => alert.symbol || []))].join(", ");
  guard.opts.onTrouble?.({ event: "warning", symbol, why: [because("alerts_outdated", { alerts })] });
}
