import { t } from "../../../shared/i18n/t.ts";
import { because, isFor } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { AiActor } from "../../../shared/ui-control.ts";
import { windowApi } from "../../base/api.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { routeFromHash } from "../../base/routes.ts";
import { currentAccountKey, useAccountKey } from "../../base/state/account-key.ts";
import { listen } from "../../base/state/events.ts";
import { pushCloseReceipt } from "../../closing/receipts.ts";
import type { WayOn } from "../../slip/ways-on.ts";
import { playAlertSound } from "../../sound/alert-sound.ts";
import { askAgain, quickMessage, sayUntaken } from "../messages.ts";
import { type BeastJob, isLive, orderName, partText, type QuickClick } from "../quick-queue/job.ts";
import { ASKS_FIRST, BeastQueue } from "../quick-queue/queue.ts";
import { QuickOrders } from "./quick-orders.ts";
import { type UnsureOrder, unsureOrders } from "./unsure-orders.ts";

const TELL_MS = 100;

// These outlive the screen: the answer to an order may come after the user has left, and is there when they are back.

export function playOrderSound(): void {
  const { execSound, alertVolume } = chartSettings.get();
  if (execSound) playAlertSound("ding", 0, alertVolume / 100);
}

/** The program goes on looking for the order, and tells what became of it. */
function unsure(order: UnsureOrder): void {
  unsureOrders.update((before) => [...before, order]);
  const stop = windowApi.onSlipAnswered((token, answer) => {
    if (token !== order.token) return;
    stop();
    queues.get(order.account)?.answered(token, answer);
    unsureOrders.update((orders) => orders.map((one) => (one === order ? { ...one, answer } : one)));
  });
}

const isShown = (account: string) => routeFromHash() === "pasar" && account === currentAccountKey();

/** What went wrong is told on every screen, as it is of a close. */
const tellAway = (account: string, text: string) =>
  pushCloseReceipt({ kind: "ORDER", account, begun: Date.now(), asked: 1, rows: [], validated: 0, notes: [text] });

function say(account: string, text: string, bad: boolean, action?: WayOn): void {
  if (isShown(account) || !bad) quickMessage.set({ account, text, bad, action });
  else tellAway(account, text);
}

function keepRefusal(
  { account, symbol, side, lot: volume }: QuickClick,
  words: string,
  why: readonly Reason[] = [because("as_it_came", { words })],
): void {
  windowApi.orderRefused(account, symbol, [because("quick_order_refused", { side, volume, why })]);
}

function jobDone(job: BeastJob): void {
  if (job.st === "sent") playOrderSound();
  if (job.st === "unknown") unsure(job);
  if (job.st === "fail") keepRefusal(job, job.why ?? "", job.reasons);
  const asks = isFor(job.reasons, ...ASKS_FIRST);
  if (asks && isShown(job.account)) job.ask?.();
  // The strip below the chart tells it where its user is still there.
  const trouble = job.st === "fail" || asks ? t("Gagal: {why}", { why: job.why ?? "" }) : partText(job);
  if (trouble && !isShown(job.account)) tellAway(job.account, `${orderName(job)} ${job.symbol}. ${trouble}`);
}

const queues = new Map<string | undefined, BeastQueue>();

function queueOf(account: string | undefined): BeastQueue {
  const known = queues.get(account);
  if (known) return known;
  const queue = new BeastQueue({ call: callTool, now: Date.now, onDone: jobDone });
  queues.set(account, queue);
  if (account) tellWaiting(account, queue);
  return queue;
}

/** The main process asks before it quits while clicks wait, and its next start tells which were never sent. */
function tellWaiting(account: string, queue: BeastQueue): void {
  let isDue = false;
  let told = 0;
  const tell = () => {
    isDue = false;
    const live = queue.state.get().jobs.filter(isLive);
    if (live.length + told === 0) return;
    told = live.length;
    const clicks = live.map(({ symbol, side, lot }) => ({ symbol, side, lot }));
    windowApi.clicksWait(account, live[0]?.begun ?? 0, clicks);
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
listen("zuv:ai-stopped", (ai) => withdraw(({ source, session }) => (session ?? source) === ai));
listen("zuv:chat-stopped", () => withdraw(({ source }) => source === "chat"));

/** The user has looked what became of the orders without an answer: nothing asks about them any more. */
export function checkedUnsure(): void {
  const accounts = [...new Set(unsureOrders.get().map(({ account }) => account))];
  void windowApi.unsureChecked(accounts);
  for (const account of accounts) queues.get(account)?.checked();
  unsureOrders.set([]);
}

/** Called when the screen that shows the account's clicks has gone: the next one tells which won't be sent. */
export function leaveBeastQueue(account: string | undefined): void {
  const n = queueOf(account).halt(t("akun atau layar berganti"));
  const text = t("{n} klik Beast yang antre dibatalkan: akun atau layar berganti.", { n });
  if (n > 0 && account && !isShown(account)) tellAway(account, text);
}

/** The active account's: what was sent on one account is never shown as another's. */
export const useBeastQueue = (): BeastQueue => queueOf(useAccountKey());

export const quickOrders = new QuickOrders({
  call: callTool,
  enqueue: (click, ask) => queueOf(click.account).push(click, ask),
  underWay: ({ account, symbol, side, lot }, isUnderWay) =>
    windowApi.clicksWait(account, Date.now(), isUnderWay ? [{ symbol, side, lot }] : []),
  say,
  untaken: sayUntaken,
  refused: keepRefusal,
  askAgain,
  hush: () => quickMessage.set(null),
  sent: playOrderSound,
  unsure,
});

// Clicks that wait would open again what is being closed.
listen("zuv:closing-all", (account) => {
  queues.get(account)?.halt(t("TUTUP SEMUA ditekan"));
  quickOrders.halt(account);
});

listen("zuv:limits-saved", () => {
  for (const queue of queues.values()) queue.forgetLimits();
});
