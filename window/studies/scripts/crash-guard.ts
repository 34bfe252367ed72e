import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { listOf } from "../../base/state/schemas.ts";
import { stored } from "../../base/state/stored.ts";
import type { ScriptRunResult } from "./protocol.ts";
import type { ChartScript } from "./script-study.ts";

/*
 * A script's thread shares the page's process, and one that asks for too much memory ends both. The page comes back by
 * itself; were the script then run again, it would never stay. So every run is noted while it lasts, and what a new
 * page finds noted is not run until it has been saved anew.
 */

/** The browser gives a thread that was told to end two more seconds. */
const LINGER_MS = 3000;

const noted = stored("zuv.scripts.running", listOf(z.string()), [], { session: true });
const suspects = noted.get();

export const versionOf = ({ id, updated_at }: ChartScript) => `${id} ${updated_at}`;

// If the page is left in good order, the scripts that ran in it are not to blame.
globalThis.window?.addEventListener("pagehide", () => noted.set(suspects));

/** For runs that begin by themselves: refuses a script that was running when the page ended. */
export async function unlessItCrashed(
  script: ChartScript,
  run: () => Promise<ScriptRunResult>,
): Promise<ScriptRunResult> {
  const version = versionOf(script);
  if (suspects.includes(version)) {
    const error = t(
      "Jendela sempat macet saat script ini berjalan, mungkin karena memorinya habis. Simpan ulang script untuk menjalankannya lagi.",
    );
    return { ok: false, error };
  }
  noted.update((versions) => [...versions, version]);
  const result = await run();
  const ended = () => noted.update((versions) => versions.filter((_, i) => i !== versions.indexOf(version)));
  if (result.ok) ended();
  else setTimeout(ended, LINGER_MS);
  return result;
}
