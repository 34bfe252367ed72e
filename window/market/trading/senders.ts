import { t } from "../../../shared/i18n/t.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { listen } from "../../base/state/events.ts";
import { playAlertSound } from "../../sound/alert-sound.ts";
import { askAgain, quickMessage, sayBad, sayGood } from "../messages.ts";
import type { BeastJob, QuickClick } from "../quick-queue/job.ts";
import { BeastQueue } from "../quick-queue/queue.ts";
import { QuickOrders } from "./quick-orders.ts";
import { unsureOrders } from "./unsure-orders.ts";

// These outlive the screen: the answer to an order may come after the user has left, and is there when they are back.

export function playOrderSound(): void {
  const { execSound, alertVolume } = chartSettings.get();
  if (execSound) playAlertSound("ding", 0, alertVolume / 100);
}

const unsure = (click: QuickClick) => unsureOrders.update((before) => [...before, click]);

function jobDone(job: BeastJob): void {
  if (job.st === "sent") playOrderSound();
  if (job.st === "unknown") unsure(job);
}

const queues = new Map<string | undefined, BeastQueue>();

function queueOf(account: string | undefined): BeastQueue {
  const queue = queues.get(account) ?? new BeastQueue({ call: callTool, now: Date.now, onDone: jobDone });
  queues.set(account, queue);
  return queue;
}

// Clicks that wait would open again what is being closed.
listen("zuv:closing-all", (account) => queues.get(account)?.halt(t("TUTUP SEMUA ditekan")));

/** The active account's: what was sent on one account is never shown as another's. */
export const useBeastQueue = (): BeastQueue => queueOf(useAccountKey());

export const quickOrders = new QuickOrders({
  call: callTool,
  enqueue: (click) => queueOf(click.account).push(click),
  say: (text, bad, way) => (bad ? sayBad(text, way) : sayGood(text)),
  askAgain,
  hush: () => quickMessage.set(null),
  sent: playOrderSound,
  unsure,
});
