/*
 * Sets up a running core, a simulated terminal and a watch desk that share one store of watches,
 * and returns them with helpers. A test saves a watch with `watch`, then feeds it reports through
 * `found` or `acted`, which act under the watch's own caller name. What the desk announces gathers
 * in `events`, and `opens` counts the opening trades that the terminal received.
 */
import { onTestFinished } from "vitest";
import { accountKey } from "../core/accounts/key.ts";
import { begin, callerNamed } from "../core/call/call.ts";
import { WatchDesk, type WatchDeskOptions } from "../core/watch/desk.ts";
import type { WatchEvent } from "../core/watch/job.ts";
import type { Finding, TicketAction, Watch, WatchConfig } from "../shared/watch.ts";
import type { TerminalOptions } from "../sim/terminal/terminal.ts";
import { type CoreOptions, startCore } from "./core-runtime.ts";
import { isOpening } from "./team-plan.ts";
import { GOLD_BUY, goldWatch } from "./watch-plan.ts";
import "./owners-call.ts";

/** The core in LIVE, a terminal with gold held at 2000, and a desk whose clock and ticks are the test's; the broker's isn't `wrong`. */
export async function watchCore(
  { handOver, ...options }: CoreOptions & Pick<WatchDeskOptions, "handOver"> = {},
  terminalOptions: Partial<TerminalOptions> = {},
) {
  // A billion milliseconds is over eleven days, so the core's own desk doesn't tick during a test;
  // a test's own hooks can override it.
  const core = await startCore({ ...options, hooks: { watchDeskMs: 1e9, ...options.hooks } });
  onTestFinished(() => core.stop());
  const { watches, accounts } = core.rt;
  // `ahead` moves terminal and desk together, `wrong` the desk alone: with 60,000 and 5,000 the
  // terminal is 60 s ahead and the desk 65 s.
  const clock = { ahead: 0, wrong: 0, now: () => right() + clock.wrong };
  const right = () => Date.now() + clock.ahead;
  const terminal = await core.terminal({ reconnectEvery: 20, clock: right, ...terminalOptions });
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.setCalendar([]);
  const key = accountKey(terminal.options.login, terminal.options.server);
  const events: WatchEvent[] = [];
  const onEvent = (event: WatchEvent) => events.push(event);
  // A further desk works on the same watches and adds to the same `events`, which lets a test go
  // on with a second one.
  const newDesk = () => new WatchDesk({ watches, accounts, handOver, onEvent, now: clock.now, lostMs: 80, log() {} });
  const desk = newDesk();

  /** Stores a round's report; nothing has acted on it yet. */
  function reported({ id }: Watch, findings: Partial<Finding>[], actions: TicketAction[] = []) {
    const report = { summary: "Rising.", findings: findings.map((more) => ({ ...GOLD_BUY, ...more })), actions };
    return watches.report(watches.rounds.begin(id, clock.now())!.id, report, clock.now());
  }

  // `terminal` is now the connected one and replaces the function of that name from `core`.
  return {
    ...core,
    ...{ terminal, key, clock, watches, desk, newDesk, events, reported },
    kinds: () => events.map(({ kind }) => kind),
    watch: (config: Partial<WatchConfig> = {}, name = "Gold") =>
      watches.save(key, name, goldWatch(config), "user", { enabled: true, now: clock.now() }),
    /** The findings as the desk leaves them. */
    async found(watch: Watch, ...findings: Partial<Finding>[]) {
      const report = reported(watch, findings);
      await begin(callerNamed(`watch:${watch.id}`), () => desk.onReport(report));
      // Read again from the store, as the report still holds the findings from before the desk
      // acted.
      return report.findings.map(({ id }) => watches.findings.get(id)!);
    },
    async acted(watch: Watch, action: TicketAction) {
      await begin(callerNamed(`watch:${watch.id}`), () => desk.onReport(reported(watch, [], [action])));
      return watches.actions.of(watch.id, 1)[0];
    },
    callAs: (source: string, tool: string, args: Record<string, unknown>) =>
      begin(callerNamed(source), () => core.call(tool, args)),
    /** Real new orders that reached the expert. */
    opens: () => terminal.commands("trade").filter(({ params }) => isOpening(params)).length,
  };
}
