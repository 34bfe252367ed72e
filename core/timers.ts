import { errorText } from "../shared/error-text.ts";
import { recordEquity } from "./accounts/recording.ts";
import type { TradingAccount } from "./accounts/trading-account.ts";
import { putWaitingAlertsBack } from "./automation/alerts-back.ts";
import { runAutomations } from "./automation/runner.ts";
import { asProgram, onAccount } from "./call/call.ts";
import { followClock } from "./clock-set.ts";
import { lookForBlockedTrading } from "./risk/blocked-trading.ts";
import { closeReached } from "./risk/bundles/reached-grids.ts";
import { setLateRules } from "./risk/cut-brackets.ts";
import { tellUnsure } from "./risk/cut-unsure.ts";
import { lookForDropped } from "./risk/dropped-orders.ts";
import { lookForLate } from "./risk/filled.ts";
import { lookForRenumbered, noteIdleRules, setOwedTargets, setRefusedBack } from "./risk/lost-rules.ts";
import { lookForMissing } from "./risk/missing-levels.ts";
import { lookForOthers } from "./risk/others-entries.ts";
import { lookForOwedStops } from "./risk/overdue-stops.ts";
import { lookForStuckStops } from "./risk/stuck-stops.ts";
import type { Runtime } from "./runtime.ts";
import { syncWrites } from "./store/db.ts";
import { WATCH_CARDS_MS, WATCH_DESK_MS } from "./watch/desk.ts";

interface Repeated {
  name: string;
  everyMs(rt: Runtime): number;
  run(rt: Runtime): Promise<unknown>;
}

type Look = (rt: Runtime, account: TradingAccount) => Promise<unknown>;

const onEach = (look: Look) => (rt: Runtime) =>
  Promise.all(rt.online().map((account) => onAccount(account, () => look(rt, account))));

/** What the program owes to the orders and positions of each account. No look waits for another. */
const owed = (name: string, ms: number, look: Look): Repeated => ({
  name,
  everyMs: (rt) => rt.hooks.waitingOrdersMs ?? ms,
  run: onEach(look),
});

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
  { name: "writes that aren't on the disk yet", everyMs: () => 1000, run: syncWrites },
  {
    name: "cut orders whose terminal is away",
    // One that is open comes back sooner after the program's start.
    everyMs: () => 10_000,
    run: tellUnsure,
  },
  owed("waiting orders", 2000, lookForDropped),
  owed("positions with another ticket", 1000, lookForRenumbered),
  owed("missing levels", 2000, (_, account) => lookForMissing(account)),
  owed("positions that were listed late", 2000, (_, account) => lookForLate(account)),
  owed("grids at their target", 1000, (_, { guard }) => closeReached(guard)),
  owed("what others open", 1000, (_, { guard }) => lookForOthers(guard)),
  owed("late break-even rules", 2000, setLateRules),
  owed("targets of grids", 2000, setOwedTargets),
  owed("refused stops and alerts", 2000, setRefusedBack),
  owed("rules that are over", 3000, noteIdleRules),
  owed("owed stops", 2000, (_, account) => lookForOwedStops(account)),
  owed("automatic stops", 3000, lookForStuckStops),
  {
    name: "blocked trading",
    // Not sooner where a test has the others in haste: what an expert refuses at first is told by whoever has asked for it.
    everyMs: () => 3000,
    run: onEach(lookForBlockedTrading),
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
    const look = async () => {
      followClock(rt);
      await run(rt);
    };
    const round = () => asProgram(look).catch((error) => rt.log(`${name}: ${errorText(error)}`));
    return setInterval(round, everyMs(rt)).unref();
  });
  return () => {
    for (const timer of timers) clearInterval(timer);
  };
}
