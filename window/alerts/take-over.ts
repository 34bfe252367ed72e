/*
 * Converts the raw text of an older list into present alert records and puts them in front of the
 * current list. Entries are parsed one by one, so a bad one costs only itself. The older text is
 * cleared last, after the new list and a backup are stored; if either fails it stays and is read
 * again on the next call.
 */
import { z } from "zod";
import { stored } from "../base/state/stored.ts";
import { type AlertCondition, newAlertRecord, type PriceAlert } from "./records.ts";
import { priceAlerts } from "./store.ts";

/** Alerts on studies and drawn lines once had a list of their own. */

const rawText = (key: `zuv.${string}`) => stored(key, z.string().optional(), undefined, { form: "word" });
const olderList = rawText("zuv.studyAlerts");
const backup = rawText("zuv.studyAlerts.before-merge");

/**
 * A wrong type makes the field undefined instead of refusing the whole entry.
 */
const text = z.string().optional().catch(undefined);
const olderAlert = z.object({
  symbol: z.string(),
  tf: z.string(),
  id: text,
  account: text,
  state: text,
  firedAt: text,
});
const onLine = z.object({ line: z.object({ drawing: z.number(), name: z.string().catch("") }) });
const onStudy = z.object({
  study: z.object({ type: z.string(), inputs: z.record(z.string(), z.union([z.number(), z.string()])).catch({}) }),
  plot: z.string(),
  level: z.number(),
  op: z.enum(["above", "below"]),
  name: text,
});

/**
 * A line goes before a study. Its price is 0 because the drawing gives the level.
 */
function conditionOf(entry: unknown): AlertCondition | undefined {
  const line = onLine.safeParse(entry).data?.line;
  if (line) return { op: "cross", price: 0, line };
  const old = onStudy.safeParse(entry).data;
  if (!old) return undefined;
  const source = { ...old.study, plot: old.plot, name: old.name ?? old.study.type };
  return { op: old.op === "above" ? "cross_up" : "cross_down", price: old.level, source };
}

function convertStudyAlerts(oldList: readonly unknown[], now: number): PriceAlert[] {
  const alerts: PriceAlert[] = [];
  for (const entry of oldList) {
    const old = olderAlert.safeParse(entry).data;
    const cond = conditionOf(entry);
    if (!old || !cond) continue;
    // Without a readable date this is NaN, and lastFired is then left out.
    const lastFired = Date.parse(old.firedAt ?? "");
    // An entry without an id is numbered by those converted before it, so the same text gives the
    // same ids again.
    alerts.push({
      ...newAlertRecord({ ...old, account: old.account, id: `s${old.id ?? alerts.length}`, digits: 2, cond, now }),
      ...(old.state === "fired" && { state: "fired", count: 1, ...(Number.isFinite(lastFired) && { lastFired }) }),
      fixDigits: true,
    });
  }
  return alerts;
}

function entriesOf(raw: string): unknown[] {
  try {
    return z.array(z.unknown()).parse(JSON.parse(raw));
  } catch {
    return [];
  }
}

/** Answers how many alerts it added. The older list goes last, so one that is cut short is simply done again. */
export function mergeStudyAlerts(now: number): number {
  const raw = olderList.get();
  if (raw === undefined) return 0;
  const entries = entriesOf(raw);
  const present = priceAlerts.get();
  // Skipping ids already in the list keeps a repeated merge from doubling alerts.
  const added = convertStudyAlerts(entries, now).filter(({ id }) => !present.some((alert) => alert.id === id));
  if (added.length > 0 && !priceAlerts.set([...added, ...present])) {
    priceAlerts.set(present);
    return 0;
  }
  if (entries.length === 0 || backup.set(raw)) olderList.clear();
  return added.length;
}
