import { errorText } from "../shared/error-text.ts";
import { recordEquity } from "./accounts/recording.ts";
import type { TradingAccount } from "./accounts/trading-account.ts";
import { putWaitingAlertsBack } from "./automation/alerts-back.ts";
import { runAutomations } from "./automation/runner.ts";
import { asProgram, onAccount } from "./call/call.ts";
import { closeReached } from "./risk/bundles/reached-grids.ts";
import { setLateRules } from "./risk/cut-brackets.ts";
import { lookForDropped } from "./risk/dropped-orders.ts";
import { lookForMissing } from "./risk/missing-levels.ts";
import { lookForOwedStops } from "./risk/overdue-stops.ts";
import { lookForStuckStops } from "./risk/stuck-stops.ts";
import type { Runtime } from "./runtime.ts";
import { WATCH_CARDS_MS, WATCH_DESK_MS } from "./watch/desk.ts";

interface Repeated {
  name: string;
  everyMs(rt: Runtime): number;
  run(rt: Runtime): Promise<unknown>;
}

const onEach = (look: (rt: Runtime, account: TradingAccount) => Promise<unknown>) => (rt: Runtime) =>
  Promise.all(rt.online().map((account) => look(rt, account)));

/** What the core does again and again while it runs. */
const REPEATED: readonly Repeated[] = [
  {
    name: "equity",
    everyMs: () => 300_000,
    run: onEach((rt, { key }) => recordEquity(rt, key)),
  },
  {
    name: "automations",
    everyMs: (rt) => rt.hooks.automationMs ?? 1000,
    run: (rt) => runAutomations(rt, Date.now()),
  },
  {
    name: "waiting orders",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 2000,
    run: onEach(lookForDropped),
  },
  {
    name: "missing levels",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 2000,
    run: onEach((_, account) => onAccount(account, () => lookForMissing(account))),
  },
  {
    name: "grids at their target",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 1000,
    run: onEach((_, account) => onAccount(account, () => closeReached(account.guard))),
  },
  {
    name: "late break-even rules",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 2000,
    run: onEach(setLateRules),
  },
  {
    name: "owed stops",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 2000,
    run: onEach((_, account) => onAccount(account, () => lookForOwedStops(account))),
  },
  {
    name: "automatic stops",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 3000,
    run: onEach(lookForStuckStops),
  },
  {
    name: "alerts to be put back",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? 2000,
    run: (rt) => putWaitingAlertsBack(rt, Date.now()),
  },
  {
    name: "watch desk",
    everyMs: (rt) => rt.hooks.watchDeskMs ?? WATCH_DESK_MS,
    run: (rt) => rt.watchDesk.tick(),
  },
  {
    name: "watch cards",
    everyMs: (rt) => rt.hooks.waitingOrdersMs ?? WATCH_CARDS_MS,
    run: (rt) => rt.watchDesk.follow(),
  },
];

/** Starts every timer; answers what stops them. A round comes whether or not the last one has ended. */
export function startTimers(rt: Runtime): () => void {
  const timers = REPEATED.map(({ name, everyMs, run }) => {
    const round = () => asProgram(() => run(rt)).catch((error) => rt.log(`${name}: ${errorText(error)}`));
    return setInterval(round, everyMs(rt)).unref();
  });
  return () => {
    for (const timer of timers) clearInterval(timer);
  };
}
