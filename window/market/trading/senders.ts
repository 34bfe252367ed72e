import { t } from "../../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../../shared/orders.ts";
import { because, isFor } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { IpcResult } from "../../../shared/result.ts";
import type { AiActor } from "../../../shared/ui-control.ts";
import { windowApi } from "../../base/api.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { type Actor, actorNow, aiOf } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { routeFromHash } from "../../base/routes.ts";
import { currentAccountKey, useAccountKey } from "../../base/state/account-key.ts";
import { listen } from "../../base/state/events.ts";
import { pushCloseReceipt } from "../../closing/receipts.ts";
import type { WayOn } from "../../slip/ways-on.ts";
import { playAlertSound } from "../../sound/alert-sound.ts";
import { askAgain, quickMessage, sayUntaken } from "../messages.ts";
import { type BeastJob, isLive, isUnsent, orderName, type QuickClick, unexpectedText } from "../quick-queue/job.ts";
import { ASKS_FIRST, BeastQueue } from "../quick-queue/queue.ts";
import { QuickOrders } from "./quick-orders.ts";
import { toldUnsure, type UnsureOrder, unsureOrders } from "./unsure-orders.ts";

const TELL_MS = 100;
/** By then the user has read that a click was not sent, or what else went wrong with it. */
const READ_MS = 5000;

// These outlive the screen: the answer to an order may come after the user has left, and is there when they are back.

export function playOrderSound(): void {
  const { execSound, alertVolume } = chartSettings.get();
  if (execSound) playAlertSound("ding", 0, alertVolume / 100);
}

const unsure = (order: UnsureOrder) => unsureOrders.update((before) => [...before, order]);

function learn(token: string, answer: IpcResult<ConfirmResult>): void {
  const order = unsureOrders.get().find((one) => one.token === token && !one.answer);
  if (!order) return;
  queues.get(order.account)?.answered(token, answer);
  unsureOrders.update((orders) => orders.map((one) => (one === order ? { ...one, answer } : one)));
}

/** The program goes on looking for such orders, and tells what became of them, perhaps while the page was loaded anew. */
export function followUnsure(): () => void {
  for (const { token, answer } of unsureOrders.get()) {
    if (token && !answer) void windowApi.unsureKnown(token).then((known) => known && learn(token, known));
  }
  return windowApi.onSlipAnswered(learn);
}

const isShown = (account: string) => routeFromHash() === "pasar" && account === currentAccountKey();

/** What went wrong is told on every screen, as it is of a close. */
const tellAway = (account: string, text: string) =>
  pushCloseReceipt({ kind: "ORDER", account, begun: Date.now(), asked: 1, rows: [], validated: 0, notes: [text] });

interface Trouble {
  account: string;
  text: string;
  /** The screen still tells it. */
  stands(): boolean;
  /** Whether what comes of that click tells it anew, or settles it. */
  isTakenUp?(by: QuickClick): boolean;
}

/** What the account's own screen has just told: whoever leaves it at once may not have read that. */
const unread = new Set<Trouble>();

function toldHere(trouble: Trouble): void {
  unread.add(trouble);
  setTimeout(() => unread.delete(trouble), READ_MS);
}

/** What the message above the chart has told last. */
let latest: Trouble | undefined;

/** `text`: what the message above the chart says, in words for another place. */
function toldByMessage(account: string, text: string, isTakenUp?: Trouble["isTakenUp"]): void {
  const said = quickMessage.get()?.text ?? text;
  if (latest) unread.delete(latest);
  // Clicks that were not taken since are told behind it.
  latest = { account, text, isTakenUp, stands: () => quickMessage.get()?.text.startsWith(said) === true };
  toldHere(latest);
}

// The next click of a fast hand, or another chart, may end the message before anybody has read it: it stays on a card.
quickMessage.subscribe(() => {
  if (!latest || latest.stands() || !unread.delete(latest)) return;
  tellAway(latest.account, t("Sebelumnya: {text}", { text: latest.text }));
});

/** Its user has read it. */
export function putMessageAway(): void {
  if (latest) unread.delete(latest);
  quickMessage.set(null);
}

function hush(click: QuickClick): void {
  if (latest?.isTakenUp?.(click)) putMessageAway();
  else quickMessage.set(null);
}

/** Nothing tells of the click again, unless an order is still out: what becomes of that will. */
function untaken(text: string): void {
  sayUntaken(text);
  const said = quickMessage.get();
  if (said?.account) toldByMessage(said.account, said.text);
}

function say(
  account: string,
  text: string,
  bad: boolean,
  action?: WayOn,
  isTakenUp?: Trouble["isTakenUp"],
  tellsDropped = false,
): void {
  const mustBeRead = bad || tellsDropped;
  if (mustBeRead && !isShown(account)) return void tellAway(account, text);
  quickMessage.set({ account, text, bad, action });
  if (mustBeRead) toldByMessage(account, text, isTakenUp);
}

/** It asks for another click, which the next screen must not. */
function held(click: QuickClick): void {
  const text = t("Klik {name} ini tidak mengirim apa pun.", { name: `${orderName(click)} ${click.symbol}` });
  const isAsked = ({ symbol, side }: QuickClick) => symbol === click.symbol && side === click.side;
  toldByMessage(click.account, text, isAsked);
}

function keepRefusal(
  ai: Actor,
  { account, symbol, side, lot: volume }: QuickClick,
  words: string,
  why: readonly Reason[] = [because("as_it_came", { words })],
): void {
  windowApi.orderRefused(account, symbol, [because("quick_order_refused", { side, volume, why })], ai);
}

function jobDone(job: BeastJob): void {
  if (job.st === "sent") playOrderSound();
  if (job.st === "unknown") unsure(job);
  if (job.st === "fail") keepRefusal(job.actor, job, job.why ?? "", job.reasons);
  const asks = isFor(job.reasons, ...ASKS_FIRST);
  if (asks && isShown(job.account)) job.ask?.();
  const trouble = job.st === "fail" || asks ? t("Gagal: {why}", { why: job.why ?? "" }) : unexpectedText(job);
  if (!trouble) return;
  const { account, id } = job;
  const text = `${orderName(job)} ${job.symbol}. ${trouble}`;
  // The strip below the chart tells it where its user is still there.
  const stands = () =>
    queueOf(account)
      .state.get()
      .jobs.some((one) => one.id === id);
  if (isShown(account)) toldHere({ account, text, stands });
  else tellAway(account, text);
}

const queues = new Map<string | undefined, BeastQueue>();

function queueOf(account: string | undefined): BeastQueue {
  const known = queues.get(account);
  if (known) return known;
  const queue = new BeastQueue({
    call: callTool,
    now: Date.now,
    onDone: jobDone,
    declined: ({ symbol }, ai) => windowApi.declinedToAi(ai, [symbol]),
  });
  queues.set(account, queue);
  if (account) tellWaiting(account, queue);
  return queue;
}

/**
 * The main process asks before it quits while clicks wait, and its next start tells which were never sent. So does the next
 * page, also of those that this one may not have told long enough.
 */
function tellWaiting(account: string, queue: BeastQueue): void {
  let isDue = false;
  const told = { beast: 0, unsent: 0 };
  const note = (kind: keyof typeof told, jobs: readonly BeastJob[], since?: number) => {
    if (jobs.length + told[kind] === 0) return;
    told[kind] = jobs.length;
    const clicks = jobs.map(({ symbol, side, lot }) => ({ symbol, side, lot }));
    windowApi.clicksWait(account, kind, clicks, since);
  };
  /** When each was first seen as not sent. */
  let seen = new Map<number, number>();
  const tell = () => {
    isDue = false;
    const { jobs } = queue.state.get();
    const live = jobs.filter(isLive);
    note("beast", live, live[0]?.begun ?? Date.now());
    const now = Date.now();
    const unsent = jobs.filter(isUnsent);
    seen = new Map(unsent.map(({ id }) => [id, seen.get(id) ?? now]));
    const unread = unsent.filter(({ id }) => now - seen.get(id)! < READ_MS);
    note("unsent", unread);
    if (unread.length > 0) setTimeout(tell, READ_MS);
  };
  queue.state.subscribe(() => {
    if (isDue) return;
    isDue = true;
    // Not at once: it must stand in no order's way.
    setTimeout(tell, TELL_MS);
  });
}

const withdraw = (isTheirs: (actor: AiActor) => boolean) => {
  for (const queue of queues.values()) queue.withdraw(isTheirs);
};
listen("zuv:ai-stopped", (ai) => withdraw((actor) => aiOf(actor) === ai));
listen("zuv:chat-stopped", () => withdraw(({ source }) => source === "chat"));

/**
 * The user has looked what became of the orders without an answer, and puts their note away. That settles only what the
 * program knows as well: any other may not have stood in MT5's lists yet, so it is still told, and the next like it asks first.
 */
export function checkedUnsure(): void {
  const told = toldUnsure(unsureOrders.get());
  for (const account of new Set(told.map((order) => order.account))) queues.get(account)?.checked();
  for (const { token, answer } of told) if (token && answer) windowApi.slipRead(token);
  unsureOrders.update((orders) =>
    orders.flatMap((order) => (order.answer || !order.token ? [] : { ...order, isPutAway: true })),
  );
}

/**
 * Called when the screen that shows the account's clicks has gone: the next one tells what has just gone wrong with them, and
 * which won't be sent.
 */
export function leaveClicks(account: string | undefined): void {
  const n = queueOf(account).halt(t("akun atau layar berganti"));
  if (!account || isShown(account)) return;
  for (const trouble of unread) {
    if (trouble.account !== account) continue;
    unread.delete(trouble);
    if (trouble.stands()) tellAway(account, trouble.text);
  }
  if (n > 0) tellAway(account, t("{n} klik Beast yang antre dibatalkan: akun atau layar berganti.", { n }));
}

/** The active account's: what was sent on one account is never shown as another's. */
export const useBeastQueue = (): BeastQueue => queueOf(useAccountKey());

export const quickOrders = new QuickOrders({
  call: callTool,
  enqueue: (click, ask) => queueOf(click.account).push(click, ask),
  missed: (click, why) => queueOf(click.account).miss(click, why),
  underWay: ({ account, symbol, side, lot }, isUnderWay) =>
    windowApi.clicksWait(account, "one", isUnderWay ? [{ symbol, side, lot }] : [], Date.now()),
  say,
  untaken,
  refused: (...told) => keepRefusal(actorNow(), ...told),
  askAgain,
  held,
  hush,
  sent: playOrderSound,
  unsure,
});

// Clicks that wait would open again what is being closed.
listen("zuv:closing-all", (account) => {
  queues.get(account)?.halt(t("TUTUP SEMUA ditekan"));
  quickOrders.halt(account, t("TUTUP SEMUA ditekan"));
});

/** The same where an AI, a schedule or somebody in MT5 closes them, or only some that the clicks have opened. */
export const followClosing = (): (() => void) =>
  windowApi.onEnding((account, tickets) => {
    queues.get(account)?.closed(tickets);
    if (!tickets) quickOrders.halt(account, t("Semua posisi ditutup sementara itu"));
  });

listen("zuv:limits-saved", () => {
  for (const queue of queues.values()) queue.forgetLimits();
});
