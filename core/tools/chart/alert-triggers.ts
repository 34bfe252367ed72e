import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { UiPermissionKind } from "../../../shared/settings.ts";
import { byAi } from "../../call/call.ts";
import { permit } from "../../call/may.ts";
import type { Runtime } from "../../runtime.ts";

/** An alert of the window that may still fire, and the drawings and scripts on which that hangs. */
export interface AlertTrigger {
  drawings: readonly number[];
  scripts: readonly number[];
  /** It opens a team case when it fires. */
  opensCase: boolean;
}

/** What an AI doesn't change by the way, as an alert hangs on it; nothing for the user. */
export async function alertTriggers(rt: Runtime, kind: "drawings" | "scripts"): Promise<ReadonlySet<number>> {
  return new Set(byAi() ? (await rt.hooks.alertTriggers()).flatMap((alert) => alert[kind]) : []);
}

/**
 * An alert that opens a team case acts in its user's name, so an AI that moves its line or rewrites its script would put
 * the team to work by itself.
 */
export async function requireNoTrigger(
  rt: Runtime,
  kind: "drawings" | "scripts",
  ids: readonly number[],
): Promise<void> {
  if (!byAi()) return;
  const ofCases = (await rt.hooks.alertTriggers()).flatMap((alert) => (alert.opensCase ? alert[kind] : []));
  const id = ids.find((id) => ofCases.includes(id));
  if (id !== undefined) permit({ do: "change what opens a case", kind, id }, rt.rules());
}

/**
 * What an AI needs to change these drawings. Those that AIs made are free, until the user locks one. Whoever moves or
 * deletes the line of an alert changes when it fires.
 */
export async function neededFor(
  rt: Runtime,
  drawings: readonly ChartDrawing[],
  moves: boolean,
): Promise<UiPermissionKind[]> {
  const isUsers = drawings.some(({ source, locked }) => source === "user" || locked);
  const watched = moves ? await alertTriggers(rt, "drawings") : new Set();
  const isWatched = drawings.some(({ id }) => watched.has(id));
  // Of several to ask about, the first is asked: that there is an alert says more.
  return [...(isWatched ? (["alert"] as const) : []), ...(isUsers ? (["drawing"] as const) : [])];
}
