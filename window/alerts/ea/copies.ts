import { z } from "zod";
import type { PlacedAlert } from "../../../shared/app-alerts.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { clockOffsetOf } from "../../base/clocks.ts";
import { actorNow, asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { decimalsOf, formatNumber } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { stored } from "../../base/state/stored.ts";
import { fireAlert } from "../monitor/fire.ts";
import { showAlertToast } from "../monitor/toasts.ts";
import { hasExpired, isChannelOp, isPlainPriceAlert, opensTeamCase, type PriceAlert } from "../records.ts";
import { priceAlerts } from "../store.ts";
import { alertMessage, alertTitle, lateText, noticeTitle } from "../texts.ts";
import { isWatching } from "../watching.ts";
import { withoutTeam } from "../words.ts";
import { copyKind, type Level, SAYS } from "./kinds.ts";
import { firstReached } from "./missed.ts";
import { copiesOwed } from "./owed.ts";
import { isResting, isTriedSoon, noteRefused, noteSaid, noteTaken, taken, Untaken, unlessUntaken } from "./refusals.ts";

const keptCopy = z.object({
  id: z.int(),
  threshold: z.number(),
  level: z.number().optional(),
  kind: z.string().optional(),
});
type KeptCopy = z.output<typeof keptCopy>;

const eaCopy = z.object({
  account: z.string(),
  symbol: z.string(),
  /**
   * None while the expert has none: the alert is paused, waits for the price to come back, or was deleted and may be put
   * back. It has no level any more once the alert has fired: then it has rung as well, or is left to.
   */
  ea: keptCopy.optional(),
  /** Those in whose place `ea` has come, until the expert has deleted them. */
  older: z.array(keptCopy).optional(),
  /**
   * The expert was asked for a copy and hasn't answered: it may have it. The `others` stood at that level before. What an AI
   * has asked for isn't asked for again: its user may have refused it.
   */
  asked: z.object({ level: z.number(), others: z.array(z.int()), byAi: z.literal(true).optional() }).optional(),
  /** What the alert waits for, and since when: the program may end before the expert has heard of it. */
  waits: z.object({ for: z.string(), since: z.number() }).optional(),
});
type EaCopy = z.output<typeof eaCopy>;
type Place = Pick<EaCopy, "account" | "symbol">;

/** The copies that experts keep of the window's alerts, by the alert's id. */
const copies = stored("zuv.alertCopies", z.record(z.string(), eaCopy).catch({}), {});

/**
 * Tells of an alert whether the expert keeps a copy of it, which rings while the program is closed, too. Nothing where none
 * is wanted.
 */
export function useEaCopied(): (alert: PriceAlert) => boolean | undefined {
  const all = copies.use();
  const { accounts } = useApp();
  return (alert) => {
    const copy = all[alert.id];
    if (copy && accounts.some(({ key, alertsOut }) => alertsOut?.length && key === copy.account)) return false;
    const level = levelOf(alert);
    // One that was changed while its expert is away still has its older level there.
    if (level !== undefined) return copy && copy.ea?.level === level;
    return copy?.ea?.level !== undefined || undefined;
  };
}

/** For who stops an alert while its expert is away, and still has the copy. */
export function copyStaysText({ id }: PriceAlert): string | undefined {
  const copy = copies.get()[id];
  if (!copy || isWatching(copy.account)) return undefined;
  if (copy.ea?.level === undefined && !copy.asked && !copy.older?.length) return undefined;
  return t(
    "EA di MT5 masih menyimpan alert ini dan bisa membunyikannya. ZUV baru bisa menghapusnya bila terbuka saat MT5 itu tersambung lagi.",
  );
}

/** For who changes an alert while its expert is away, and still has it as it was, if at all. */
export function copyLagsText(id: string): string | undefined {
  const copy = copies.get()[id];
  const level = levelOf(alertOf(id));
  if (!copy || isWatching(copy.account) || level === undefined || copy.ea?.level === level) return undefined;
  return t(
    "EA di MT5 belum mendapat perubahan ini. ZUV baru bisa memasangnya bila terbuka saat MT5 itu tersambung lagi.",
  );
}

type Has = Pick<EaCopy, "ea" | "older" | "asked">;

function keep(id: string, { account, symbol }: Place, { ea, older, asked }: Has = {}): void {
  const all = copies.get();
  const awaited = awaitedBy(alertOf(id));
  const last = all[id]?.waits;
  const waits = last?.for === awaited ? last : awaited === undefined ? undefined : { for: awaited, since: Date.now() };
  copies.set({ ...all, [id]: { account, symbol, ea, older: older?.length ? older : undefined, asked, waits } });
}

function forget(id: string): void {
  copies.set(Object.fromEntries(Object.entries(copies.get()).filter(([one]) => one !== id)));
}

/** A copy that was set in the place of the one before, which still has to go. */
const after = ({ ea, older = [] }: Has, next: KeptCopy): Has => ({
  ea: next,
  older: [...older, ...(ea ? [ea] : [])].filter(({ id }) => id !== next.id),
});

/**
 * None while the expert can't tell. It names them as its broker does: what is EURUSD here may be EURUSD.pro there. A copy is
 * noted by that name, so it is found also while its symbol has no price.
 */
async function expertsAlerts({ account, symbol }: Place) {
  const [info, listed] = await Promise.all([
    callTool("get_symbol_info", { symbol, account }),
    callTool("list_alerts", { account }),
  ]);
  const own = info.ok ? info.data.symbol : symbol;
  if (!listed.ok) return listed;
  const all = Array.isArray(listed.data) ? listed.data : [];
  return {
    ok: true as const,
    data: all.filter((one) => one.symbol === own),
    symbol: own,
    ids: all.map(({ id }) => id),
    info,
  };
}

type Listed = Awaited<ReturnType<typeof expertsAlerts>>;
type EaAlert = Extract<Listed, { ok: true }>["data"][number];

/** Notes that it asks before it does: an answer can be lost, and the expert has the copy all the same. */
async function place(
  id: string,
  { account, symbol, ...has }: Place & Has,
  { kind, value }: Level,
  { byAi, listed }: { byAi?: true; listed?: Listed } = {},
) {
  listed ??= await expertsAlerts({ account, symbol });
  if (!listed.ok) return listed;
  const of = { account, symbol: listed.symbol };
  const others = listed.data.filter(({ threshold }) => threshold === value).map((one) => one.id);
  keep(id, of, { ...has, asked: { level: value, others, byAi } });
  const set = await callTool("set_alert", { kind, value, ...of });
  if (set.ok && "threshold" in set.data) {
    keep(id, of, after(has, { id: set.data.id, threshold: set.data.threshold, level: value, kind }));
  }
  return set;
}

/** The copy as it is once the expert has told whether it got the one that it was asked for; none where none is wanted. */
async function afterLostAnswer(id: string, copy: EaCopy): Promise<EaCopy | undefined> {
  const { asked, ...has } = copy;
  if (!asked) return copy;
  const listed = await expertsAlerts(copy);
  if (!listed.ok) throw new Untaken(listed.error);
  const one = listed.data.find(({ id, threshold }) => threshold === asked.level && !asked.others.includes(id));
  if (one) {
    keep(id, copy, after(has, { id: one.id, threshold: one.threshold, level: asked.level, kind: one.kind }));
  } else if (asked.byAi) forget(id);
  else keep(id, copy, has);
  return copies.get()[id];
}

/**
 * The copy that it has goes only once the new one is there: an expert that refuses that would keep none. It can't stay where
 * the new one must wait for the price.
 */
async function setCopy(id: string, copy: EaCopy, op: PriceAlert["op"], value: number): Promise<void> {
  // One look for all: on a slow line, a program that closes has no time for more.
  const listed = await expertsAlerts(copy);
  if (!listed.ok) throw new Untaken(listed.error);
  const kind = copyKind(op, value, taken(listed.info).bid);
  if (!kind) return clearCopy(id, copy);
  // Once the new one has the number of one that was lost, that can't be given up any more.
  if (copy.ea) await findCopy(copy, copy.ea, listed);
  taken(await place(id, copy, { kind, value }, { listed }));
}

/**
 * An expert may number its alerts anew: the number alone could be another alert's. One that has lost them gets them again
 * from the main process, and the copy is then known by its level.
 */
function copyAmong<One extends PlacedAlert>(all: readonly One[], { symbol, ea }: EaCopy): One | undefined {
  const alike = all.filter((one) => one.symbol === symbol && one.threshold === ea?.threshold);
  return alike.find(({ id }) => id === ea?.id) ?? (ea?.level === undefined ? undefined : alike[0]);
}

const isReached = ({ kind, threshold }: EaAlert, bid = Number.NaN) =>
  kind === "price_above" ? bid >= threshold : bid <= threshold;

/** The copy as the expert has it. One that it has lost is given up. */
async function findCopy(copy: EaCopy, ea: KeptCopy, listed?: Listed) {
  listed ??= await expertsAlerts(copy);
  if (!listed.ok) throw new Untaken(listed.error);
  // The one that has come in its place may wait at the same level.
  const all = listed.data.filter(({ id }) => ea === copy.ea || id !== copy.ea?.id);
  const one = copyAmong(all, { ...copy, symbol: listed.symbol, ea });
  // The main process would set one again that the expert has lost, or that was taken out while MT5 was on another account.
  if (!one && !listed.ids.includes(ea.id)) await callTool("delete_alert", { which: ea.id, account: copy.account });
  return one && { ...one, isReached: isReached(one, listed.info.ok ? listed.info.data.bid : undefined) };
}

/** Has the expert delete it. That of an alert which `hasFired` is left to ring at this very moment, but never later. */
async function dropCopy(copy: EaCopy, ea: KeptCopy, hasFired = false): Promise<void> {
  const one = await findCopy(copy, ea);
  if (one?.state !== "active" || (hasFired && one.isReached)) return;
  taken(await callTool("delete_alert", { which: one.id, account: copy.account }));
}

async function clearCopy(id: string, copy: EaCopy): Promise<void> {
  if (copy.ea) await dropCopy(copy, copy.ea);
  keep(id, copy, { older: copy.older });
}

async function dropOlder(id: string): Promise<void> {
  for (const ea of copies.get()[id]?.older ?? []) {
    const copy = copies.get()[id];
    await dropCopy(copy, ea);
    keep(id, copy, { ...copy, older: copy.older?.filter((one) => one.id !== ea.id) });
  }
}

const levelOf = (alert: PriceAlert | undefined): number | undefined =>
  alert?.state === "active" &&
  alert.trigger === "once" &&
  !alert.and?.length &&
  isPlainPriceAlert(alert) &&
  !isChannelOp(alert.op)
    ? alert.price
    : undefined;

/** What an expert's copy of it would ring for. */
function awaitedBy(alert: PriceAlert | undefined): string | undefined {
  const level = levelOf(alert);
  return alert && level !== undefined ? `${alert.op} ${level}` : undefined;
}

const alertOf = (id: string): PriceAlert | undefined => priceAlerts.get().find((one) => one.id === id);

/** Whether the expert has what the alert has become. */
function isCurrent({ ea }: EaCopy, alert: PriceAlert | undefined): boolean {
  const level = levelOf(alert);
  if (ea?.level !== level) return false;
  return !alert || level === undefined || SAYS[ea?.kind ?? ""]?.includes(alert.op) === true;
}

async function makeCurrent(id: string, copy: EaCopy): Promise<void> {
  const alert = alertOf(id);
  const level = levelOf(alert);
  if (isCurrent(copy, alert)) return;
  if (alert && level !== undefined) await setCopy(id, copy, alert.op, level);
  else if (alert?.state === "fired" && copy.ea) {
    await dropCopy(copy, copy.ea, true);
    keep(id, copy, { ...copy, ea: { ...copy.ea, level: undefined } });
  } else await clearCopy(id, copy);
}

/**
 * The program may have ended before the expert had heard of a change. Its copy couldn't ring for what the price has reached
 * since, so that is told now.
 */
async function takeMissed(id: string, copy: EaCopy): Promise<void> {
  const alert = alertOf(id);
  const { waits } = copy;
  if (!alert || !waits || waits.since >= performance.timeOrigin || isCurrent(copy, alert)) return;
  if (waits.for !== awaitedBy(alert)) return;
  const at = await firstReached(alert, copy, waits.since);
  const now = copies.get()[id];
  // Its user may have changed it meanwhile.
  if (now?.waits?.for !== waits.for) return;
  copies.set({ ...copies.get(), [id]: { ...now, waits: { ...waits, since: Date.now() } } });
  if (at !== undefined) fireLate(id, at);
}

/**
 * By the window itself, whoever has touched it last: an alert takes its copy along when an AI's change is put back. Each step
 * begins that anew, since one that asks the expert nothing ends without an answer that would carry the actor on.
 */
async function settle(id: string, noted: EaCopy): Promise<void> {
  const copy = await asActor(undefined, () => afterLostAnswer(id, noted));
  if (!copy) return;
  await asActor(undefined, () => takeMissed(id, copy));
  try {
    await asActor(undefined, () => makeCurrent(id, copy));
  } finally {
    // Also where the new one is refused: the expert may have too many.
    await asActor(undefined, () => dropOlder(id));
  }
}

/** What the expert has still to do for an alert, as its user is told. */
function refusalText({ ea, older }: EaCopy, alert: PriceAlert | undefined, error: string): string {
  const level = levelOf(alert);
  const left = ea?.level === level ? older?.[0] : ea;
  const digits = alert?.digits ?? decimalsOf(left?.threshold ?? 0);
  const price = left && formatNumber(left.threshold, digits);
  const isMissing = level !== undefined && ea?.level !== level;
  return joined(
    " ",
    isMissing && t("Belum terpasang di EA MetaTrader: saat ZUV ditutup, alert ini tidak berbunyi."),
    price && t("EA masih menyimpan alert di {price} dan bisa membunyikannya.", { price }),
    t("ZUV terus mencoba selama terbuka. Jawaban EA: {error}", { error }),
  );
}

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

/** The number of the expert's copy that rings for what the alert waits for. */
export function copyNumber({ id, price }: PriceAlert): number | undefined {
  const ea = copies.get()[id]?.ea;
  return ea?.level === price ? ea.id : undefined;
}

/** When the copy of an alert that fires now has rung for it; nothing where the expert keeps none. */
export function whenRung({ id, op, price }: PriceAlert): Promise<number | undefined> | undefined {
  const copy = copies.get()[id];
  if (copy?.ea?.level !== price) return undefined;
  const listed = asActor(undefined, () => datedOn(copy.account));
  return listed.then(
    (all) => {
      const rung = rungCopy(all, copy);
      return rung && SAYS[rung.kind]?.includes(op) ? rung.at : undefined;
    },
    () => undefined,
  );
}

/** The accounts whose experts were asked, since the window was opened, which copies had rung before. */
const heard = new Set<string | undefined>();

/** Whether its copy may have rung before the window was opened: until the expert has told, nobody knows how the alert ended. */
export function mayHaveRung(alert: PriceAlert): boolean {
  const copy = copies.get()[alert.id];
  return copy !== undefined && !heard.has(copy.account) && isCurrent(copy, alert);
}

/**
 * A copy that has rung while nobody watched the alert was its one firing: it is told here too, and the alert doesn't
 * wait for another. An order would come too late, so it puts no team to work.
 */
function takeRung(id: string, copy: EaCopy, all: Awaited<ReturnType<typeof datedOn>>): void {
  const rung = rungCopy(all, copy);
  if (!rung) return;
  const alert = alertOf(id);
  if (alert?.state !== "active" || levelOf(alert) !== copy.ea?.level || hasExpired(alert, rung.at)) return;
  keep(id, copy, { older: copy.older });
  if (SAYS[rung.kind]?.includes(alert.op)) fireLate(id, rung.at, rung.id);
}

function fireLate(id: string, lastFired: number, copy?: number): void {
  const list = priceAlerts.get();
  const alert = list.find((one) => one.id === id);
  if (alert?.state !== "active") return;
  const noTeam = opensTeamCase(alert) || undefined;
  const fired: PriceAlert = { ...alert, state: "fired", count: alert.count + 1, lastFired, noTeam };
  // As in the watcher: it has fired even if that can't be stored.
  priceAlerts.set(list.map((one) => (one === alert ? fired : one)));
  const { symbol, price, account, notify } = alert;
  const text = alertMessage(fired, price, lastFired);
  const told = { at: lastFired, ...withoutTeam({ notify, late: lateText(lastFired) }) };
  void fireAlert({ alert: id, name: noticeTitle(fired, text), symbol, text, price, account, copy, ...told });
}

let settled: Promise<unknown> = Promise.resolve();
let underWay = 0;

const copiesOn = (account: string | undefined) =>
  Object.entries(copies.get()).filter(([, copy]) => copy.account === account);

async function settleEach(found: ReturnType<typeof copiesOn>): Promise<void> {
  for (const [id, copy] of found) {
    try {
      await settle(id, copy);
      tellTaken(id);
    } catch (error) {
      if (!(error instanceof Untaken)) throw error;
      tellRefused(id, error.message);
    }
  }
}

const titleOf = (id: string, { symbol }: Place): string => {
  const alert = alertOf(id);
  return alert ? alertTitle(alert) : symbol;
};

function tellRefused(id: string, error: string): void {
  const copy = copies.get()[id];
  // While its terminal is away, the alert itself tells that.
  if (!copy || !isWatching(copy.account)) return;
  noteRefused(id, { title: titleOf(id, copy), account: copy.account, text: refusalText(copy, alertOf(id), error) });
}

function tellTaken(id: string): void {
  const copy = copies.get()[id];
  noteTaken(id, copy?.ea?.level === undefined ? undefined : { title: titleOf(id, copy), account: copy.account });
}

/** The bid by which an alert was last judged. */
type BidOf = (alert: PriceAlert) => number | undefined;

/**
 * Those for which the expert has something to do that it has refused, or not answered, and those that it could have now that
 * the price has come back.
 */
const copiesDue = (account: string | undefined, bidOf: BidOf) =>
  copiesOn(account).filter(([id, copy]) => {
    if (isResting(id)) return false;
    const alert = alertOf(id);
    if (copy.asked || copy.older) return true;
    if (isCurrent(copy, alert)) return false;
    const level = levelOf(alert);
    const bid = alert && bidOf(alert);
    if (copy.ea || !alert || level === undefined) return true;
    return bid !== undefined && copyKind(alert.op, level, bid) !== undefined;
  });

async function takeAllRung(account: string | undefined): Promise<void> {
  // One whose answer was lost may have rung as well.
  for (const [id, copy] of copiesOn(account)) {
    await asActor(undefined, () => afterLostAnswer(id, copy)).catch(unlessUntaken);
  }
  const kept = copiesOn(account).filter(([, { ea }]) => ea?.level !== undefined);
  if (!kept.length) return;
  const listed = await asActor(undefined, () => datedOn(account));
  for (const [id, copy] of kept) takeRung(id, copy, listed);
}

/** One piece of work after the other: each goes by what the one before has noted. */
function next<T>(work: () => Promise<T>): Promise<T> {
  underWay += 1;
  copiesOwed.set(true);
  const done = settled.then(work).finally(() => {
    underWay -= 1;
    copiesOwed.set(underWay > 0 || isTriedSoon());
  });
  settled = done.catch(() => {});
  return done;
}

/** Sets a new alert's copy, and answers what the expert said. What it refuses is tried again, unless an AI has asked for it. */
export function placeCopy(id: string, of: Place, level: Level): ReturnType<typeof place> {
  const actor = actorNow();
  return next(async () => {
    if (actor) return asActor(actor, () => place(id, of, level, { byAi: true }));
    keep(id, of);
    const set = await place(id, of, level);
    if (!set.ok) noteSaid(id);
    return set;
  });
}

/**
 * Makes the copies that a connected expert keeps what their alerts have become: one that is left behind rings at a level
 * that nobody waits for, and stays silent at the new one. What fails is tried again by `setDueCopies`.
 */
export function settleCopies(account: string | undefined): Promise<void> {
  const changed = copiesOn(account).filter(([id, { waits }]) => waits?.for !== awaitedBy(alertOf(id)));
  for (const [id, copy] of changed) keep(id, copy, copy);
  return next(() => settleEach(copiesOn(account))).catch(reportError);
}

/** For a program that closes as soon as the experts have taken, or refused, what they have yet to hear. */
export async function handOverCopies(): Promise<void> {
  const title = t("ZUV sedang ditutup");
  const text = t("Menunggu MT5 menerima perubahan alert.");
  showAlertToast({ id: "ea closing", title, account: undefined, text, sound: "", seconds: 0, stays: true });
  const accounts = new Set(Object.values(copies.get()).map(({ account }) => account));
  await Promise.all([...accounts].filter(isWatching).map(settleCopies));
}

/** The accounts whose due copies are being seen to. */
const looking = new Set<string | undefined>();

/** Sees to the copies that were refused, and sets those for which the price is back on the side from which their alerts wait. */
export async function setDueCopies(account: string | undefined, bidOf: BidOf): Promise<void> {
  if (looking.has(account) || copiesDue(account, bidOf).length === 0) return;
  looking.add(account);
  await next(() => settleEach(copiesDue(account, bidOf))).catch(reportError);
  looking.delete(account);
}

/** Notes that a new alert is to have a copy once the price has come back. */
export const awaitCopy = (id: string, of: Place): void => keep(id, of);

/** Which of an expert's alerts are copies, and of which alerts here. */
export const copiesAmong = (account: string | undefined, list: readonly PlacedAlert[]): { ea: number; app: string }[] =>
  copiesOn(account).flatMap(([app, copy]) => {
    const one = copy.ea?.level === undefined ? undefined : copyAmong(list, copy);
    return one ? { ea: one.id, app } : [];
  });

/** The copies that were deleted at their experts: that may be put back. */
const deletedCopies = new Map<string, EaCopy>();

/**
 * For those that somebody has deleted from the expert's own `list`: the alert of a copy goes on without. One that was still
 * to make way for another leaves that to come.
 */
export const forgetCopies = (
  account: string | undefined,
  deleted: readonly number[],
  list: readonly PlacedAlert[],
): Promise<void> =>
  next(async () => {
    for (const { ea, app } of copiesAmong(account, list)) {
      if (!deleted.includes(ea)) continue;
      const copy = copies.get()[app];
      if (!isCurrent(copy, alertOf(app))) {
        keep(app, copy, { ...copy, ea: undefined });
        continue;
      }
      deletedCopies.set(app, copy);
      forget(app);
    }
  });

/** For those that their user puts back after they were deleted: they go where their alerts have gone since. */
export async function takeBackCopies(account: string | undefined, returned: readonly PlacedAlert[]): Promise<void> {
  await next(async () => {
    for (const [id, copy] of deletedCopies) {
      const one = copy.account === account && !(id in copies.get()) && copyAmong(returned, copy);
      if (!one || !copy.ea) continue;
      keep(id, copy, { ea: { ...copy.ea, id: one.id } });
      deletedCopies.delete(id);
    }
  });
  await settleCopies(account);
}

/** For an expert that is back: first come the copies that have rung meanwhile. */
export async function takeUpCopies(account: string | undefined): Promise<void> {
  await next(() => takeAllRung(account)).catch(reportError);
  heard.add(account);
  await settleCopies(account);
}
