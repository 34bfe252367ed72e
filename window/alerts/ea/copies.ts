import { z } from "zod";
import { clockOffsetOf } from "../../base/clocks.ts";
import { actorNow, asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { joined } from "../../base/joined.ts";
import { stored } from "../../base/state/stored.ts";
import { fireAlert } from "../monitor/fire.ts";
import { isChannelOp, isPlainPriceAlert, opensTeamCase, type PriceAlert } from "../records.ts";
import { priceAlerts } from "../store.ts";
import { alertMessage, lateText, noticeTitle } from "../texts.ts";
import { noTeamText } from "../words.ts";

const eaCopy = z.object({
  account: z.string(),
  symbol: z.string(),
  /**
   * None while the expert has none: the alert is paused, or was deleted and may be put back. It has no level any more once
   * the alert has fired: then it has rung as well, or is left to.
   */
  ea: z.object({ id: z.int(), threshold: z.number(), level: z.number().optional() }).optional(),
  /** The expert was asked for a copy and hasn't answered: it may have it. The `others` stood at that level before. */
  asked: z.object({ level: z.number(), others: z.array(z.int()) }).optional(),
});
type EaCopy = z.output<typeof eaCopy>;
type Place = Pick<EaCopy, "account" | "symbol">;

/** The copies that experts keep of the window's alerts, by the alert's id. */
const copies = stored("zuv.alertCopies", z.record(z.string(), eaCopy).catch({}), {});

/** Tells of an alert whether the expert keeps a copy of it, which rings while the program is closed, too. */
export function useEaCopied(): (id: string | undefined) => boolean {
  const all = copies.use();
  return (id) => id !== undefined && all[id]?.ea?.level !== undefined;
}

function keep(id: string, { account, symbol }: Place, has: Pick<EaCopy, "ea" | "asked"> = {}): void {
  copies.set({ ...copies.get(), [id]: { account, symbol, ...has } });
}

/**
 * None while the expert can't tell. It names them as its broker does: what is EURUSD here may be EURUSD.pro there. A copy is
 * noted by that name, so it is found also while its symbol has no price.
 */
async function expertsAlerts({ account, symbol }: Place) {
  const info = await callTool("get_symbol_info", { symbol, account });
  const own = info.ok ? info.data.symbol : symbol;
  const listed = await callTool("list_alerts", { account });
  if (!listed.ok) return listed;
  const data = Array.isArray(listed.data) ? listed.data.filter((one) => one.symbol === own) : [];
  return { ok: true as const, data, symbol: own };
}

type EaAlert = Extract<Awaited<ReturnType<typeof expertsAlerts>>, { ok: true }>["data"][number];

interface Level {
  kind: "price_above" | "price_below";
  value: number;
}

/** Notes that it asks before it does: an answer can be lost, and the expert has the copy all the same. */
async function place(id: string, { account, symbol }: Place, { kind, value }: Level) {
  const listed = await expertsAlerts({ account, symbol });
  if (!listed.ok) return listed;
  const of = { account, symbol: listed.symbol };
  const others = listed.data.filter(({ threshold }) => threshold === value).map((one) => one.id);
  keep(id, of, { asked: { level: value, others } });
  const set = await callTool("set_alert", { kind, value, ...of });
  if (set.ok && "threshold" in set.data) {
    keep(id, of, { ea: { id: set.data.id, threshold: set.data.threshold, level: value } });
  }
  return set;
}

/** The copy as it is once the expert has told whether it got the one that it was asked for. */
async function afterLostAnswer(
  id: string,
  copy: EaCopy,
  asked: NonNullable<EaCopy["asked"]>,
): Promise<EaCopy | undefined> {
  const listed = await expertsAlerts(copy);
  if (!listed.ok) return undefined;
  const one = listed.data.find(({ id, threshold }) => threshold === asked.level && !asked.others.includes(id));
  keep(id, copy, one && { ea: { id: one.id, threshold: one.threshold, level: asked.level } });
  return copies.get()[id];
}

/** The expert keeps a level above or below the bid, and rings once. */
async function setCopy(id: string, copy: EaCopy, value: number): Promise<void> {
  const { symbol, account } = copy;
  const info = await callTool("get_symbol_info", { symbol, account });
  if (!info.ok || info.data.bid === value) return;
  await place(id, copy, { kind: value > info.data.bid ? "price_above" : "price_below", value });
}

/**
 * An expert may number its alerts anew: the number alone could be another alert's. One that has lost them gets them again
 * from the main process, and the copy is then known by its level.
 */
function copyAmong<One extends EaAlert>(all: readonly One[], { symbol, ea }: EaCopy): One | undefined {
  const alike = all.filter((one) => one.symbol === symbol && one.threshold === ea?.threshold);
  return alike.find(({ id }) => id === ea?.id) ?? (ea?.level === undefined ? undefined : alike[0]);
}

/** Whether the expert has it no more. */
async function dropCopy(copy: EaCopy): Promise<boolean> {
  const listed = await expertsAlerts(copy);
  if (!listed.ok) return false;
  const one = copyAmong(listed.data, { ...copy, symbol: listed.symbol });
  return one?.state !== "active" || (await callTool("delete_alert", { which: one.id, account: copy.account })).ok;
}

const levelOf = (alert: PriceAlert | undefined): number | undefined =>
  alert?.state === "active" &&
  alert.trigger === "once" &&
  !alert.and?.length &&
  isPlainPriceAlert(alert) &&
  !isChannelOp(alert.op)
    ? alert.price
    : undefined;

async function settle(id: string, noted: EaCopy): Promise<void> {
  const alert = priceAlerts.get().find((one) => one.id === id);
  if (alert?.state === "fired") {
    if (noted.ea?.level !== undefined) keep(id, noted, { ea: { ...noted.ea, level: undefined } });
    return;
  }
  const copy = noted.asked ? await afterLostAnswer(id, noted, noted.asked) : noted;
  const level = levelOf(alert);
  if (!copy || copy.ea?.level === level) return;
  if (copy.ea) {
    if (!(await dropCopy(copy))) return;
    keep(id, copy);
  }
  if (level !== undefined) await setCopy(id, copy, level);
}

/** What an alert waits for where its copy is such a one. */
const SAYS: Record<string, readonly string[]> = {
  price_above: ["cross", "cross_up", "gt"],
  price_below: ["cross", "cross_down", "lt"],
};

/** The expert's alerts, and when each last changed by this computer's clock; none while it can't tell. */
async function datedOn(account: string | undefined): Promise<(EaAlert & { at: number })[]> {
  const listed = await callTool("list_alerts", { account });
  if (!listed.ok || !Array.isArray(listed.data)) return [];
  // The expert tells by its broker's clock when one has rung.
  const summary = await callTool("get_account_summary", { account });
  const clockOffset = summary.ok ? clockOffsetOf(summary.data.server_time, Date.now()) : null;
  if (clockOffset === null) return [];
  return listed.data.map((one) => ({ ...one, at: Math.min(Date.parse(one.changed) - clockOffset, Date.now()) }));
}

function rungCopy(all: Awaited<ReturnType<typeof datedOn>>, copy: EaCopy) {
  const one = copyAmong(all, copy);
  return one?.state === "fired" ? one : undefined;
}

/** When the copy of an alert that fires now has rung for it; nothing where the expert keeps none. */
export function whenRung({ id, op }: PriceAlert): Promise<number | undefined> | undefined {
  const copy = copies.get()[id];
  if (copy?.ea?.level === undefined) return undefined;
  const listed = asActor(undefined, () => datedOn(copy.account));
  return listed.then(
    (all) => {
      const rung = rungCopy(all, copy);
      return rung && SAYS[rung.kind]?.includes(op) ? rung.at : undefined;
    },
    () => undefined,
  );
}

/**
 * A copy that has rung while nobody watched the alert was its one firing: it is told here too, and the alert doesn't
 * wait for another. An order would come too late, so it puts no team to work.
 */
function takeRung(id: string, copy: EaCopy, all: Awaited<ReturnType<typeof datedOn>>): void {
  const rung = rungCopy(all, copy);
  if (!rung) return;
  const list = priceAlerts.get();
  const alert = list.find((one) => one.id === id);
  if (alert?.state !== "active" || levelOf(alert) !== copy.ea?.level) return;
  keep(id, copy);
  if (!SAYS[rung.kind]?.includes(alert.op)) return;
  const lastFired = rung.at;
  const noTeam = opensTeamCase(alert) || undefined;
  const fired: PriceAlert = { ...alert, state: "fired", count: alert.count + 1, lastFired, noTeam };
  // As in the watcher: it has fired even if that can't be stored.
  priceAlerts.set(list.map((one) => (one === alert ? fired : one)));
  const { symbol, price, account } = alert;
  const text = alertMessage(fired, price, lastFired);
  const notify = { ...alert.notify, team: undefined };
  const when = { at: lastFired, late: joined(" ", lateText(lastFired), noTeam && `${noTeamText()}.`) };
  void fireAlert({ alert: id, name: noticeTitle(fired, text), symbol, text, price, notify, account, ...when });
}

let settled: Promise<unknown> = Promise.resolve();

const copiesOn = (account: string | undefined) =>
  Object.entries(copies.get()).filter(([, copy]) => copy.account === account);

async function settleAll(account: string | undefined): Promise<void> {
  // Each anew: one that asks the expert nothing ends without an answer that would carry the actor on.
  for (const [id, copy] of copiesOn(account)) await asActor(undefined, () => settle(id, copy));
}

async function takeAllRung(account: string | undefined): Promise<void> {
  const kept = copiesOn(account).filter(([, { ea }]) => ea?.level !== undefined);
  if (!kept.length) return;
  const listed = await asActor(undefined, () => datedOn(account));
  for (const [id, copy] of kept) takeRung(id, copy, listed);
}

/** One piece of work after the other: each goes by what the one before has noted. */
function next<T>(work: () => Promise<T>): Promise<T> {
  const done = settled.then(work);
  settled = done.catch(() => {});
  return done;
}

/** Sets a new alert's copy, and answers what the expert said. */
export function placeCopy(id: string, of: Place, level: Level): ReturnType<typeof place> {
  const actor = actorNow();
  return next(() => asActor(actor, () => place(id, of, level)));
}

/**
 * Makes the copies that a connected expert keeps what their alerts have become: one that is left behind rings at a level
 * that nobody waits for, and stays silent at the new one. What fails is done at the next call.
 */
export const settleCopies = (account: string | undefined): Promise<void> =>
  next(() => settleAll(account)).catch(reportError);

/** For an expert that is back: first come the copies that have rung meanwhile. */
export async function takeUpCopies(account: string | undefined): Promise<void> {
  await next(() => takeAllRung(account)).catch(reportError);
  await settleCopies(account);
}
