import { byAi } from "../../call/call.ts";
import { permit } from "../../call/may.ts";
import type { Runtime } from "../../runtime.ts";

/** An alert that opens a team case when it fires, and the drawings and scripts on which its firing hangs. */
export interface TeamAlert {
  drawings: readonly number[];
  scripts: readonly number[];
}

/**
 * Such an alert acts in its user's name, so an AI that moves its line or rewrites its script would put the team to work by
 * itself. Answers what the present caller has to leave as it is; nothing for the user.
 */
export async function caseTriggers(rt: Runtime, kind: "drawings" | "scripts"): Promise<ReadonlySet<number>> {
  return new Set(byAi() ? (await rt.hooks.teamAlerts()).flatMap((alert) => alert[kind]) : []);
}

export async function requireNoTrigger(
  rt: Runtime,
  kind: "drawings" | "scripts",
  ids: readonly number[],
): Promise<void> {
  const kept = await caseTriggers(rt, kind);
  const id = ids.find((id) => kept.has(id));
  if (id !== undefined) permit({ do: "change what opens a case", kind, id }, rt.rules());
}
