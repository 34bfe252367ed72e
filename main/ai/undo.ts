import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { noteWarning } from "../../core/accounts/recording.ts";
import { callIfAny, clientName, going, theCall } from "../../core/call/call.ts";
import type { AppRequest, Runtime } from "../../core/runtime.ts";
import { type WaitingTask, waitingTasks } from "../../core/tools/agent/waiting-tasks.ts";
import { type AlertKeeper, alertsMeantBy } from "../../core/tools/alerts.ts";
import { DATA_TOOLS } from "../../core/tools/rights.ts";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { UiSource } from "../../shared/settings.ts";
import type { AiActor } from "../../shared/ui-control.ts";
import { type ToolRegistry, wrapTools } from "../mcp/wrap-tools.ts";
import type { AppSettings, SettingsPatch } from "../settings/schema.ts";
import { alertTriggersAmong } from "../team/alerts.ts";
import { aiKey, keyOf } from "./ai-key.ts";
import type { AiOrders, OrdersLeft } from "./ai-orders.ts";
import { AccountChanges, type DataPart, type DataStore } from "./undo-account.ts";
import { AppAlertChanges, type AskAppAlerts } from "./undo-app-alerts.ts";
import { Changes, nextChange, type OfAll, type PutBack } from "./undo-changes.ts";

/** A change this soon after the AI's last one continues its work, unless its user has left that as it is. */
const GOES_ON_MS = 300_000;
/** An order this soon before the AI's first change belongs to the same work. */
const ORDER_BEFORE_MS = 30_000;
const SNAPSHOT_MS = 1500;
/** The window may have to open the chart's screen first. */
const OPEN_CHART_MS = 12_000;
/** So many AIs' latest works can be put back. */
const KEEP_WORKS = 8;

/** The settings that an AI may change. */
const TOOL_SETTINGS = ["theme", "language", "priceRefreshMs", "closeSound", "notifications"] as const;
type ToolSetting = (typeof TOOL_SETTINGS)[number];

/** What the undo put back, and the AI's orders, which stay. */
export interface UndoReport extends OrdersLeft {
  settings: string[];
  chart: boolean;
  data: number;
  /** What `data` counts. */
  parts: DataPart[];
  /** The accounts that had it. */
  accounts: string[];
  /** The conversations of AI Chat in which all this was changed. */
  talks: number[];
  /** What somebody else has changed again since, or uses: this stays as it is now. */
  kept: number;
  /** The AIs that have changed it again: with the undo of theirs it is as before both. */
  heirs: string[];
  /** What goes back by itself once its terminal can do it, and why that can't yet. */
  later: string[];
  /** Alerts wait for a price again that nobody has watched meanwhile. */
  rewatched: boolean;
  /** What can open positions came back paused, or asks first. */
  waits: boolean;
  /** Why the rest could not be put back. It waits for the next undo. */
  failed: string[];
}

interface UndoHooks {
  runtime: () => Runtime | undefined;
  orders: AiOrders;
  settings: () => AppSettings | undefined;
  applySettings: (patch: SettingsPatch) => unknown;
  askScreen: (request: AppRequest, limitMs: number) => Promise<unknown>;
  askAppAlerts: AskAppAlerts;
  /** Whether an operation of this AI in the window runs now. */
  isOperating: (ai: string) => boolean;
  /** How the window names an AI. */
  nameOf: (source: UiSource, client?: string) => string;
  /** The AI's data write has ended: whether that left something that can be put back. */
  dataChanged: (source: UiSource, undo: boolean) => void;
  /** How long the window has been locked, all in all. */
  lockedMs: () => number;
  log: (...words: unknown[]) => void;
  now: () => number;
}

type Ended = () => unknown;

/** All that one AI changed in one go. */
interface Work {
  source: UiSource;
  /** Tells two AIs of one source apart. */
  session?: string;
  /** What an outside client calls itself. */
  client?: string;
  readonly talks: Set<number>;
  /** Of its latest call: the chat has one for its whole answer to a question, however long it thinks in between. */
  signal?: AbortSignal;
  since: number;
  /** Some of it could not be put back yet: what the AI changes next goes with it. */
  unfinished?: boolean;
  /**
   * Its user keeps it: what the AI changes next is another one. "lapsed" is what was offered to be put back for its time:
   * the chat may go on with that in the same answer.
   */
  over?: "done" | "lapsed";
  /** The same AI's work before it, which can be put back until this one has changed something. */
  before?: Work;
  /** When it last changed something, by a clock that stands still while the window is locked. */
  last: number;
  settings: Changes<[ToolSetting, unknown]>;
  appAlerts: AppAlertChanges;
  accounts: Map<string, AccountChanges>;
  /** The chart right before each of the AI's changes, and as that left it. */
  chart: ChartChange[];
}

interface ChartChange {
  snap: unknown;
  left: unknown;
  at: number;
}

interface Followed<T> {
  operate: () => Promise<T>;
  /** Given for an operation that may change the chart: tells by its answer whether it did. */
  chart?: (answer: T) => boolean;
  /** It opens the chart's screen where another one is shown. */
  opensChart: boolean;
}

const undoable = z.object({ chart: z.unknown(), alerts: z.unknown() });
/** Of the window's answer to a click, key or value. */
const ownChanges = z.object({ was: undoable, left: undoable });

const changed = ({ settings, appAlerts, accounts, chart }: Work): boolean =>
  settings.size > 0 || appAlerts.size > 0 || chart.length > 0 || [...accounts.values()].some(({ size }) => size);

/** What a press would put back, as `putBackText` takes it. */
const whatOf = ({ settings, appAlerts, accounts, chart }: Work): string[] => [
  ...new Set([
    ...(chart.length > 0 ? ["chart"] : []),
    ...settings.before.map(([name]) => name),
    ...(appAlerts.size > 0 ? ["alerts"] : []),
    ...[...accounts.values()].flatMap(({ parts }) => parts),
  ]),
];

/** What a press would put back of an AI whose latest work this is. */
const standing = (work: Work): Work => (work.before && !changed(work) ? work.before : work);

/** What each account has of its own among the charts. */
const OWN_CHARTS = ["multi", "workspaces", "lot"];

/** The accounts whose own charts were changed. */
const chartAccounts = (chart: readonly ChartChange[]): string[] =>
  chart.flatMap((change) => {
    const [snap, left] = [recordOf(change.snap), recordOf(change.left)];
    const isOwn = OWN_CHARTS.some((key) => !isDeepStrictEqual(snap[key], left[key]));
    return isOwn && typeof snap.account === "string" ? snap.account : [];
  });

/** The accounts on which the AI has changed something of their own. */
const accountsOf = ({ accounts, appAlerts, chart }: Work): string[] => {
  const own = [...accounts].flatMap(([account, { isOwn }]) => (isOwn ? account : []));
  return [...new Set([...own, ...appAlerts.accounts, ...chartAccounts(chart)])];
};

/**
 * Keeps what each AI last changed in the window and in the user's data, so that the user can put it back at one press.
 * Only that: what the user or another AI made or changed stays, whenever it was.
 */
export class AiUndo {
  readonly #hooks: UndoHooks;
  /** The data writes under way, by whom and of what. */
  readonly #writing = new Set<{ ai: string; what: string; ended: Promise<void> }>();
  /** By the AI (`aiKey`), the latest last. */
  readonly #works = new Map<string, Work>();
  /** Each operation waits for those before it: a press must not overtake what it is to act on. Never fails. */
  #noted: Promise<unknown> = Promise.resolve();

  constructor(hooks: UndoHooks) {
    this.#hooks = hooks;
  }

  readonly #shownMs = (): number => this.#hooks.now() - this.#hooks.lockedMs();

  /** Whether the latest work of the AI whose call this is can be put back. */
  holds(): boolean {
    const work = this.#works.get(aiKey() ?? "");
    return work !== undefined && changed(standing(work));
  }

  /** The accounts on which the AI whose call this is has changed what can be put back. */
  changedOn(): string[] {
    const work = this.#works.get(aiKey() ?? "");
    return work ? accountsOf(standing(work)) : [];
  }

  /** The AI whose call this is begins a change: in its present work, or in a new one when this is a fresh start. */
  begin(source: UiSource, fresh: boolean): Work {
    const call = callIfAny();
    const ai = aiKey() ?? keyOf(source);
    const last = this.#works.get(ai);
    const isLatest = last !== undefined && last === [...this.#works.values()].at(-1);
    // What a click sets off has a call of its own, and belongs to the click's work.
    const signal = call?.by.kind === "ai" && call.by.click ? undefined : call?.signal;
    const isSameCall = signal !== undefined && signal === last?.signal;
    const isSoon = (isLatest && !fresh) || Math.abs(this.#shownMs() - (last?.last ?? 0)) < GOES_ON_MS;
    // To its user, each question in the chat is a piece of work of its own, however soon it follows.
    const asksAnew = source === "chat" && signal !== undefined && !isSameCall;
    const goesOn = last?.unfinished || isSameCall || (isSoon && !asksAnew);
    const isOver = last?.over === "done" || (last?.over === "lapsed" && !isSameCall);
    const work = last && goesOn && !isOver ? last : this.#newWork(source, last);
    work.over = undefined;
    work.signal = signal ?? work.signal;
    const talk = (call?.press ?? call)?.thread?.talk;
    if (source === "chat" && talk !== undefined) work.talks.add(talk);
    this.#works.delete(ai);
    this.#works.set(ai, work);
    for (const old of [...this.#works.keys()].slice(0, -KEEP_WORKS)) this.#works.delete(old);
    return work;
  }

  /**
   * Follows a click, key or value in the window, which tells with its answer what that itself has changed there: it may
   * wait for its user, who goes on meanwhile. Answers the rest. `chart` tells by it whether it may have changed the chart.
   */
  async followTouch(
    work: Work,
    operate: () => Promise<unknown>,
    chart: (answer: unknown) => boolean,
  ): Promise<unknown> {
    await this.#noted;
    try {
      const { undo, ...answer } = recordOf(await operate());
      const { was, left } = ownChanges.safeParse(undo).data ?? {};
      if (was && left) await this.#quietly(() => work.appAlerts.note(was.alerts, left.alerts));
      const [snap, after] = [was?.chart, left?.chart];
      if (snap && after && chart(answer) && !isDeepStrictEqual(snap, after))
        work.chart.push({ snap, left: after, at: nextChange() });
      return answer;
    } finally {
      work.last = this.#shownMs();
    }
  }

  /** What an AI's touch has the window save belongs to that AI's work. */
  followSettings<T>(actor: AiActor | null | undefined, save: () => T): T {
    const before = this.#toolSettings();
    const answer = save();
    const work = actor && this.#works.get(keyOf(actor.source, actor.session));
    work?.settings.note(before, this.#toolSettings());
    return answer;
  }

  /** Follows any other operation of the window, which may change settings or the chart. */
  follow<T>(work: Work, { chart, opensChart, operate }: Followed<T>): Promise<T> {
    const noted = this.#noted.then(async () => ({
      snap: chart && (await this.#chartSnapshot(opensChart)),
      before: this.#toolSettings(),
    }));
    const followed = async () => {
      const { snap, before } = await noted;
      try {
        const answer = await operate();
        // The window gets more time to answer: it is drawing the change, which can't be undone without this snapshot.
        const left = snap && chart?.(answer) && (await this.#chartSnapshot(false, OPEN_CHART_MS));
        if (left && !isDeepStrictEqual(snap, left)) work.chart.push({ snap, left, at: nextChange() });
        return answer;
      } finally {
        work.settings.note(before, this.#toolSettings());
        work.last = this.#shownMs();
      }
    };
    const done = followed();
    // The next operation waits for one on the chart, or each would be taken for what both changed.
    this.#noted = (opensChart ? done : noted).catch(() => {});
    return done;
  }

  /** Told by the gate right before an AI's tool runs. Never fails: the tool's work doesn't hang on its undo. */
  async noteDataWrite(source: UiSource, tool: string, account: string, args: Record<string, unknown>): Promise<void> {
    const kind = DATA_TOOLS.get(tool);
    const call = callIfAny()?.atEnd;
    if (!kind || !call) return;
    if (kind === "tasks") return this.#watchTasks(source, account, args.id, call);
    if (!account) return;
    const part = kind === "alerts" ? alertsMeantBy(args) : kind;
    // The alerts that stand on a drawing go along when that is moved.
    const parts = part === "drawings" && args.id && args.points ? [part, "window" as const] : [part];
    for (const part of parts) {
      // Drawings are followed change by change, and need no turns.
      const turnOver = part !== "drawings" && (await this.#turn(source, part === "expert" ? account : part));
      await this.#quietly(() => this.#watchWrite(source, part, account, call));
      if (turnOver) call.push(turnOver);
    }
  }

  /** A view of the server through which the end of each data write is known. */
  followTools(server: ToolRegistry): ToolRegistry {
    return wrapTools(server, (tool, handler) => {
      if (!DATA_TOOLS.has(tool)) return handler;
      return (input, extra) => {
        const writes: Ended[] = [];
        return going({ atEnd: writes }, async () => {
          try {
            return await handler(input, extra);
          } finally {
            for (const ended of writes) await this.#quietly(ended);
          }
        });
      };
    });
  }

  /** Whose work can still be put back, the latest last: for a page that has just loaded, and offers none yet. */
  offers(): { by: UiSource; session?: string; label: string; accounts: string[]; what: string[] }[] {
    const open = [...this.#works.values()].map(standing).filter((work) => !work.over && changed(work));
    return open.map((work) => {
      const { source: by, session, client } = work;
      return { by, session, label: this.#hooks.nameOf(by, client), accounts: accountsOf(work), what: whatOf(work) };
    });
  }

  /** The user keeps what this AI (`keyOf`) has changed so far: they said so, or let the time `lapse` to put it back. */
  settle(ai: string, lapsed = false): void {
    const work = this.#works.get(ai);
    if (!work) return;
    work.over = lapsed ? "lapsed" : "done";
    work.before = undefined;
  }

  /** Puts back the latest work of this AI (`keyOf`), or of the one that worked last. */
  async undo(ai?: string): Promise<UndoReport> {
    const latest = ai === undefined ? [...this.#works.values()].at(-1) : this.#works.get(ai);
    const work = latest && standing(latest);
    if (!work || !changed(work)) throw new Error(t("Tidak ada yang bisa dikembalikan."));
    work.before = undefined;
    const { source, client, accounts, appAlerts } = work;
    const { log, orders } = this.#hooks;
    const failed: string[] = [];
    const later: string[] = [];
    const heirs = new Set<string>();
    let kept = 0;
    let rewatched = false;
    let waits = false;
    const parts = new Set<DataPart>();
    /** What went back on each account, or will. */
    const backOn = new Map(accountsOf(work).map((account) => [account, new Set<DataPart>()]));
    const noteBack = (part: DataPart, on: readonly string[]) => {
      parts.add(part);
      for (const account of on) backOn.get(account)?.add(part);
    };
    /** One part that fails keeps no other from going back. */
    const putBack = async (part: string, work: () => Promise<PutBack>) => {
      try {
        const back = await work();
        kept += back.kept;
        later.push(...(back.later ?? []));
        rewatched ||= back.rewatched === true;
        waits ||= back.waits === true;
        // Of what is all as it was before, the user misses nothing.
        if (back.kept > 0) for (const ai of back.heirs ?? []) heirs.add(ai);
        return back.done;
      } catch (error) {
        log(`ui: undo of ${part} failed: ${errorText(error)}`);
        failed.push(errorText(error));
        return 0;
      }
    };
    const withCharts = chartAccounts(work.chart);
    const chart = (await putBack("the chart", () => this.#putBackChart(work))) > 0;
    let data = 0;
    for (const [account, changes] of accounts)
      data += await putBack(`data (${account})`, async () => {
        const back = await changes.putBack(
          (part) => noteBack(part, [account]),
          async () => alertTriggersAmong(await appAlerts.undone()),
        );
        if (back.later?.length) backOn.get(account)?.add("alerts");
        return back;
      });
    const withAlerts = appAlerts.accounts;
    const alerts = await putBack("price alerts", () => appAlerts.putBack());
    if (alerts > 0) noteBack("alerts", withAlerts);
    data += alerts;
    await this.#quietly(() => this.#noteElsewhere(work, backOn));
    // Last, for another language loads the window's page anew.
    const settings = this.#putBackSettings(work);
    kept += settings.kept;
    if (settings.kept > 0) for (const ai of settings.heirs) heirs.add(ai);
    work.unfinished = failed.length > 0;
    const whose = client ? `${source} ${client}` : source;
    log(`ui: undo by the user (${whose}): ${settings.done} chart=${chart} data=${data} kept=${kept}`);
    if (!chart && data + settings.done.length + later.length + failed.length === 0) {
      const isOvertaken = "Semuanya sudah diubah lagi atau dipakai yang lain, jadi tetap seperti sekarang.";
      if (kept === 0) throw new Error(t("Tidak ada yang bisa dikembalikan."));
      const ai = [...heirs].join(", ");
      const further = ai && ` ${t("Untuk yang seperti sebelum AI, kembalikan juga perubahan {ai}", { ai })}.`;
      throw new Error(t(isOvertaken) + further);
    }
    // An AI often orders first and then draws or sets an alert for it: to its user that is one piece of work.
    const left = orders.tellLeft(work, work.since - ORDER_BEFORE_MS);
    const hasBack = (account: string) => backOn.get(account)?.size || (chart && withCharts.includes(account));
    const on = [...backOn.keys()].filter(hasBack);
    const back = { settings: settings.done, chart, data, parts: [...parts], accounts: on, talks: [...work.talks] };
    return { ...back, ...left, kept, heirs: [...heirs], later, rewatched, waits, failed };
  }

  /** Whoever opens an account later that isn't on the screen now reads among its events why something is gone, or back. */
  #noteElsewhere({ source, client }: Work, backOn: ReadonlyMap<string, ReadonlySet<DataPart>>): void {
    const runtime = this.#hooks.runtime();
    if (!runtime) return;
    const ai = this.#hooks.nameOf(source, client);
    for (const [account, parts] of backOn) {
      if (parts.size === 0 || account === runtime.active || !runtime.book.get(account)) continue;
      noteWarning(runtime, account, "", [because("put_back_from_elsewhere", { ai, what: [...parts] })]);
    }
  }

  /** What two AIs write at once can't be told apart afterwards: the second one waits. */
  async #turn(source: UiSource, what: string): Promise<() => void> {
    const ai = aiKey() ?? keyOf(source);
    const others = () => [...this.#writing].filter((write) => write.what === what && write.ai !== ai);
    while (others().length > 0) await Promise.all(others().map(({ ended }) => ended));
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    const write = { ai, what, ended };
    this.#writing.add(write);
    return () => {
      this.#writing.delete(write);
      end();
    };
  }

  async #watchWrite(source: UiSource, part: DataStore | AlertKeeper, account: string, call: Ended[]): Promise<void> {
    const runtime = this.#hooks.runtime();
    if (!runtime) return;
    const { data, work, told } = this.#beginData(runtime, source, account);
    if (part === "drawings" || part === "watchlists")
      call.push(
        data.watchChanges(part, () => callIfAny()?.atEnd === call),
        told,
      );
    else if (part === "expert") call.push(await data.watchAlerts(told));
    // The window moves an expert's copies of its alerts by itself, then and when these go back.
    else if (part === "window") call.push(await work.appAlerts.watch(), told);
    else call.push(data.watchStore(part), told);
  }

  /**
   * The same tools cancel orders and open cases at once, so the AI has changed something only once a task is no longer as it
   * was. `named` is the one that its call names: what others do meanwhile isn't the AI's.
   */
  #watchTasks(source: UiSource, account: string, named: unknown, call: Ended[]): void {
    const runtime = this.#hooks.runtime();
    if (!runtime) return;
    const [before, client] = [waitingTasks(runtime), clientName()];
    const isTheAis = (task: WaitingTask) =>
      task.id === named ||
      (task.created_by === source && task.client === client && !before.some(({ id }) => id === task.id));
    call.push(() => {
      const [was, left] = [before, waitingTasks(runtime)].map((tasks) => tasks.filter(isTheAis));
      if (isDeepStrictEqual(was, left)) return;
      // Its id finds a task on any account.
      const owner = runtime.automations.get([...left, ...was][0].id)?.account ?? account;
      const { data, told } = this.#beginData(runtime, source, owner);
      data.noteTasks(was, left);
      told();
    });
  }

  /** The AI begins a change of an account's data; `told` once it is known what that was. */
  #beginData(runtime: Runtime, source: UiSource, account: string) {
    const work = this.begin(source, !this.#hooks.isOperating(aiKey() ?? ""));
    work.last = this.#shownMs();
    const data =
      work.accounts.get(account) ??
      new AccountChanges(
        runtime,
        account,
        this.#ofAll((one) => one.accounts.get(account)),
      );
    work.accounts.set(account, data);
    const told = () => {
      work.last = this.#shownMs();
      if (!changed(work)) {
        // The AI has undone by itself what the window may still offer.
        if (!changed(standing(work))) this.#hooks.dataChanged(source, false);
        return;
      }
      // It is offered anew, with all that belongs to it.
      if (work.over === "lapsed") work.over = undefined;
      this.#hooks.dataChanged(source, true);
    };
    return { data, work, told };
  }

  async #quietly(work: () => unknown): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#hooks.log("ui: undo data not kept:", error);
    }
  }

  /** This part of all works whose AIs' changes can still be put back. */
  #ofAll<Part>(partOf: (work: Work) => Part | undefined): OfAll<Part> {
    return () =>
      [...this.#works.values()].flatMap((work) => {
        const part = work.over ? undefined : partOf(standing(work));
        return part ? [[this.#hooks.nameOf(work.source, work.client), part] as const] : [];
      });
  }

  #newWork(source: UiSource, last?: Work): Work {
    const now = this.#hooks.now();
    const before = last && !last.over ? standing(last) : undefined;
    // Only the latest can be put back, and what came before it would be kept for good.
    if (before) before.before = undefined;
    const { by } = theCall();
    return {
      source,
      session: by.kind === "ai" ? by.session : undefined,
      client: clientName(),
      talks: new Set(),
      since: now,
      before,
      last: this.#shownMs(),
      settings: new Changes(
        ([key]) => key,
        this.#ofAll(({ settings }) => settings),
      ),
      appAlerts: new AppAlertChanges(
        this.#hooks.askAppAlerts,
        this.#ofAll(({ appAlerts }) => appAlerts),
      ),
      accounts: new Map(),
      chart: [],
    };
  }

  async #chartSnapshot(opening: boolean, waitMs = opening ? OPEN_CHART_MS : SNAPSHOT_MS): Promise<unknown> {
    const asked = this.#hooks.askScreen({ op: "chart_snapshot", opening }, waitMs);
    const answer = await asked.catch(() => undefined);
    return isRecord(answer) ? answer.snap : undefined;
  }

  /** Change by change, the last one first; the window leaves what is no longer as the AI left it. */
  async #putBackChart({ chart }: Work): Promise<PutBack> {
    const back = { done: 0, kept: 0, heirs: [] as string[] };
    for (const change of chart.toReversed()) {
      const { snap, left, at } = change;
      const answer = await this.#hooks.askScreen({ op: "chart_restore", snap, left }, OPEN_CHART_MS);
      chart.splice(chart.indexOf(change), 1);
      for (const [ai, others] of this.#ofAll((work) => work.chart)()) {
        const later = others.find((one) => one.at > at && isDeepStrictEqual(one.snap, left));
        if (!later) continue;
        later.snap = snap;
        back.heirs.push(ai);
      }
      if (isRecord(answer) && answer.restored === true) back.done += 1;
      // The user may have put it back themselves.
      else if (!isDeepStrictEqual(await this.#chartSnapshot(false), change.snap)) back.kept += 1;
    }
    return back;
  }

  #toolSettings(): [ToolSetting, unknown][] {
    const settings = this.#hooks.settings();
    return settings ? TOOL_SETTINGS.map((key) => [key, settings[key]]) : [];
  }

  /** Answers the keys that went back: those which still are as the AI left them. */
  #putBackSettings({ settings }: Work): { done: ToolSetting[]; kept: number; heirs: string[] } {
    const left = new Map(settings.after);
    const now = new Map(this.#toolSettings());
    const old = settings.before.filter(([key]) => now.get(key) === left.get(key));
    const kept = settings.before.filter(([key, value]) => ![left.get(key), value].includes(now.get(key))).length;
    if (old.length > 0) this.#hooks.applySettings(Object.fromEntries(old));
    return { done: old.map(([key]) => key), kept, heirs: settings.clear() };
  }
}
