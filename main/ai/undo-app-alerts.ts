import { z } from "zod";
import { Changes, type PutBack, same } from "./undo-changes.ts";

/** The window's own price alerts, as far as they matter here; the rest of each goes along unread. */
const alertsSchema = z.array(z.looseObject({ id: z.string(), state: z.string(), created: z.number() }));
type AppAlert = z.infer<typeof alertsSchema>[number];

/** Their firings that the window lists. */
const logSchema = z.array(z.looseObject({ id: z.string() }));
/** As the window tells them right before an AI's touch, and after it. */
const touchedSchema = z.object({ list: alertsSchema, log: logSchema });

/** Asks the window for its price alerts, or to store others in their place, and to list these firings again. */
export type AskAppAlerts = (
  request: { op: "snapshot" } | { op: "restore"; list: unknown[]; log: unknown[] },
) => Promise<unknown>;

/** The fields that the window writes by itself: an alert's firings, and the account that has its drawn lines. */
const SELF_WRITTEN = ["state", "count", "lastFired", "lastStamp", "account"];

const idOf = ({ id }: AppAlert) => id;

/** What one AI changed among the window's price alerts. */
export class AppAlertChanges {
  readonly #ask: AskAppAlerts;
  readonly #changes = new Changes<AppAlert>(idOf);
  #cleared: z.output<typeof logSchema> = [];

  constructor(ask: AskAppAlerts) {
    this.#ask = ask;
  }

  get size(): number {
    return this.#changes.size + this.#cleared.length;
  }

  /** Takes what the window told of them right before an AI's touch and after it. */
  note(was: unknown, left: unknown): void {
    const [before, after] = [touchedSchema.parse(was), touchedSchema.parse(left)];
    this.#changes.note(before.list, after.list);
    // A full log drops its oldest by itself. Only clearing leaves none.
    if (after.log.length === 0) this.#cleared.push(...before.log);
  }

  /** The answered function is called when the AI's work is done. */
  async watch(): Promise<() => Promise<void>> {
    const before = await this.#read().catch(() => undefined);
    return async () => {
      const after = before && (await this.#read().catch(() => undefined));
      if (after) this.#changes.note(before, after);
    };
  }

  async putBack(): Promise<PutBack> {
    if (this.size === 0) return { done: 0, kept: 0 };
    const { before, after } = this.#changes;
    const list = putBack(await this.#read(), before, after);
    const { changed } = (await this.#ask({ op: "restore", list, log: this.#cleared })) as { changed: number };
    this.#changes.clear();
    this.#cleared = [];
    return { done: Number(changed > 0), kept: overtaken(list, before, after) };
  }

  async #read(): Promise<AppAlert[]> {
    return alertsSchema.parse(await this.#ask({ op: "snapshot" }));
  }
}

/** The present alerts without what the AI did to them; what has changed since, by the user or by firing, stays. */
function putBack(now: AppAlert[], before: AppAlert[], after: AppAlert[]): AppAlert[] {
  const find = (alerts: AppAlert[], id: string) => alerts.find((alert) => alert.id === id);
  const kept = now.flatMap((alert) => {
    const left = find(after, alert.id);
    if (!left) return alert;
    const old = find(before, alert.id);
    if (!old) return touched(alert, left) ? alert : [];
    const fields = new Set([...Object.keys(old), ...Object.keys(alert)]);
    const merged = [...fields].map((field) => [field, same(alert[field], left[field]) ? old[field] : alert[field]]);
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined)) as AppAlert;
  });
  const deleted = before.filter(({ id }) => !find(after, id) && !find(now, id));
  // The window keeps the newest first.
  return deleted.length > 0 ? [...kept, ...deleted].sort((a, b) => b.created - a.created) : kept;
}

/** How many of the AI's changes somebody has changed again, so that they still stand in this list. */
function overtaken(list: AppAlert[], before: AppAlert[], after: AppAlert[]): number {
  const [now, old, left] = [list, before, after].map((alerts) => new Map(alerts.map((alert) => [alert.id, alert])));
  const ids = [...new Set([...old.keys(), ...left.keys()])];
  return ids.filter((id) => {
    const [alert, was, ai] = [now.get(id), old.get(id), left.get(id)];
    if (!alert || !was) return alert !== was;
    return Object.keys({ ...was, ...ai }).some(
      (field) => !SELF_WRITTEN.includes(field) && !same(ai?.[field], was[field]) && !same(alert[field], was[field]),
    );
  }).length;
}

/** Whether a person changed the alert; that it fired doesn't count. */
function touched(alert: AppAlert, left: AppAlert): boolean {
  return Object.keys({ ...left, ...alert }).some(
    (field) => !SELF_WRITTEN.includes(field) && !same(alert[field], left[field]),
  );
}
