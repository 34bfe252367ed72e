import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { requireOnScreen } from "../../core/accounts/on-screen.ts";
import { byAi, callIfAny, lastingName, talkOf } from "../../core/call/call.ts";
import { controlPermissions, type Rules } from "../../core/call/may.ts";
import { onControl } from "../../core/call/operations.ts";
import { openCommand } from "../../core/report/report-file.ts";
import type { AppRequest, Runtime } from "../../core/runtime.ts";
import type { Window } from "../../desktop/window.ts";
import { recordOf } from "../../shared/is-record.ts";
import type { UiSource } from "../../shared/settings.ts";
import type { DesktopNote } from "../notices/notifier.ts";
import type { TelegramStore } from "../notices/telegram.ts";
import type { AskWindow } from "../page/ask-window.ts";
import { type ScreenshotRequest, screenshot } from "../page/screenshots.ts";
import type { AppSettings, SettingsPatch } from "../settings/schema.ts";
import { type NoticeRequest, Notices } from "./actions-notices.ts";
import { settingsRecord, toolPatch } from "./actions-settings.ts";
import { workerInBar } from "./ask-user.ts";
import { whileWanted } from "./caller.ts";
import type { Operators } from "./operators.ts";

/** The same, whichever account the window shows; `ui_state` tells which one that is. */
const OF_NO_ACCOUNT: ReadonlySet<string> = new Set([
  "ui_state",
  "notify",
  "settings_get",
  "settings_set",
  "routine_progress",
]);

const SCREEN_MS = 8000;
const WINDOW_MS = 12_000;
/** Its question to the user, and what came of an order that it sent. */
const ACTING_MS = 100_000;
const PROGRESS_MS = 2000;
const SCREEN_OPENS_MS = 1500;
/** A long history alone may take a minute. */
const FIGURES_MS = 90_000;

export interface WindowHooks {
  version: string;
  userData: string;
  /** The open window with its page loaded. */
  window: () => Window | undefined;
  /** The window's page on paper, in light colours. */
  printPage: () => Promise<Uint8Array>;
  asking: Pick<AskWindow, "ask">;
  /** The page works at full speed for a while, also behind other windows. */
  keepAwake: () => unknown;
  runtime: () => Runtime | undefined;
  rules: () => Rules;
  /** None until they have been read. */
  settings: () => AppSettings | undefined;
  applySettings: (patch: SettingsPatch) => unknown;
  telegram: () => Pick<TelegramStore, "status" | "send"> | undefined;
  showNote: (note: DesktopNote) => void;
  log: (...words: unknown[]) => void;
  now: () => number;
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Carries out what tools ask of the window and the desktop. Whether they may was decided before. */
export class WindowOperations {
  readonly #hooks: WindowHooks;
  readonly #operators: Operators;
  /** For what an operation needs besides, such as to move the chart. Checks whether its caller may do that, too. */
  readonly #port: (request: AppRequest) => Promise<unknown>;
  /** The accounts on which the AI whose call this is has changed what can be put back. */
  readonly #changedOn: () => string[];
  readonly #notices: Notices;
  readonly #own: Record<string, (request: AppRequest) => unknown> = {
    ui_state: () => this.#state(),
    screenshot: (request) =>
      this.#ofItsAccount(
        screenshot(this.#hooks.window(), this.#hooks.asking, request as ScreenshotRequest, (move) =>
          this.#port({ op: "view_set", ...move }),
        ),
      ),
    notify: (request) => this.#notices.send(request as unknown as NoticeRequest),
    export_pdf: ({ label }) => this.#exportPdf(String(label ?? "")),
    settings_get: () => this.#settingsForTools(),
    settings_set: ({ patch }) => this.#changeSettings(recordOf(patch)),
    routine_progress: (request) => this.askScreen(request, PROGRESS_MS),
  };

  constructor(
    hooks: WindowHooks,
    operators: Operators,
    port: (request: AppRequest) => Promise<unknown>,
    changedOn: () => string[],
  ) {
    this.#hooks = hooks;
    this.#operators = operators;
    this.#port = port;
    this.#changedOn = changedOn;
    const { showNote: show, telegram, now } = hooks;
    this.#notices = new Notices({ settings: hooks.settings, show, telegram, now });
  }

  async run(request: AppRequest, source: UiSource | undefined): Promise<unknown> {
    const { op } = request;
    const runtime = this.#hooks.runtime();
    if (runtime && !OF_NO_ACCOUNT.has(op)) requireOnScreen(runtime);
    if (Object.hasOwn(this.#own, op)) return this.#own[op](request);
    if (op.startsWith("ui_")) return this.#screen(request, source);
    return this.askScreen({ ...request, ...(source && { label: this.#bar(source).label }) }, WINDOW_MS);
  }

  /** A routine that the user plays may move the chart, whatever an AI may do. */
  askScreen(request: AppRequest, limitMs: number): Promise<unknown> {
    const by_user = request.routine === true && !byAi();
    const what = request.op.startsWith("view_") ? "chart" : "screen";
    // A call that is taken back may be so from outside of it.
    const call = callIfAny();
    const [who, talk, account] = call ? [lastingName(), talkOf(), call.account?.key] : [];
    return this.#hooks.asking.ask("chart", what, { ...request, by_user, who, talk, account }, limitMs);
  }

  /** Tells the user in the window's AI bar. Nobody waits for it. */
  tell(source: UiSource, note: { line?: string; undo?: boolean; hold?: string; undone?: string; over?: true }): void {
    const accounts = note.undo && this.#changedOn();
    this.askScreen({ op: "ui_note", ...this.#bar(source), ...note, accounts }, 3000).catch(() => {});
  }

  #settingsForTools() {
    return settingsRecord(this.#hooks.settings(), this.#hooks.runtime());
  }

  /** How the AI bar shows whose work it is. */
  #bar(source: UiSource | undefined) {
    return {
      ...(source ? workerInBar(source, this.#hooks.userData) : { by: "app", label: "ZUV" }),
      cursor: this.#hooks.settings()?.aiCursor ?? "full",
    };
  }

  async #screen(request: AppRequest, source: UiSource | undefined): Promise<unknown> {
    const { op, timeout_s } = request;
    // The window itself holds back the clicks that this AI may not make.
    const perms = source && controlPermissions(this.#hooks.rules());
    const asked = { ...request, ...this.#bar(source), ...(perms && { perms }) };
    if (op === "ui_wait") {
      const seconds = Math.min(30, Math.max(0.2, Number(timeout_s) || 10));
      return this.askScreen(asked, seconds * 1000 + 4000);
    }
    if (!onControl(op)) return this.askScreen(asked, SCREEN_MS);
    this.#hooks.keepAwake();
    if (!source) return this.askScreen(asked, ACTING_MS);

    const { log } = this.#hooks;
    const ask = this.askScreen.bind(this);
    try {
      const answer = await this.#operators.operate(() => whileWanted(ask, asked, ACTING_MS));
      log("ui:", source, op, JSON.stringify(answer)?.slice(0, 200));
      return answer;
    } catch (error) {
      log("ui:", source, op, "refused:", (error as Error).message.slice(0, 160));
      throw error;
    }
  }

  async #state() {
    const { window, runtime, settings, version } = this.#hooks;
    const screen = recordOf(await this.askScreen({ op: "ui" }, SCREEN_MS));
    const now = settings();
    return {
      ...screen,
      theme: now?.theme ?? "light",
      language: now?.language ?? "id",
      mode: now?.dryRun === false ? "LIVE" : "DRY_RUN",
      terminal_orders: now?.terminalOrders ?? "auto",
      ai_trading_paused: runtime()?.aiPause() ?? false,
      active_account: runtime()?.active ?? null,
      accounts_connected: runtime()?.bridge.accounts.length ?? 0,
      window_focused: (await window()?.run("document.hasFocus()")) === true,
      app_version: version,
    };
  }

  #changeSettings(patch: Record<string, unknown>) {
    const changes = toolPatch(patch);
    if (!this.#hooks.settings()) throw new Error("the app is not ready yet");
    this.#hooks.applySettings(changes);
    const changed = Object.keys(patch).filter((key) => patch[key] !== undefined && patch[key] !== null);
    return { changed, ...this.#settingsForTools() };
  }

  /** While the page is being drawn, its user may go to another account. */
  async #ofItsAccount<Picture>(drawn: Promise<Picture>): Promise<Picture> {
    const picture = await drawn;
    const runtime = this.#hooks.runtime();
    if (runtime) requireOnScreen(runtime);
    return picture;
  }

  async #exportPdf(label: string) {
    const { window, runtime, printPage, log, now } = this.#hooks;
    if (!window()) throw new Error("the app window is closed; open ZUV and try again");
    const folder = runtime()?.cfg.reportsDir;
    if (!folder) throw new Error("the reports folder is not set");
    await this.askScreen({ op: "open_screen", screen: "analytic" }, WINDOW_MS);
    await wait(SCREEN_OPENS_MS);
    const pdf = await this.askScreen({ op: "analytic_anew" }, FIGURES_MS)
      .then(() => this.#ofItsAccount(printPage()))
      .finally(() => this.askScreen({ op: "analytic_printed" }, WINDOW_MS).catch((error) => log("Analytic:", error)));
    await mkdir(folder, { recursive: true });
    const name = label.replace(/[^\w-]+/g, "-").slice(0, 40) || "ZUV";
    const time = new Date(now()).toISOString().slice(0, 19).replace(/[T:]/g, "-");
    const file = join(folder, `Analytic-${name}-${time}.pdf`);
    await writeFile(file, pdf);
    log(`export_report: ${file} (${pdf.length} bytes)`);
    return { file, bytes: pdf.length, open_with: openCommand(file) };
  }
}
