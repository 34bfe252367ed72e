/*
 * Serves the watch panel: its board, ratings, lessons, briefs and runs. Input from the window is
 * parsed leniently, so a malformed field falls back to a neutral value. Handlers that alter
 * something go through change, which pushes the new state to the window after the work.
 */
import { z } from "zod";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { standingLines } from "../seats/standing.ts";
import { settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { watchBoard } from "../watch/board.ts";
import { briefFor } from "../watch/brief.ts";
import { onScreen, watchLearn, watchRate } from "../watch/teaching.ts";
import { attempt, type Ipc } from "./ipc.ts";

/**
 * Caught per field: { note: 5, rule: "x" } loses its note but keeps the rule.
 */
const text = z.string().optional().catch(undefined);
/**
 * An unknown verdict such as "great" becomes null, the same as no rating.
 */
const rating = z.enum(["good", "bad"]).nullable().catch(null);
const words = z.object({ note: text, rule: text }).catch({});
/**
 * An item that isn't text becomes "", so ["a", 3] gives ["a", ""] and the other items keep their
 * positions.
 */
const lessons = z
  .object({
    corrections: z.array(z.string().catch("")).optional().catch(undefined),
    tell_results: z.boolean().optional().catch(undefined),
  })
  .catch({});

export function registerWatchIpc(ipc: Ipc, shell: Shell): void {
  const { services } = shell;
  // Looked up at each call, since the service may not be there yet when the handlers are
  // registered.
  function runtime() {
    if (!services.runtime) throw new Error(t("Pantauan ini sudah tidak ada."));
    return services.runtime;
  }
  const change = (work: () => void) =>
    attempt(() => {
      // If this throws, the push is skipped and the window gets the error.
      work();
      shell.watchPush();
      return true as const;
    });

  // Takes services.runtime as it is, without the check in runtime(), so a missing one doesn't
  // throw here.
  ipc.handle(CH.watchBoard, () =>
    attempt(() => watchBoard(services.runtime, settingsOf(shell), services.watches?.quotaHold ?? null)),
  );
  ipc.handle(CH.watchRate, (id, verdict, options) =>
    change(() => watchRate(runtime(), Number(id), rating.parse(verdict), words.parse(options))),
  );
  ipc.handle(CH.watchLearn, (id, options) => change(() => watchLearn(runtime(), Number(id), lessons.parse(options))));
  ipc.handle(CH.watchBrief, (id) =>
    attempt(() => {
      const { watches, context, book } = runtime();
      const watch = onScreen(runtime(), Number(id));
      const standing = standingLines(context, book, watch.account);
      return briefFor(watches, watch, { now: Date.now(), language: shell.language, standing });
    }),
  );
  ipc.handle(CH.watchRunNow, (id) =>
    change(() => {
      // runNow gives a reason when it refuses; an empty answer means that it went through.
      const why = services.watches ? services.watches.runNow(Number(id)) : t("Pantau belum siap.");
      if (why) throw new Error(why);
    }),
  );
  ipc.handle(CH.watchLiftQuota, () => change(() => services.watches?.liftQuotaHold()));
}
