import { once } from "node:events";
import { isSameAlert, madeAlerts, putAlertsBack } from "../../core/automation/alerts-back.ts";
import type { DeletedAlert, MadeAlert } from "../../core/automation/records.ts";
import type { Runtime } from "../../core/runtime.ts";
import type { StoredRow } from "../../core/store/snapshot.ts";
import { isOfRoutine, restoreTasks, type WaitingTask, waitingTasks } from "../../core/tools/agent/waiting-tasks.ts";
import type { AlertTrigger } from "../../core/tools/chart/alert-triggers.ts";
import { eaAlertText } from "../../shared/alert-kinds.ts";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { entryNow } from "../../shared/watch.ts";
import { Changes, type OfAll, type PutBack, same } from "./undo-changes.ts";

const STORES = ["drawings", "journal", "watchlists", "scripts", "routines", "watches"] as const;
export type DataStore = (typeof STORES)[number];
/** What the user's data consists of here; the alerts are the terminal's and the window's own. */
export type DataPart = DataStore | "alerts" | "tasks";

/** A line that broke while an AI changed an alert is usually back by then. */
const BACK_MS = 60_000;

const rowId = ({ id }: StoredRow) => String(id);

/** What one AI changed in the data of one account. */
export class AccountChanges {
  readonly #core: Runtime;
  readonly #account: string;
  readonly #ofAll: OfAll<AccountChanges>;
  readonly #rows: Record<DataStore, Changes<StoredRow>>;
  /** The scheduled tasks. Those of the routines go back with them. */
  readonly #tasks: Changes<WaitingTask>;
  /** The terminal's alerts that the AI set, and those that it deleted while they were waiting. */
  #setAlerts: readonly MadeAlert[] = [];
  #deletedAlerts: readonly DeletedAlert[] = [];

  constructor(core: Runtime, account: string, ofAll: OfAll<AccountChanges>) {
    this.#core = core;
    this.#account = account;
    this.#ofAll = ofAll;
    const rows = (store: DataStore, keyOf = rowId) =>
      new Changes(keyOf, () => ofAll().map(([ai, changes]) => [ai, changes.#rows[store]]));
    this.#rows = {
      drawings: rows("drawings"),
      journal: rows("journal"),
      // Their names are unique in whatever letter case.
      watchlists: rows("watchlists", ({ name }) => String(name).toLowerCase()),
      scripts: rows("scripts"),
      routines: rows("routines"),
      watches: rows("watches"),
    };
    this.#tasks = new Changes(
      ({ id }) => String(id),
      () => ofAll().map(([ai, changes]) => [ai, changes.#tasks]),
    );
  }

  get size(): number {
    const rows = STORES.reduce((sum, store) => sum + this.#rows[store].size, 0);
    return rows + this.#tasks.size + this.#setAlerts.length + this.#deletedAlerts.length;
  }

  /** What the AI has changed. */
  get parts(): DataPart[] {
    const alerts = this.#setAlerts.length + this.#deletedAlerts.length;
    const tasks = [...this.#tasks.before, ...this.#tasks.after].some((task) => !isOfRoutine(task));
    return [
      ...STORES.filter((store) => this.#rows[store].size > 0),
      ...(alerts > 0 ? (["alerts"] as const) : []),
      ...(tasks ? (["tasks"] as const) : []),
    ];
  }

  /** Whether some of it is this account's own: all accounts share the scripts and the routines. */
  get isOwn(): boolean {
    return this.size > this.#rows.scripts.size + this.#rows.routines.size;
  }

  /** The answered function is called when the AI's work on this store is done. */
  watchStore(store: DataStore): () => void {
    const before = this.#core[store].snapshot(this.#account);
    const itsTasks = () => (store === "routines" ? waitingTasks(this.#core).filter(isOfRoutine) : []);
    const tasks = itsTasks();
    return () => {
      this.#rows[store].note(before, this.#core[store].snapshot(this.#account));
      this.#tasks.note(tasks, itsTasks());
    };
  }

  noteTasks(before: readonly WaitingTask[], after: readonly WaitingTask[]): void {
    this.#tasks.note(before, after);
  }

  /**
   * Like `watchStore`, but change by change: a tool may wait for the terminal, and what the user changes meanwhile is not
   * the AI's. `byTheAi` is asked within the work that made the change.
   */
  watchChanges(part: "drawings" | "watchlists", byTheAi: () => boolean): () => void {
    const store = this.#core[part];
    let before = store.snapshot(this.#account);
    return store.watch(() => {
      const after = store.snapshot(this.#account);
      if (byTheAi()) this.#rows[part].note(before, after);
      before = after;
    });
  }

  /** `told` is called once it is known what the AI has changed. */
  async watchAlerts(told: () => void): Promise<() => Promise<void>> {
    const before = await this.#alerts();
    const note = (after: readonly MadeAlert[] | undefined) => {
      if (before && after) this.#noteAlerts(before, after);
      told();
    };
    return async () => {
      const after = before && (await this.#alerts());
      if (after || !before) return note(after);
      // The change may have gone through although the line broke. The AI doesn't wait to hear that.
      void this.#alertsOnceBack()
        .then(note)
        .catch((error) => this.#core.log("undo: the alerts that an AI changed are unknown:", errorText(error)));
    };
  }

  /** What anybody changed after the AI stays as it is. `triggers`: the window's alerts that go on. */
  async putBack(tell: (part: DataPart) => void, triggers: () => Promise<AlertTrigger[]>): Promise<PutBack> {
    const watched = await this.#keepWatched(triggers);
    const back = { done: 0, kept: 0, waits: false };
    const heirs: string[] = [];
    const tasks = waitingTasks(this.#core);
    const stay: Partial<Record<DataStore, string[]>> = { ...watched, routines: this.#keepScheduled(tasks) };
    let keptRoutines: readonly string[] = [];
    for (const store of STORES) {
      const changes = this.#rows[store];
      if (changes.size === 0) continue;
      const after = changes.after.filter((row) => !stay[store]?.includes(rowId(row)));
      const restored = this.#core[store].restore(changes.before, this.#account, after);
      const kept = changes.unlikeBefore(this.#core[store].snapshot(this.#account));
      if (store === "routines") keptRoutines = kept;
      if (restored > 0) tell(store);
      if (store === "watches") {
        back.waits = this.#askFirst(changes.before);
        this.#core.hooks.onWatchesChanged();
      }
      back.done += restored;
      back.kept += kept.length;
      heirs.push(...changes.clear());
    }
    const scheduled = this.#putBackTasks(tasks, keptRoutines, tell);
    back.done += scheduled.done;
    back.kept += scheduled.kept;
    back.waits ||= scheduled.waits;
    heirs.push(...scheduled.heirs);
    const alerts = await this.#putBackAlerts();
    if (alerts.done > 0) tell("alerts");
    const { later, rewatched } = alerts;
    const { waits } = back;
    return { done: back.done + alerts.done, kept: back.kept + alerts.kept, later, rewatched, waits, heirs };
  }

  /** Whoever wants their chart back may have had the AI switch these watches off. Answers whether there are any. */
  #askFirst(before: readonly StoredRow[]): boolean {
    const { watches } = this.#core;
    const back = before.flatMap(({ id, updated_at }) => {
      const watch = watches.get(Number(id));
      return watch?.enabled && watch.updated_at === updated_at && entryNow(watch) !== "ask" ? watch : [];
    });
    for (const watch of back) watches.askFirst(watch, Date.now());
    return back.length > 0;
  }

  /** Without the line or the script that the AI has made, somebody's alert on it would never fire: that stays, too. */
  async #keepWatched(triggers: () => Promise<AlertTrigger[]>) {
    const made = (store: DataStore) => {
      const old = this.#rows[store].before.map(rowId);
      return this.#rows[store].after.map(rowId).filter((id) => !old.includes(id));
    };
    const [drawings, scripts] = [made("drawings"), made("scripts")];
    if (drawings.length + scripts.length === 0) return {};
    const alerts = await triggers();
    return {
      drawings: drawings.filter((id) => alerts.some((alert) => alert.drawings.includes(Number(id)))),
      scripts: scripts.filter((id) => alerts.some((alert) => alert.scripts.includes(Number(id)))),
    };
  }

  /**
   * A schedule that somebody has set or changed since is theirs, and would find no routine where that goes, or gets back the
   * name that it had: such a one stays. Answers their ids.
   */
  #keepScheduled(now: readonly WaitingTask[]): string[] {
    const { before, after } = this.#rows.routines;
    const isTheirs = (task: WaitingTask) =>
      task.data.routine !== undefined && !this.#tasks.after.some((left) => same(left, task));
    return after.flatMap((row) => {
      const old = before.filter(({ id }) => id === row.id);
      const schedule = now.find((task) => task.of === row.id && isTheirs(task));
      if (!schedule || old.some(({ name }) => name === row.name)) return [];
      // With the undo of another AI that has changed the schedule, both go.
      for (const [, others] of this.#ofAll())
        if (others !== this && others.#tasks.after.some((left) => same(left, schedule)))
          others.#rows.routines.note(old, [row]);
      return rowId(row);
    });
  }

  /**
   * The schedule of a routine that stays as somebody has changed it since stays, too: what an AI has put into that mustn't be
   * played with its user's rights.
   */
  #putBackTasks(now: readonly WaitingTask[], keptRoutines: readonly string[], tell: (part: DataPart) => void) {
    const changes = this.#tasks;
    const [before, after] = [changes.before, changes.after].map((tasks) =>
      tasks.filter(({ of }) => !keptRoutines.includes(String(of))),
    );
    const { back, twins, waits } = restoreTasks(this.#core, before, after, now);
    for (const task of back) tell(isOfRoutine(task) ? "routines" : "tasks");
    // Whether a routine stays is told with the routine itself.
    const own = [...before, ...after].filter((task) => !isOfRoutine(task)).map(({ id }) => String(id));
    const isBack = (id: string) => back.some((task) => String(task.id) === id);
    const unlike = changes.unlikeBefore(waitingTasks(this.#core));
    const kept = unlike.filter((id) => own.includes(id) && !isBack(id)).length;
    const heirs = changes.clear();
    // With the undo of another AI that has made it anew, that one goes and this one comes back.
    for (const { task, twin } of twins)
      for (const [ai, others] of this.#ofAll()) {
        if (others === this || !others.#tasks.after.some(({ id }) => id === twin)) continue;
        others.#tasks.note([task], []);
        heirs.push(ai);
      }
    return { done: back.length, kept, heirs, waits };
  }

  #noteAlerts(before: readonly MadeAlert[], after: readonly MadeAlert[]): void {
    const [gone, made] = [without(before, after), without(after, before)];
    // An expert changes no alert: a new one comes in its place.
    const became = (old: MadeAlert) => made.find(({ kind, symbol }) => kind === old.kind && symbol === old.symbol);
    const deleted = without(gone, this.#setAlerts).filter(({ state }) => state === "active");
    const known = this.#deletedAlerts.map((alert) =>
      alert.became && isAmong(gone, alert.became) ? { ...alert, became: became(alert) } : alert,
    );
    this.#deletedAlerts = joined(
      known,
      deleted.map((alert) => ({ ...alert, became: became(alert) })),
    );
    this.#setAlerts = joined(without(this.#setAlerts, gone), made);
  }

  async #putBackAlerts(): Promise<PutBack> {
    const set = this.#setAlerts;
    const others = this.#ofAll().flatMap(([, changes]) => (changes === this ? [] : changes.#deletedAlerts));
    // What another AI has made of it goes with the undo of that one.
    const deleted = this.#deletedAlerts.map((alert) =>
      alert.became && isAmong(others, alert.became) ? { ...alert, became: undefined } : alert,
    );
    if (set.length + deleted.length === 0) return { done: 0, kept: 0 };
    const { done, kept, left, errors } = await putAlertsBack(this.#core, this.#account, { set, deleted });
    this.#setAlerts = [];
    this.#deletedAlerts = [];
    // Another AI may have changed one that this AI had set: the undo of that would set this AI's again.
    for (const [, others] of this.#ofAll()) others.#deletedAlerts = without(others.#deletedAlerts, set);
    const why = (alert: MadeAlert) => (errors.has(alert) ? errorText(errors.get(alert)) : t("EA belum tersambung"));
    const rewatched = deleted.length > left.deleted.length;
    return {
      done,
      kept,
      rewatched,
      later: [...left.set, ...left.deleted].map((alert) => `${eaAlertText(alert)}: ${why(alert)}`),
    };
  }

  /** None while the terminal can't tell. */
  async #alerts(): Promise<MadeAlert[] | undefined> {
    const account = this.#core.accounts.get(this.#account);
    if (!account || !this.#core.bridge.isConnected(this.#account)) return undefined;
    return madeAlerts(this.#core, account).catch(() => undefined);
  }

  async #alertsOnceBack(): Promise<MadeAlert[] | undefined> {
    const { bridge } = this.#core;
    const signal = AbortSignal.timeout(BACK_MS);
    while (!bridge.isConnected(this.#account)) await once(bridge, "connected", { signal });
    return this.#alerts();
  }
}

const isAmong = (alerts: readonly MadeAlert[], one: MadeAlert) => alerts.some((other) => isSameAlert(one, other));

/** Those that aren't among the others. */
const without = <Alert extends MadeAlert>(alerts: readonly Alert[], others: readonly MadeAlert[]): Alert[] =>
  alerts.filter((alert) => !isAmong(others, alert));

/** What an AI does at once is seen by each of its calls. */
const joined = <Alert extends MadeAlert>(alerts: readonly Alert[], more: readonly Alert[]) => [
  ...alerts,
  ...without(more, alerts),
];
