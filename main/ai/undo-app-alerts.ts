import { z } from "zod";
import { recordOf } from "../../shared/is-record.ts";
import { Changes, type OfAll, type PutBack, same } from "./undo-changes.ts";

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
const SELF_WRITTEN = ["state", "count", "lastFired", "firedBid", "lastStamp", "setFrom", "held", "account"];

/** Those by which the window knows whether one has fired since it told of it. */
const FIRINGS = ["count", "lastFired"];

/** What an alert waits for. */
const CONDITION = ["op", "price", "price2", "bars", "source", "event", "line", "and"];
/** The fields by which the window ends an alert in each of these states. */
const ENDED_BY: Record<string, readonly string[]> = { fired: [...CONDITION, "trigger"], expired: ["expires"] };

const idOf = ({ id }: AppAlert) => id;

/** What one AI changed among the window's price alerts. */
export class AppAlertChanges {
  readonly #ask: AskAppAlerts;
  readonly #changes: Changes<AppAlert>;
  /** All that were there as the AI's changes ended. One that isn't among them was set since. */
  readonly #left = new Set<string>();
  #cleared: z.output<typeof logSchema> = [];

  constructor(ask: AskAppAlerts, ofAll: OfAll<AppAlertChanges>) {
    this.#ask = ask;
    const changes = () => ofAll().map(([ai, alerts]) => [ai, alerts.#changes] as const);
    this.#changes = new Changes(idOf, changes, takenBack);
  }

  get size(): number {
    return this.#changes.size + this.#cleared.length;
  }

  /** Those that have the changed alerts. */
  get accounts(): string[] {
    const { before, after } = this.#changes;
    return [...before, ...after].flatMap(({ account }) => (typeof account === "string" ? account : []));
  }

  /** Takes what the window told of them right before an AI's touch and after it. */
  note(was: unknown, left: unknown): void {
    const [before, after] = [touchedSchema.parse(was), touchedSchema.parse(left)];
    this.#note(before.list, after.list);
    // A full log drops its oldest by itself. Only clearing leaves none.
    if (after.log.length === 0) this.#cleared.push(...before.log);
  }

  /** The answered function is called when the AI's work is done. */
  async watch(): Promise<() => Promise<void>> {
    const before = await this.#read().catch(() => undefined);
    return async () => {
      const after = before && (await this.#read().catch(() => undefined));
      if (after) this.#note(before, after);
    };
  }

  #note(before: AppAlert[], after: AppAlert[]): void {
    this.#changes.note(before, after);
    for (const { id } of after) this.#left.add(id);
  }

  /** The window's alerts as they will be once the AI's changes are put back. */
  async undone(): Promise<AppAlert[]> {
    return this.#undone(await this.#read());
  }

  #undone(now: AppAlert[]): AppAlert[] {
    const { before, after } = this.#changes;
    return putBack(now, before, after, (alert) => !this.#left.has(alert.id));
  }

  async putBack(): Promise<PutBack> {
    if (this.size === 0) return { done: 0, kept: 0 };
    const { before, after } = this.#changes;
    const now = await this.#read();
    const list = this.#undone(now);
    const { changed } = (await this.#ask({ op: "restore", list, log: this.#cleared })) as { changed: number };
    const heirs = this.#changes.clear();
    this.#cleared = [];
    const rewatched = list.some((alert) => isActive(alert) && !now.some((one) => isActive(one) && isTwin(one, alert)));
    return { done: Number(changed > 0), kept: overtaken(list, before, after), heirs, rewatched };
  }

  async #read(): Promise<AppAlert[]> {
    return alertsSchema.parse(await this.#ask({ op: "snapshot" }));
  }
}

/** The present alerts without what the AI did to them; what has changed since, by the user or by firing, stays. */
function putBack(
  now: AppAlert[],
  before: AppAlert[],
  after: AppAlert[],
  isNew: (alert: AppAlert) => boolean,
): AppAlert[] {
  const find = (alerts: AppAlert[], id: string) => alerts.find((alert) => alert.id === id);
  const kept = now.flatMap((alert) => takenBack(alert, find(before, alert.id), find(after, alert.id)) ?? []);
  // Its user may have set a deleted one again. What another AI has set may still go.
  const isSetAgain = (alert: AppAlert) => now.some((one) => isNew(one) && !one.byAi && isTwin(one, alert));
  const deleted = before.filter((alert) => !find(after, alert.id) && !find(now, alert.id) && !isSetAgain(alert));
  // The window keeps the newest first.
  return deleted.length > 0 ? [...kept, ...deleted].sort((a, b) => b.created - a.created) : kept;
}

/** What it is about, as text: the same for two that fire for the same thing. */
const watched = (alert: AppAlert): string =>
  JSON.stringify([
    ...["account", "symbol", "tf", ...CONDITION].map((field) => alert[field]),
    recordOf(alert.notify).team,
  ]);

const isTwin = (one: AppAlert, other: AppAlert): boolean => watched(one) === watched(other);
const isActive = ({ state }: AppAlert): boolean => state === "active";

/** An alert without what the AI did to it, which had found it as `old` and left it as `left`. */
function takenBack(alert?: AppAlert, old?: AppAlert, left?: AppAlert): AppAlert | undefined {
  if (!left) return alert ?? old;
  if (!alert) return undefined;
  if (!old) return touched(alert, left) ? alert : undefined;
  const fields = [...new Set([...Object.keys(old), ...Object.keys(alert)])];
  const isTheAis = (field: string) => same(alert[field], left[field]);
  const merged = Object.fromEntries(fields.map((field) => [field, (isTheAis(field) ? old : alert)[field]]));
  // It has fired so often all the same, maybe while the AI's change was still being answered.
  for (const field of FIRINGS) merged[field] = alert[field];
  // What has fired at the AI's price has still to fire at its own.
  const endedBy = ENDED_BY[alert.state];
  const isEndedByAi = endedBy?.some((field) => isTheAis(field) && !same(old[field], left[field]));
  if (isEndedByAi) Object.assign(merged, { state: old.state, firedBid: undefined, lastStamp: undefined });
  else if (endedBy) merged.state = alert.state;
  return Object.fromEntries(Object.entries(merged).filter(([, value]) => value !== undefined)) as AppAlert;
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
