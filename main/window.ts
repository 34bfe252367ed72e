import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import { Messages } from "../desktop/messages.ts";
import { Power } from "../desktop/power.ts";
import { ColourTheme } from "../desktop/theme.ts";
import { type CloseQuestion, Window } from "../desktop/window.ts";
import type { Language } from "../shared/settings.ts";
import { PAGE_API } from "./page/api.ts";
import type { Switches } from "./switches.ts";

const LOSSES_KEPT_MS = 60_000;
const MAX_RELOADS = 3;
/** How long the page stays at full speed after an AI's last step in it. */
const FULL_SPEED_MS = 35_000;

interface MainWindowOptions {
  userData: string;
  /** The folder that the program runs from. */
  program: string;
  switches: Switches;
  /** Asked at each loading of the page, which waits for it. */
  language: () => Promise<Language>;
  log: (...parts: unknown[]) => void;
}

interface MainWindowEvents {
  /** A new page begins to load: whatever belonged to the one before it, such as terminal tabs, has lost its owner. */
  page: [];
  /** The user closes the window; `hold` keeps it open. */
  close: [question: CloseQuestion];
  /** The user has the browser load the page anew; `hold` keeps the page as it is. */
  reload: [question: CloseQuestion];
  closed: [];
  /** The page has finished loading. */
  loaded: [];
  /** The window was closed by its user. Orders may wait in this process: a broken browser doesn't end it. */
  gone: [];
  minimized: [];
  /** The user ends the program from within the window. */
  quit: [];
}

/** Whether a window that was lost at these times may come back once more. */
export function mayReload(losses: number[], now: number): boolean {
  losses.push(now);
  while (losses[0] <= now - LOSSES_KEPT_MS) losses.shift();
  return losses.length <= MAX_RELOADS;
}

/** The program's one window: opened, brought back when it is lost, and opened again when it is asked for. */
export class MainWindow extends EventEmitter<MainWindowEvents> {
  readonly theme = new ColourTheme();
  readonly power = new Power();
  readonly messages: Messages;
  /** The built page and all that it loads. */
  readonly pageFolder: string;
  /** Its browser remembered nothing as the program began. */
  readonly isNew: boolean;
  readonly #profile: string;
  readonly #options: MainWindowOptions;
  #window: Window | undefined;
  #slowDown: NodeJS.Timeout | undefined;

  constructor(options: MainWindowOptions) {
    super();
    this.#options = options;
    const { userData, program, language, log } = options;
    this.#profile = join(userData, "browser");
    this.isNew = !existsSync(this.#profile);
    this.pageFolder = join(program, "window");
    this.messages = new Messages({
      folder: this.pageFolder,
      global: "zuv",
      api: PAGE_API,
      start: language,
      begins: () => this.emit("page"),
      log,
    });
  }

  /** None while it is closed. */
  get current(): Window | undefined {
    return this.#window;
  }

  /** For what can only be done in an open window with its page loaded. */
  get ready(): Window | undefined {
    return this.#window?.loading ? undefined : this.#window;
  }

  async open(): Promise<void> {
    const { switches } = this.#options;
    const { messages, theme } = this;
    const window = new Window({
      title: "Zuvara",
      messages,
      theme,
      profile: this.#profile,
      width: 1180,
      height: 800,
      minWidth: 720,
      minHeight: 520,
      maximized: switches.capture === undefined && !switches.hidden,
      unseen: switches.hidden,
      route: switches.route,
      log: this.#options.log,
    });
    this.#window = window;
    this.#follow(window);
    this.power.watchThrough(window);
    try {
      await window.open();
      if (switches.capture) await window.fullSpeed(true);
    } catch (error) {
      if (this.#window === window) this.#window = undefined;
      throw error;
    }
  }

  /** Brings the window to the front, anew when it was closed or has crashed too often to come back by itself. */
  async focus(): Promise<void> {
    if (!this.#window) return this.open();
    if (this.#window.crashed) await this.#window.reload();
    await this.#window.show();
  }

  reload(): void {
    this.#window?.reload().catch((error) => this.#options.log("window not loaded anew:", error));
  }

  /** An AI works in the page, which must draw and answer behind other windows too. */
  async keepAwake(): Promise<void> {
    const window = this.ready;
    if (!window) return;
    clearTimeout(this.#slowDown);
    this.#slowDown = setTimeout(() => {
      if (!this.#options.switches.capture) window.fullSpeed(false).catch(() => {});
    }, FULL_SPEED_MS).unref();
    await window.fullSpeed(true);
  }

  #follow(window: Window): void {
    const { userData, log } = this.#options;
    const losses: number[] = [];
    window.on("loaded", () => this.emit("loaded"));
    window.on("minimized", () => this.emit("minimized"));
    window.on("quit", () => this.emit("quit"));
    window.on("unresponsive", () => log("renderer unresponsive"));
    window.on("responsive", () => log("renderer responsive again"));
    window.on("close", (question) => this.emit("close", question));
    window.on("reload", (question) => this.emit("reload", question));
    window.on("lost", (reason, exitCode) => {
      log("renderer gone:", reason, exitCode);
      const line = `${new Date().toISOString()} gone reason=${reason} exit=${exitCode}\n`;
      appendFile(join(userData, "renderer.log"), line).catch(() => {});
      if (!mayReload(losses, Date.now())) return;
      window.reload().then(
        () => log("renderer is back"),
        (error) => log("renderer not brought back:", error),
      );
    });
    window.on("closed", (fault) => {
      if (this.#window === window) this.#window = undefined;
      clearTimeout(this.#slowDown);
      this.emit("closed");
      if (!fault) this.emit("gone");
    });
  }
}
