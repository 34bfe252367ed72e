import { EventEmitter, once } from "node:events";
import { BrowserProcess } from "./browser-process.ts";
import type { Messages } from "./messages.ts";
import { openLink, openMail } from "./opening.ts";
import { ORIGIN } from "./page-files.ts";
import type { Session } from "./pipe.ts";
import { watchPulse } from "./pulse.ts";
import type { ColourTheme } from "./theme.ts";

interface WindowOptions {
  /** The first title (the page's own title follows), and the name under which the browser remembers the bounds. */
  title: string;
  messages: Messages;
  theme?: ColourTheme;
  /** The browser's folder, used by this window alone. */
  profile: string;
  /** The browser that a setting names. */
  browser?: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  /** Opens over the whole screen. */
  maximized?: boolean;
  /** Never on the screen, all else the same. */
  unseen?: boolean;
  /** The page's hash. */
  route?: string;
  log?: (...parts: unknown[]) => void;
}

interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

interface PictureOptions {
  /** In page units; the whole page when not given. */
  rect?: Rect;
  /** In pixels; a wider picture is scaled down. */
  maxWidth?: number;
  format?: "png" | "jpeg";
  /** 0 to 100, JPEG only. */
  quality?: number;
}

interface Picture {
  data: Buffer;
  width: number;
  height: number;
}

/** Asks whether the window may close; `hold` keeps it open. */
export interface CloseQuestion {
  hold(): void;
}

interface WindowEvents {
  /** The page has finished loading, the first time and after every reload. */
  loaded: [];
  close: [question: CloseQuestion];
  /** The user has the browser load the page anew; `hold` keeps the page as it is. */
  reload: [question: CloseQuestion];
  /** With `fault` when the window was lost and not brought back; otherwise its user or we closed it. */
  closed: [fault: boolean];
  /** The page's process or the whole browser is gone; `reload` brings it back. */
  lost: [reason: string, exitCode: number];
  unresponsive: [];
  responsive: [];
  minimized: [];
  /** The user pressed the key by which programs are ended on a Mac. */
  quit: [];
}

/** A script can open only https addresses outside the window; the user's own press also http and mailto. */
function handOut(address: string, pressed: boolean): void {
  if (address.startsWith("https://") || (pressed && address.startsWith("http://"))) void openLink(address);
  else if (pressed && address.startsWith("mailto:")) void openMail(address);
}

/** One window, carried by a browser process of its own. */
export class Window extends EventEmitter<WindowEvents> {
  readonly #options: WindowOptions;
  #starting: Promise<BrowserProcess> | undefined;
  #browser: BrowserProcess | undefined;
  #loading = true;
  #closing = false;
  #closed = false;
  /** What became of the page: a crashed or hung one takes no orders, but can be led to load anew. */
  #health: "well" | "hung" | "crashed" = "well";
  /** The page is loading anew: the browser's question about leaving it doesn't mean that the user closes the window. */
  #leaving = false;
  /** It does so by the browser's own "Reload", and not by ours or the page's. */
  #reloading = false;
  #minimized = false;
  #fullSpeed = false;
  #resized: NodeJS.Timeout | undefined;
  #endPulse: (() => void) | undefined;

  constructor(options: WindowOptions) {
    super();
    this.#options = options;
    const follow = () => void this.#showColours().catch(() => {});
    options.theme?.on("changed", follow);
    this.once("closed", () => options.theme?.off("changed", follow));
  }

  get loading(): boolean {
    return this.#loading;
  }

  get closed(): boolean {
    return this.#closed;
  }

  /** The page's process is gone, and nobody has loaded it anew. */
  get crashed(): boolean {
    return this.#health === "crashed";
  }

  get minimized(): boolean {
    return this.#minimized;
  }

  /** For the services that work through the page. */
  get page(): Session {
    if (!this.#browser) throw new Error("The window is closed.");
    return this.#browser.page;
  }

  /** Starts the browser and loads the page; resolves when it has loaded. */
  async open(): Promise<void> {
    const { browser: program, ...options } = this.#options;
    this.#health = "well";
    this.#starting = BrowserProcess.start({ ...options, program });
    const browser = await this.#starting;
    this.#browser = browser;
    void browser.ended.then(({ code, signal }) => this.#ended(browser, code, signal));
    try {
      await this.#prepare(browser);
      browser.pipe.starting = false;
    } catch (error) {
      // Left running, this browser would keep the next one out of the profile folder.
      if (this.#browser === browser) {
        this.#browser = undefined;
        await browser.end();
      }
      throw error;
    }
  }

  async #prepare(browser: BrowserProcess): Promise<void> {
    const { page, pipe, target } = browser;
    if (this.#options.maximized) await this.setState("maximized");
    await this.#options.messages.connect(page, target, (what, value) => this.#told(what, value));
    page.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type === "beforeunload") this.#askBeforeClosing(page);
    });
    page.on("Page.frameRequestedNavigation", ({ frameId }) => {
      if (frameId === target) this.#leaving = true;
    });
    // The browser's own "Reload", in the menu of the title bar, comes without a navigation request.
    page.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (frameId !== target || !navigationType.startsWith("reload")) return;
      this.#reloading = !this.#leaving;
      this.#leaving = true;
    });
    page.on("Page.frameStartedLoading", ({ frameId }) => {
      if (frameId === target) this.#loading = true;
    });
    page.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === target && this.#health !== "crashed") this.#loading = false;
    });
    page.on("Page.frameResized", () => this.#keepMinimum());
    pipe.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId !== target) return;
      this.#health = "crashed";
      this.#loading = true;
      this.emit("lost", status, errorCode);
    });
    pipe.on("Target.targetDestroyed", ({ targetId }) => {
      // Unseen, and on macOS, a browser runs on after its window has closed.
      if (targetId === target) void browser.end();
    });
    await pipe.send("Browser.setDownloadBehavior", { behavior: "deny" });
    // These are granted for our own services; every other permission of the page is refused without a question.
    const permissions = ["notifications", "clipboardReadWrite", "clipboardSanitizedWrite", "idleDetection"];
    await pipe.send("Browser.grantPermissions", { origin: ORIGIN, permissions });
    await this.#showColours();
    await this.#load(browser);
    await page.send("Page.resetNavigationHistory");
    this.#endPulse = watchPulse(
      async (limit) => this.#loading || page.send("Runtime.evaluate", { expression: "1" }, limit),
      (hung) => {
        if (this.#health !== "crashed") this.#health = hung ? "hung" : "well";
        this.emit(hung ? "unresponsive" : "responsive");
      },
    );
  }

  /** Loads the page anew. Called while "lost" is told, it brings back a window whose whole browser is gone. */
  async reload(): Promise<void> {
    if (this.#closing || this.#closed) return;
    if (this.#browser) return this.#load(this.#browser, this.#health === "well" && !this.#loading);
    try {
      await this.open();
    } catch (error) {
      this.#closed = true;
      this.emit("closed", true);
      throw error;
    }
  }

  /** Closes without a question. */
  async close(): Promise<void> {
    this.#closing = true;
    const browser = this.#browser ?? (await this.#starting?.catch(() => undefined));
    await browser?.end();
  }

  /** Brings the window before those of other programs, out of the task bar as large as it was. */
  async show(): Promise<void> {
    await this.page.send("Page.bringToFront");
    this.#noteMinimized(false);
  }

  /** The nearest to hiding that a browser window has: it is minimised, and its page works on. */
  hide(): Promise<void> {
    return this.setState("minimized");
  }

  async state(): Promise<WindowState> {
    return (await this.#bounds()).windowState;
  }

  async setState(state: WindowState): Promise<void> {
    const present = await this.state();
    if (present === state) return;
    // The browser changes directly between two special states only from maximised to minimised.
    const straight = present === "normal" || (present === "maximized" && state === "minimized");
    if (!straight) await this.#setBounds({ windowState: "normal" });
    if (state !== "normal") await this.#setBounds({ windowState: state });
    this.#noteMinimized(state === "minimized");
  }

  /** The size of the page, in page units. */
  async pageSize(): Promise<{ width: number; height: number; zoom: number }> {
    const { cssLayoutViewport, cssVisualViewport } = await this.page.send("Page.getLayoutMetrics");
    const { clientWidth: width, clientHeight: height } = cssLayoutViewport;
    return { width, height, zoom: cssVisualViewport.zoom ?? 1 };
  }

  /** Runs a script in the page as if the user had just clicked there; answers its value, waiting for a promise. */
  async run(script: string, timeLimit?: number): Promise<unknown> {
    const how = { awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await this.page.send(
      "Runtime.evaluate",
      { expression: script, ...how },
      timeLimit,
    );
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails;
      throw new Error(String(exception?.description ?? exception?.value ?? text).split("\n    at ")[0]);
    }
    return result.value;
  }

  async picture({ rect, maxWidth, format = "png", quality }: PictureOptions = {}): Promise<Picture> {
    const ratio = (await this.run("devicePixelRatio")) as number;
    const size = await this.pageSize();
    const area = rect ?? { x: 0, y: 0, width: size.width, height: size.height };
    const pixels = area.width * ratio;
    const scale = maxWidth && pixels > maxWidth ? maxWidth / pixels : 1;
    // The browser cuts in units of the window, which the user's zoom doesn't change.
    const [x, y, width, height] = [area.x, area.y, area.width, area.height].map((side) => side * size.zoom);
    const clip = { x, y, width, height, scale };
    const shot = () => this.page.send("Page.captureScreenshot", { format, quality, clip });
    // In a minimised window every other screenshot call is never answered, so a second one follows at once.
    const shots = [shot()];
    if (this.#minimized) {
      await new Promise((resolve) => setTimeout(resolve, 60));
      shots.push(shot());
    }
    const { data } = await Promise.any(shots).catch((all: AggregateError) => Promise.reject(all.errors[0]));
    return {
      data: Buffer.from(data, "base64"),
      width: Math.round(pixels * scale),
      height: Math.round(area.height * ratio * scale),
    };
  }

  /** The page as PDF: A4, with its backgrounds, and margins of half an inch. */
  async pdf(): Promise<Buffer> {
    const margins = { marginTop: 0.5, marginBottom: 0.5, marginLeft: 0.5, marginRight: 0.5 };
    const paper = { paperWidth: 8.27, paperHeight: 11.69, printBackground: true };
    const { data } = await this.page.send("Page.printToPDF", { ...paper, ...margins }, 60_000);
    return Buffer.from(data, "base64");
  }

  /** On: the page draws and answers at full speed also when minimised or covered, as if it had the focus. */
  async fullSpeed(on: boolean): Promise<void> {
    this.#fullSpeed = on;
    await this.page.send("Emulation.setFocusEmulationEnabled", { enabled: on });
  }

  /** For what a page may only do while its window has the focus. */
  async asFocused<T>(work: () => Promise<T>): Promise<T> {
    const { page } = this;
    await page.send("Emulation.setFocusEmulationEnabled", { enabled: true });
    try {
      return await work();
    } finally {
      if (!this.#fullSpeed) await page.send("Emulation.setFocusEmulationEnabled", { enabled: false }).catch(() => {});
    }
  }

  async #showColours(): Promise<void> {
    const colours = this.#options.theme?.colours ?? "system";
    const features = [{ name: "prefers-color-scheme", value: colours === "system" ? "" : colours }];
    await this.#browser?.page.send("Emulation.setEmulatedMedia", { features });
  }

  /** `inPlace` keeps the route that is shown. A page that hung or crashed starts over: that route may be the cause. */
  async #load(browser: BrowserProcess, inPlace = false): Promise<void> {
    const { page } = browser;
    this.#loading = true;
    this.#leaving = true;
    if (this.#health === "hung") await page.send("Runtime.terminateExecution");
    if (this.#health !== "crashed") await this.#options.messages.renew(page);
    const loaded = once(this, "loaded");
    const route = this.#options.route ? `#${this.#options.route}` : "";
    await (inPlace ? page.send("Page.reload") : page.send("Page.navigate", { url: `${ORIGIN}/${route}` }));
    await Promise.race([loaded, browser.ended]);
  }

  #loaded(): void {
    this.#loading = false;
    this.#leaving = false;
    this.#reloading = false;
    this.#health = "well";
    // The browser asks before closing only where the user has touched the page, and this counts as a touch.
    this.run("0").catch(() => {});
    this.#showColours().catch(() => {});
    this.#keepMinimum();
    this.emit("loaded");
  }

  #bounds() {
    return this.#call("Browser.getWindowForTarget").then((reply) => reply.bounds);
  }

  async #setBounds(bounds: object): Promise<void> {
    const { windowId } = await this.#call("Browser.getWindowForTarget");
    await this.#browser!.pipe.send("Browser.setWindowBounds", { windowId, bounds });
  }

  #call(method: string) {
    if (!this.#browser) throw new Error("The window is closed.");
    return this.#browser.pipe.send(method, { targetId: this.#browser.target });
  }

  #told(what: string, value: unknown): void {
    if ((what === "link" || what === "pressed link") && typeof value === "string") handOut(value, what !== "link");
    if (what === "loaded") this.#loaded();
    if (what === "quit") this.emit("quit");
    if (what === "visible") {
      this.state().then(
        (state) => this.#noteMinimized(state === "minimized"),
        () => {},
      );
    }
  }

  #noteMinimized(minimized: boolean): void {
    if (minimized === this.#minimized) return;
    this.#minimized = minimized;
    if (minimized) this.emit("minimized");
  }

  #askBeforeClosing(page: Session): void {
    let accept = true;
    const question = { hold: () => (accept = false) };
    if (!this.#leaving) this.emit("close", question);
    else if (this.#reloading) this.emit("reload", question);
    this.#leaving = false;
    this.#reloading = false;
    page.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
  }

  /** A browser's window takes no smallest size, so one that was made smaller grows back. */
  #keepMinimum(): void {
    clearTimeout(this.#resized);
    this.#resized = setTimeout(() => void this.#growToMinimum().catch(() => {}), 300).unref();
  }

  async #growToMinimum(): Promise<void> {
    const { minWidth = 0, minHeight = 0 } = this.#options;
    const { width, height, windowState } = await this.#bounds();
    if (windowState !== "normal" || (width >= minWidth && height >= minHeight)) return;
    await this.#setBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  #ended(browser: BrowserProcess, code: number | null, signal: string | null): void {
    this.#options.messages.disconnect(browser.page);
    // The window's start had failed and given this browser up; its caller has the reason.
    if (this.#browser !== browser) return;
    this.#endPulse?.();
    clearTimeout(this.#resized);
    this.#browser = undefined;
    this.#starting = undefined;
    this.#loading = true;
    const fault = !this.#closing && code !== 0;
    if (fault) this.emit("lost", signal ?? "the browser ended", code ?? -1);
    // A listener of "lost" has already begun to reload the window.
    if (this.#starting !== undefined) return;
    this.#closed = true;
    this.emit("closed", fault);
  }
}
