import { EventEmitter } from "node:events";
import { holdProgram, powershell } from "./system-program.ts";
import type { Window } from "./window.ts";

interface PowerEvents {
  /** The system has locked its screen. */
  locked: [];
  unlocked: [];
  /** The computer has slept. No system tells every program beforehand, so both are told on waking, one after the other. */
  sleep: [];
  wake: [];
  /** Nobody has touched the computer for a minute; `active` when somebody does again. */
  idle: [];
  active: [];
}

const EVERY = 2000;
/** A busy program is late by seconds at most; a computer that slept, by more. */
const SLEPT = 20_000;

/** The longest time that a timer can wait: 24 days. */
const LONGEST = 2 ** 31 - 1;

const WATCH_IDLE = `(async () => {
  const detector = new IdleDetector();
  const seen = () => detector.userState + " " + detector.screenState;
  await detector.start({ threshold: 60000 });
  globalThis.__nextIdle = (last) => new Promise((done) => {
    if (seen() !== last) done(seen());
    else detector.onchange = () => done(seen());
  });
  return seen();
})()`;

/** What the computer does apart from us. */
export class Power extends EventEmitter<PowerEvents> {
  readonly #clock: NodeJS.Timeout;
  #user = "active";
  #screen = "unlocked";

  constructor() {
    super();
    let last = Date.now();
    this.#clock = setInterval(() => {
      const now = Date.now();
      const slept = now - last > SLEPT;
      last = now;
      if (!slept) return;
      this.emit("sleep");
      this.emit("wake");
    }, EVERY).unref();
  }

  /** Nobody has touched the computer for a minute or more. */
  get idle(): boolean {
    return this.#user === "idle";
  }

  get screenLocked(): boolean {
    return this.#screen === "locked";
  }

  /** The browser knows on every system whether the screen is locked and somebody is there: ask it through the page. */
  watchThrough(window: Window): void {
    window.on("loaded", async () => {
      try {
        let state = String(await window.run(WATCH_IDLE));
        for (;;) {
          this.#saw(state);
          state = String(await window.run(`__nextIdle(${JSON.stringify(state)})`, LONGEST));
        }
      } catch {
        // The page is gone; the next one is asked again.
      }
    });
  }

  stop(): void {
    clearInterval(this.#clock);
  }

  #saw(state: string): void {
    const [user, screen] = state.split(" ");
    if (screen !== this.#screen) this.emit(screen === "locked" ? "locked" : "unlocked");
    if (user !== this.#user) this.emit(user === "idle" ? "idle" : "active");
    this.#user = user;
    this.#screen = screen;
  }
}

const STAY_AWAKE = `
  $member = '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
  $kernel = Add-Type -MemberDefinition $member -Name Kernel -Namespace Power -PassThru
  [void]$kernel::SetThreadExecutionState([uint32]'0x80000001')
  [void][Console]::In.ReadToEnd()`;

function holder(why: string): [program: string, args: string[]] {
  if (process.platform === "win32") return powershell(STAY_AWAKE);
  if (process.platform === "darwin") return ["caffeinate", ["-i", "cat"]];
  return ["systemd-inhibit", ["--what=sleep:idle", `--why=${why}`, "cat"]];
}

/**
 * Keeps the computer from going to sleep by itself (its display may turn off) until the answered function is called or
 * this program ends. `failed` is told when the system doesn't do it.
 */
export function keepAwake(why: string, failed: (reason: string) => void): () => void {
  const [program, args] = holder(why);
  let wanted = true;
  const child = holdProgram(program, args);
  child.once("error", (error) => failed(error.message));
  child.once("exit", (code) => wanted && failed(`${program} ended with code ${code}`));
  return () => {
    wanted = false;
    child.stdin!.end();
  };
}
