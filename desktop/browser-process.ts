import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdirSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { findBrowser } from "./browser.ts";
import { Pipe, type Session } from "./pipe.ts";
import { endTree } from "./processes.ts";

interface BrowserOptions {
  /** The window's first title; the browser remembers the window's place by it, so it stays the same for ever. */
  title: string;
  /** The browser's own folder for this window. */
  profile: string;
  /** The browser that a setting names; without it, one is looked for. */
  program?: string;
  width: number;
  height: number;
  /** No window on the screen, all else the same. */
  unseen?: boolean;
  log?: (...parts: unknown[]) => void;
}

const FLAGS = [
  "--remote-debugging-pipe",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-breakpad",
  "--disable-quic",
  "--metrics-recording-only",
  "--disable-search-engine-choice-screen",
  "--hide-crash-restore-bubble",
  "--disable-session-crashed-bubble",
  "--password-store=basic",
  "--use-mock-keychain",
  "--disable-features=Translate,AutofillServerCommunication,MediaRouter,OptimizationHints,GlobalMediaControls,CalculateNativeWinOcclusion,msForceBrowserSignIn",
  // Fields for a time or a date are written as the page's language has it, not as the system's.
  "--enable-features=LangAttributeAwareFormControlUI",
  // On Windows the browser may start itself anew, without the pipe to us: Edge for its compatibility settings, every
  // one when an administrator started it.
  "--edge-skip-compat-layer-relaunch",
  "--do-not-de-elevate",
  // Otherwise the browser writes the page's storage once in minutes, and its crash or a power cut takes the last alerts.
  "--enable-aggressive-domstorage-flushing",
  // Alerts and prices are watched while the window is minimised or covered.
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  // The browser's own calls home end at a closed port; our pages never leave the machine anyway.
  "--proxy-server=127.0.0.1:9",
  "--proxy-bypass-list=<-loopback>",
];

/** Read by the browser at its first start only: no flag keeps it from offering to save passwords. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  browser: { check_default_browser: false },
};

/** The browser's exit code. */
const PROFILE_IN_USE = 21;

/**
 * A folder that was copied while a browser ran on it names the computer it came from, and no browser starts there. Here
 * nobody else's can run on it: each folder of ours has a lock that lets one program in.
 */
function removeForeignLock(profile: string): void {
  const lock = join(profile, "SingletonLock");
  let owner: string;
  try {
    owner = readlinkSync(lock);
  } catch {
    // There is no lock, as always on Windows.
    return;
  }
  if (owner.slice(0, owner.lastIndexOf("-")) !== hostname()) rmSync(lock, { force: true });
}

/** Answers whether this is the profile's first start. */
function prepareProfile(profile: string): boolean {
  removeForeignLock(profile);
  // Left by the last run; whoever waits for the port must not read the old one.
  rmSync(join(profile, "DevToolsActivePort"), { force: true });
  const file = join(profile, "Default", "Preferences");
  if (existsSync(file)) return false;
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(PREFERENCES));
  return true;
}

/** One running browser with one window of ours, whose first page is attached and still blank. */
export class BrowserProcess {
  readonly pipe: Pipe;
  /** With code 0 when the user or we closed it. */
  readonly ended: Promise<{ code: number | null; signal: string | null }>;
  page!: Session;
  /** The page's target, which is also the id of its main frame. */
  target!: string;
  readonly #child: ChildProcess;
  #asked = false;

  private constructor(child: ChildProcess, slow: (ms: number) => void) {
    this.#child = child;
    this.pipe = new Pipe(child, { slow });
    this.ended = new Promise((resolve) => {
      child.once("exit", (code, signal) => {
        this.pipe.close();
        resolve(this.#asked ? { code: 0, signal: null } : { code, signal });
      });
    });
  }

  static async start(options: BrowserOptions): Promise<BrowserProcess> {
    const program = findBrowser(options.program);
    if (!program) {
      const named = options.program || process.env.ZUV_BROWSER;
      if (named) throw new Error(`The window needs a browser, and there is none at ${named}.`);
      throw new Error("The window needs Microsoft Edge, Google Chrome or Chromium: install one of them.");
    }
    const firstStart = prepareProfile(options.profile);
    const page = `<title>${options.title}</title><meta name=color-scheme content="light dark">`;
    const args = [...FLAGS, `--user-data-dir=${options.profile}`, `--app=data:text/html,${page}`];
    if (process.platform === "linux") args.push(`--class=${options.title}`);
    if (process.getuid?.() === 0) args.push("--no-sandbox");
    const unseen = options.unseen || process.env.ZUV_HEADLESS === "1";
    if (unseen) args.push("--headless=new");
    // Later starts take the place that the window had last.
    if (firstStart || unseen) args.push(`--window-size=${options.width},${options.height}`);
    if (process.env.ZUV_TEST_PORT === "1") args.push("--remote-debugging-port=0");

    // In a group of its own: Ctrl+C goes to all of ours, and a browser that a signal ends loses the page's last writes.
    // It still ends with us, when its pipe closes. On Windows, Ctrl+C doesn't reach a program without a console.
    const detached = process.platform !== "win32";
    const child = spawn(program, args, { stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"], detached });
    let said = "";
    child.stderr!.on("data", (chunk: Buffer) => {
      said = (said + chunk).slice(-2000);
    });
    const failed = new Promise<never>((_, reject) => {
      const tell = (why: string) => reject(new Error(`The browser ${program} did not start: ${why}`));
      child.once("error", (error) => tell(error.message));
      child.once("exit", (code) => {
        // Another browser runs on the folder: ours handed its window over to that one, or could not.
        if (code === 0 || code === PROFILE_IN_USE)
          tell(`another one already runs on the folder ${options.profile}. End that one first.`);
        else tell(`it ended with code ${code}. ${said.trim()}`);
      });
    });
    const browser = new BrowserProcess(child, (ms) =>
      options.log?.(
        `still waiting for the window: the browser ${program} has not answered for ${Math.round(ms / 1000)} s. The computer is busy, or a policy of it forbids programs to drive the browser.`,
      ),
    );
    try {
      await Promise.race([browser.#attach(), failed]);
    } catch (error) {
      // If the browser ended, its exit says more than the call that failed with it, and comes a moment later.
      const why = await Promise.race([failed.catch((reason) => reason), wait(500, error)]);
      void endTree(child);
      throw why;
    }
    failed.catch(() => {});
    return browser;
  }

  /** Ends the browser as if the user had closed it, and by force when it doesn't listen. */
  async end(): Promise<void> {
    this.#asked = true;
    const force = setTimeout(() => endTree(this.#child), 3000);
    this.pipe.send("Browser.close").catch(() => {});
    await this.ended;
    clearTimeout(force);
  }

  #attach(): Promise<void> {
    const autoAttach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    return new Promise((resolve, reject) => {
      this.pipe.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
        const session = this.pipe.session(sessionId);
        const go = () => session.send("Runtime.runIfWaitingForDebugger");
        if (targetInfo.type === "page" && !this.page) {
          this.page = session;
          this.target = targetInfo.targetId;
          go()
            .then(() => session.send("Target.setAutoAttach", autoAttach))
            .then(() => resolve(), reject);
        } else if (targetInfo.type === "page" || targetInfo.url.startsWith("devtools:")) {
          // A second page is not wanted, nor the developer tools ("Inspect" in a text field's menu): their console reaches our
          // page. The opener hangs until it runs: let it run, then close it.
          go().catch(() => {});
          this.pipe.send("Target.closeTarget", { targetId: targetInfo.targetId }).catch(() => {});
        } else {
          go().catch(() => {});
        }
      });
      this.pipe.send("Target.setAutoAttach", autoAttach).catch(reject);
      this.pipe.send("Target.setDiscoverTargets", { discover: true }).catch(reject);
    });
  }
}
