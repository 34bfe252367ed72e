/*
 * Ties the watches to the rest of the program from two sides. watchHooks() answers the core's
 * watch events with pushes and notes; startWatches() builds the WatchRunner over the running
 * runtime, starts it once the program is up and stops it at the end. Both read the notification
 * setting at the moment of use, so a change counts without a restart.
 */
import type { RuntimeHooks } from "../../core/runtime.ts";
import { WATCH_DESK_MS } from "../../core/watch/desk.ts";
import { watchSource } from "../../core/watch/seat.ts";
import type { Program } from "../program.ts";
import { deskSessions } from "../seats/wiring.ts";
import { settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { pausedText } from "../team/wiring.ts";
import { watchHandOver } from "./hand-over.ts";
import { marketReads } from "./market-reads.ts";
import { quotaNote, stuckNote, watchNotes } from "./notes.ts";
import { WatchRunner } from "./runner.ts";

export function watchHooks(shell: Shell) {
  // The hooks are made before the runtime exists, so the account's name is looked up only when it
  // is asked for.
  const watchNote = watchNotes(shell.showNote, Date.now, (account) => shell.services.runtime?.book.noteName(account));
  return {
    onWatchesChanged() {
      shell.awake.sync();
      shell.watchPush();
    },
    onWatchEvent(event) {
      if (settingsOf(shell).notifications) watchNote(event);
    },
    watchHandOver: watchHandOver(() => shell.services.tools),
    watchDeskMs: Number(shell.switches.taskMs) || WATCH_DESK_MS,
  } satisfies Partial<RuntimeHooks>;
}

export function startWatches(shell: Program): WatchRunner {
  const { services, switches, ai, quit } = shell;
  const log = (...words: unknown[]) => shell.log("watch runner:", ...words);
  const rt = services.runtime!;
  // The tickMs below is NaN when taskMs is no number, and the runner then ticks every 5000 ms;
  // 2000 is taken as it is, 8000 is cut to 5000.
  const runner = new WatchRunner({
    watches: rt.watches,
    context: rt.context,
    accounts: rt.book,
    sessions: deskSessions(shell, "watch"),
    market: marketReads(rt),
    language: () => shell.language,
    reaches: (account) => account !== null && rt.bridge.isConnected(account),
    held: () => pausedText(shell),
    parallel: () => settingsOf(shell).watchParallel,
    onChanged: shell.watchPush,
    onEvent({ kind, watchId }) {
      // Told before the runner opens another round: after a "changed" event it may call runNow()
      // for the same watch, and so for the same source.
      ai.ended(watchSource(watchId));
      if (kind === "quota" && settingsOf(shell).notifications) shell.showNote(quotaNote());
    },
    onStuck(watchId, why) {
      const watch = rt.watches.get(watchId);
      if (watch && settingsOf(shell).notifications)
        shell.showNote(stuckNote(watch, why, rt.book.noteName(watch.account)));
    },
    tickMs: Number(switches.taskMs),
    now: Date.now,
    log,
  });
  // Until all services have started, a session would find no door.
  shell.started.then(() => shell.startupError === undefined && !quit.begun && runner.start()).catch(log);
  // The board tells the mode and what a new watch starts with.
  shell.on("settings", shell.watchPush);
  quit.atEnd("watches", () => runner.stop());
  // Handed out before it runs: until start(), runNow() only answers that it isn't ready.
  return runner;
}
