import { ALERT_ANSWERS } from "../../../shared/app-alerts.ts";
import { type ChartDrawing, type DrawingPoint, isUsersOwn } from "../../../shared/drawings.ts";
import { errorText } from "../../../shared/error-text.ts";
import { type AlertLevel, movedAlong } from "../../../shared/moved-along.ts";
import type { UiPermissionKind } from "../../../shared/settings.ts";
import { plainName } from "../../broker/symbol-names.ts";
import { author, byAi, theCall } from "../../call/call.ts";
import { permit } from "../../call/may.ts";
import type { Runtime } from "../../runtime.ts";
import { askWindow } from "../alerts.ts";

/** An alert of the window that may still fire, and the drawings and scripts on which that hangs. */
export interface AlertTrigger {
  drawings: readonly number[];
  scripts: readonly number[];
  /** It opens a team case when it fires. */
  opensCase: boolean;
  /** Where it waits for the price, if that is a price of its own. */
  level?: AlertLevel & { id: string; account?: string; symbol: string; digits: number };
}

/** The drawings or scripts on which an alert hangs. */
export async function watchedByAlerts(rt: Runtime, kind: "drawings" | "scripts"): Promise<ReadonlySet<number>> {
  return new Set((await rt.hooks.alertTriggers()).flatMap((alert) => alert[kind]));
}

/** What an AI doesn't change by the way, as an alert hangs on it; nothing for the user. */
export const alertTriggers = async (rt: Runtime, kind: "drawings" | "scripts"): Promise<ReadonlySet<number>> =>
  byAi() ? watchedByAlerts(rt, kind) : new Set();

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
 * What an AI needs to change these drawings. Those that AIs made are free, until the user changes or locks one. Whoever
 * moves or deletes the line of an alert changes when it fires.
 */
export async function neededFor(
  rt: Runtime,
  drawings: readonly ChartDrawing[],
  moves: boolean,
): Promise<UiPermissionKind[]> {
  const isUsers = drawings.some((drawing) => isUsersOwn(drawing) || drawing.locked);
  const watched = moves ? await alertTriggers(rt, "drawings") : new Set();
  const isWatched = drawings.some(({ id }) => watched.has(id));
  // Of several to ask about, the first is asked: that there is an alert says more.
  return [...(isWatched ? (["alert"] as const) : []), ...(isUsers ? (["drawing"] as const) : [])];
}

interface AlertOnDrawing {
  id: string;
  price: number;
  to: AlertLevel;
  opensCase: boolean;
}

/** The alerts that stand on a level, or on an edge of a zone, and where each goes when an AI moves that. */
export async function alertsOn(
  rt: Runtime,
  drawing: ChartDrawing,
  to: readonly Pick<DrawingPoint, "p">[],
): Promise<AlertOnDrawing[]> {
  const { by } = theCall();
  // What it moves by a touch of the chart, the window treats as it does the user's drag.
  if (by.kind !== "ai" || by.click) return [];
  const { key, broker } = rt.account();
  const near = (await rt.hooks.alertTriggers()).flatMap(({ level, opensCase }) =>
    level && (level.account ?? key) === key && movedAlong(level, drawing, to) ? { ...level, opensCase } : [],
  );
  if (near.length === 0) return [];
  const names = [drawing.symbol, await plainName(broker, drawing.symbol)];
  // While the terminal is away, nobody knows on which side of the price the zone lies.
  const bid = (await broker.getSymbolInfo(drawing.symbol).catch(() => undefined))?.bid;
  return near.flatMap(({ symbol, opensCase, ...level }) => {
    const moved = names.includes(symbol) && movedAlong(level, drawing, to, bid);
    return moved ? { id: level.id, price: level.price, to: moved, opensCase } : [];
  });
}

/** Answers what became of the alert, for the AI that has moved what it stood on. */
export async function takeAlong(rt: Runtime, { id, price, to }: AlertOnDrawing): Promise<string> {
  try {
    const patch = { value: to.price, value2: to.price2 };
    await askWindow(rt, { op: "update", id, patch, by: author() }, ALERT_ANSWERS.update);
    return `alert ${id} went along from ${price} to ${to.price}`;
  } catch (error) {
    return `alert ${id} stays at ${price}: ${errorText(error)}`;
  }
}
