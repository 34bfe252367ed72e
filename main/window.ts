import { EventEmitter } from "node:events";
import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import type { Messages } from "../desktop/messages.ts";
import type { ColourTheme } from "../desktop/theme.ts";
import { Window } from "../desktop/window.ts";
import type { Switches } from "./switches.ts";

const LOSSES_KEPT_MS = 60_000;
const MAX_RELOADS = 3;
/** How long the page stays at full speed after an AI's last step in it. */
const FULL_SPEED_MS = 35_000;

export interface WindowHooks {
  userData: string;
  messages: Messages;
  theme: ColourTheme;
  switches: Pick<Switches, "hidden" | "capture" | "route">;
  /** Called for each new window, before it loads its page. */
  opening: (window: Window) => void;
  /** The user closes the window; false keeps it. */
  mayClose: (window: Window) => boolean;
  quitting: () => boolean;
  log: (...parts: unknown[]) => void;
}

interface MainWindowEvents {
  /** The page loaded, the first time and after every reload. */
  loaded: [];
  closed: [];
  /** The user closed the last window there was. */
  gone: [];
  minimized: [];
}

/** Whether a window that was lost at these times may come back once more. */
export function mayReload(losses: number[], now: number): boolean {
  losses.push(now);
  while (losses[0] <= now - LOSSES_KEPT_MS) losses.shift();
  return losses.length <= MAX_RELOADS;
}

/** The program's one window: opened, brought back when it is lost, and opened again when it is asked for. */
export class MainWindow extends EventEmitter<MainWindowEvents> {
  readonly #hooks: WindowHooks;
  #window: Window | undefined;
  #slowDown: NodeJS.Timeout | undefined;

  constructor(hooks: WindowHooks) {
    super();
    this.#hooks = hooks;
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
    const { userData, messages, theme, switches, opening } = this.#hooks;
    const window = new Window({
      title: "Zuvara",
      messages,
      theme,
      profile: join(userData, "browser"),
      width: 1180,
      height: 800,
      minWidth: 720,
      minHeight: 520,
      maximized: switches.capture === undefined && !switches.hidden,
      unseen: switches.hidden,
      route: switches.route,
    });
    this.#window = window;
    this.#follow(window);
    opening(window);
    try {
      await window.open();
      if (switches.capture) await window.fullSpeed(true);
    } catch (error) {
      if (this.#window === window) this.#window = undefined;
      throw error;
    }
  }

  async focus(): Promise<void> {
    if (this.#window) await this.#window.show();
    else if (!this.#hooks.quitting()) await this.open();
  }

  reload(): void {
    this.#window?.reload().catch((error) => this.#hooks.log("window not loaded anew:", error));
  }

  /** An AI works in the page, which must draw and answer behind other windows too. */
  async keepAwake(): Promise<void> {
    const window = this.ready;
    if (!window) return;
    clearTimeout(this.#slowDown);
    this.#slowDown = setTimeout(() => {
      if (!this.#hooks.switches.capture) window.fullSpeed(false).catch(() => {});
    }, FULL_SPEED_MS).unref();
    await window.fullSpeed(true);
  }

  #follow(window: Window): void {
    const { userData, mayClose, log } = this.#hooks;
    const losses: number[] = [];
    let lost = false;
    window.on("loaded", () => this.emit("loaded"));
    window.on("minimized", () => this.emit("minimized"));
    window.on("unresponsive", () => log("renderer unresponsive"));
    window.on("responsive", () => log("renderer responsive again"));
    window.on("close", (question) => {
      if (!mayClose(window)) question.hold();
    });
    window.on("lost", (reason, exitCode) => {
      log("renderer gone:", reason, exitCode);
      const line = `${new Date().toISOString()} gone reason=${reason} exit=${exitCode}\n`;
      appendFile(join(userData, "renderer.log"), line).catch(() => {});
      lost = !mayReload(losses, Date.now());
      if (lost) return;
      window.reload().catch((error) => {
        log("renderer not brought back:", error);
        if (window.loading && this.#window === window) this.#window = undefined;
      });
    });
    window.on("closed", () => {
      if (this.#window === window) this.#window = undefined;
      clearTimeout(this.#slowDown);
      this.emit("closed");
      // Orders may wait in this process: only a user who closes the window ends it, a broken browser doesn't.
      if (!lost) this.emit("gone");
    });
  }
}
