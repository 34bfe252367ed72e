import { isDeepStrictEqual } from "node:util";
import { callIfAny, going } from "../../core/call/call.ts";
import type { AppRequest, Runtime } from "../../core/runtime.ts";
import { type AlertKeeper, alertsMeantBy } from "../../core/tools/alerts.ts";
import { DATA_TOOLS } from "../../core/tools/rights.ts";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { isRecord } from "../../shared/is-record.ts";
import type { UiSource } from "../../shared/settings.ts";
import { type ToolRegistry, wrapTools } from "../mcp/wrap-tools.ts";
import type { AppSettings, SettingsPatch } from "../settings/schema.ts";
import { AccountChanges, type DataStore } from "./undo-account.ts";
import { AppAlertChanges, type AskAppAlerts } from "./undo-app-alerts.ts";
import { Changes } from "./undo-changes.ts";

/** A change this soon after the AI's last one continues its work. Later the AI's bar is gone, and what it offered stays. */
const GOES_ON_MS = 30_000;
const SNAPSHOT_MS = 1500;
/** The window may have to open the chart's screen first. */
const OPEN_CHART_MS = 12_000;
const KEEP_SENDS = 500;

/** The settings that an AI may change. */
const TOOL_SETTINGS = ["theme", "language", "priceRefreshMs", "closeSound", "notifications"] as const;
type ToolSetting = (typeof TOOL_SETTINGS)[number];

/** What the undo put back. */
export interface UndoReport {
  settings: string[];
  chart: boolean;
  data: number;
  /** Orders that the AI sent meanwhile: these stay. */
  trades: number;
  /** Its conditional orders that still wait: these stay, too, and are sent once their price comes. */
  waiting: number;
  /** Why the rest could not be put back. It waits for the next undo. */
  failed: string[];
}

interface UndoHooks {
  runtime: () => Runtime | undefined;
  settings: () => AppSettings | undefined;
  applySettings: (patch: SettingsPatch) => unknown;
  askScreen: (request: AppRequest, limitMs: number) => Promise<unknown>;
  askAppAlerts: AskAppAlerts;
  /** The AI whose operation of the window runs now. */
  operating: () => UiSource | undefined;
  /** The AI's data write has ended and left something that can be put back. */
  dataChanged: (source: UiSource) => void;
  log: (...words: unknown[]) => void;
  now: () => number;
}

type Ended = () => unknown;

/** All that one AI changed in one go. */
interface Work {
  source: UiSource;
  /** Of its latest call: the chat has one for its whole answer to a question, however long it thinks in between. */
  signal?: AbortSignal;
  since: number;
  last: number;
  settings: Changes<[ToolSetting, unknown]>;
  appAlerts: AppAlertChanges;
  accounts: Map<string, AccountChanges>;
  /** The chart right before each of the AI's changes, and as that left it; the window alone can read them. */
  chart: { snap: unknown; left: unknown }[];
}

interface Followed<T> {
  operate: () => Promise<T>;
  /** Given for an operation that may change the chart: tells by its answer whether it did. */
  chart?: (answer: T) => boolean;
  /** It opens the chart's screen where another one is shown. */
  opensChart: boolean;
  /** May change the window's price alerts. */
  alerts: boolean;
}

const changed = ({ settings, appAlerts, accounts, chart }: Work): boolean =>
  settings.size > 0 || appAlerts.size > 0 || chart.length > 0 || [...accounts.values()].some(({ size }) => size);

/**
 * Keeps what the latest AI changed in the window and in the user's data, so that the user can put it back at one press.
 * Only that: what the user or anyone else made or changed stays, whenever it was.
 */
export class AiUndo {
  readonly #hooks: UndoHooks;
  #work: Work | undefined;
  /** Each operation waits for those before it: a press must not overtake the value that it is to send off. */
  #noted: Promise<unknown> = Promise.resolve();
  #sends: { source: string; at: number }[] = [];

  constructor(hooks: UndoHooks) {
    this.#hooks = hooks;
  }

  /** Whether this AI's latest work can be put back. */
  holds(source: UiSource): boolean {
    return this.#work?.source === source && changed(this.#work);
  }

  /** An AI begins a change: in its present work, or in a new one when this is a fresh start. */
  begin(source: UiSource, fresh: boolean): Work {
    const call = callIfAny();
    // What a click sets off has a call of its own, and belongs to the click's work.
    const signal = call?.by.kind === "ai" && call.by.click ? undefined : call?.signal;
    const isSameCall = signal !== undefined && signal === this.#work?.signal;
    const isSoon = !fresh || this.#hooks.now() - (this.#work?.last ?? 0) < GOES_ON_MS;
    // To its user, each question in the chat is a piece of work of its own, however soon it follows.
    const asksAnew = source === "chat" && signal !== undefined && !isSameCall;
    const goesOn = isSameCall || (isSoon && !asksAnew);
    if (!goesOn || this.#work?.source !== source) this.#work = this.#newWork(source);
    this.#work.signal = signal ?? this.#work.signal;
    return this.#work;
  }

  /** Follows an operation of the window, which may change settings, price alerts or the chart. */
  follow<T>(work: Work, { chart, opensChart, alerts, operate }: Followed<T>): Promise<T> {
    const noted = this.#noted.then(async () => ({
      snap: chart && (await this.#chartSnapshot(opensChart)),
      alertsEnded: alerts ? await work.appAlerts.watch() : undefined,
      before: this.#toolSettings(),
    }));
    const followed = async () => {
      const { snap, alertsEnded, before } = await noted;
      try {
        const answer = await operate();
        // The window gets more time to answer: it is drawing the change, which can't be undone without this snapshot.
        const left = snap && chart?.(answer) && (await this.#chartSnapshot(false, OPEN_CHART_MS));
        if (left && !isDeepStrictEqual(snap, left)) work.chart.push({ snap, left });
        return answer;
      } finally {
        work.settings.note(before, this.#toolSettings());
        await alertsEnded?.();
        work.last = this.#hooks.now();
      }
    };
    const done = followed();
    // The next operation waits for one on the chart, or each would be taken for what both changed. It never waits for a
    // click, which may itself set off operations.
    this.#noted = (opensChart ? done : noted).catch(() => {});
    return done;
  }

  /** Told by the gate right before an AI's tool runs. Never fails: the tool's work doesn't hang on its undo. */
  async noteDataWrite(source: UiSource, tool: string, account: string, args: Record<string, unknown>): Promise<void> {
    const part = DATA_TOOLS.get(tool);
    const call = callIfAny()?.atEnd;
    if (!part || !account || !call) return;
    await this.#quietly(() => this.#watchWrite(source, part === "alerts" ? alertsMeantBy(args) : part, account, call));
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

  /** An AI sent an order for real. Its conditional orders are known from where they are kept. */
  sent(source: UiSource, at: number): void {
    this.#sends = [...this.#sends, { source, at }].slice(-KEEP_SENDS);
  }

  async undo(): Promise<UndoReport> {
    const work = this.#work;
    if (!work || !changed(work)) throw new Error(t("Tidak ada yang bisa dikembalikan."));
    const { source, accounts, appAlerts } = work;
    const { log } = this.#hooks;
    const failed: string[] = [];
    /** One part that fails keeps no other from going back. */
    const putBack = async (part: string, work: () => Promise<number | boolean>) => {
      try {
        return Number(await work());
      } catch (error) {
        log(`ui: undo of ${part} failed: ${errorText(error)}`);
        failed.push(errorText(error));
        return 0;
      }
    };
    const chart = (await putBack("the chart", () => this.#putBackChart(work))) > 0;
    let data = 0;
    for (const [account, changes] of accounts) data += await putBack(`data (${account})`, () => changes.putBack());
    data += await putBack("price alerts", () => appAlerts.putBack());
    // Last, for another language loads the window's page anew.
    const settings = this.#putBackSettings(work);
    const { trades, waiting } = this.#ordersOf(work);
    const report = { settings, chart, data, trades, waiting, failed };
    const left = `trades-left=${trades} waiting=${waiting}`;
    log(`ui: undo by the user (${source}): ${settings} chart=${report.chart} data=${data} ${left}`);
    // All of it was changed by others since, and stays.
    if (!chart && data + settings.length + failed.length === 0) throw new Error(t("Tidak ada yang bisa dikembalikan."));
    return report;
  }

  /** An AI often orders first and then draws or sets an alert for it: to its user that is one piece of work. */
  #ordersOf({ source, since }: Work): Pick<UndoReport, "trades" | "waiting"> {
    const from = since - GOES_ON_MS;
    const sends = this.#sends.filter((send) => send.source === source && send.at >= from);
    const set = (this.#hooks.runtime()?.automations.list("conditional") ?? []).filter(
      ({ created_by, created_at }) => created_by === source && Date.parse(created_at) >= from,
    );
    const left = set.filter(({ status, data }) => ["triggered", "sent"].includes(status) || data.fate === "unknown");
    return { trades: sends.length + left.length, waiting: set.filter(({ status }) => status === "pending").length };
  }

  async #watchWrite(source: UiSource, part: DataStore | AlertKeeper, account: string, call: Ended[]): Promise<void> {
    const runtime = this.#hooks.runtime();
    if (!runtime) return;
    const work = this.begin(source, !this.#hooks.operating());
    work.last = this.#hooks.now();
    const data = work.accounts.get(account) ?? new AccountChanges(runtime, account);
    work.accounts.set(account, data);
    const told = () => {
      work.last = this.#hooks.now();
      if (changed(work)) this.#hooks.dataChanged(source);
    };
    if (part === "drawings")
      call.push(
        data.watchDrawings(() => callIfAny()?.atEnd === call),
        told,
      );
    else if (part === "expert") call.push(await data.watchAlerts(), told);
    // The window moves an expert's copies of its alerts by itself, then and when these go back.
    else if (part === "window") call.push(await work.appAlerts.watch(), told);
    else call.push(data.watchStore(part), told);
  }

  async #quietly(work: () => unknown): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.#hooks.log("ui: undo data not kept:", error);
    }
  }

  #newWork(source: UiSource): Work {
    const now = this.#hooks.now();
    return {
      source,
      since: now,
      last: now,
      settings: new Changes(([key]) => key),
      appAlerts: new AppAlertChanges(this.#hooks.askAppAlerts),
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
  async #putBackChart({ chart }: Work): Promise<boolean> {
    let restored = false;
    for (const change of chart.toReversed()) {
      const answer = await this.#hooks.askScreen({ op: "chart_restore", ...change }, OPEN_CHART_MS);
      chart.splice(chart.indexOf(change), 1);
      restored ||= isRecord(answer) && answer.restored === true;
    }
    return restored;
  }

  #toolSettings(): [ToolSetting, unknown][] {
    const settings = this.#hooks.settings();
    return settings ? TOOL_SETTINGS.map((key) => [key, settings[key]]) : [];
  }

  /** Answers the keys that went back: those which still are as the AI left them. */
  #putBackSettings({ settings }: Work): ToolSetting[] {
    const left = new Map(settings.after);
    const now = new Map(this.#toolSettings());
    const old = settings.before.filter(([key]) => now.get(key) === left.get(key));
    if (old.length > 0) this.#hooks.applySettings(Object.fromEntries(old));
    settings.clear();
    return old.map(([key]) => key);
  }
}
