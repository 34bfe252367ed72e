import { steadyNow } from "../../core/steady-clock.ts";
import { CHANGING_TOOLS, CLOSING_TOOLS, PREVIEW_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import { CH, type Channel } from "../../shared/channels.ts";
import { LOCKED } from "../../shared/pin.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { TeamAlerts } from "./team-alerts.ts";

/**
 * For the lock screen, for the alerts that the window watches, for what it has stored, for a run of closes or of clicks,
 * for an order that was out, and for the programs that print into the terminal panel.
 */
const CHANNELS: ReadonlySet<Channel> = new Set([
  CH.statusGet,
  CH.settingsGet,
  CH.pinState,
  CH.pinUnlock,
  CH.pinBio,
  CH.pinLock,
  CH.pinActive,
  CH.toolCall,
  CH.telegramSend,
  CH.alertsReply,
  CH.hearsRequests,
  CH.termTaken,
  CH.textsGet,
  CH.textsKeep,
  CH.closing,
  CH.clicksWait,
  CH.orderRefused,
  CH.alertFired,
  CH.desktopNote,
  CH.alertsOwed,
]);

/** What alerts read: prices, the lines and scripts that they watch, and the broker's clock. */
const ALERT_TOOLS: ReadonlySet<unknown> = new Set([
  "get_symbol_info",
  "get_candles",
  "get_tick_bars",
  "list_chart_drawings",
  "list_chart_scripts",
  "get_account_summary",
]);

/** What a run of closes calls from its first position to its last. */
const RUN_TOOLS: ReadonlySet<unknown> = new Set([...CLOSING_TOOLS, "get_positions"]);

/** Closes that follow each other within this time belong to one run. */
const NEXT_TRADE_MS = 2000;

/** Refuses a request for now: the window asks again by itself once it is unlocked. */
class LockedError extends Error {
  override readonly name = LOCKED;

  constructor() {
    super("ZUV is locked with a PIN");
  }
}

/**
 * What the main process still does for a locked window. The lock screen only hides the page: whoever gets at the page
 * itself finds nothing here that reads or changes more than the program goes on doing behind the lock.
 */
export class WhileLocked {
  readonly #lock: { readonly isLocked: boolean };
  readonly #texts: () => Promise<Record<string, string>>;
  readonly #now: () => number;
  #alerts: TeamAlerts | undefined;
  #tradesUnderWay = 0;
  #lastTradeAt = Number.NEGATIVE_INFINITY;

  /** `texts` answers what the window keeps in the data folder. */
  constructor(lock: { readonly isLocked: boolean }, texts: () => Promise<Record<string, string>>, now = steadyNow) {
    this.#lock = lock;
    this.#texts = texts;
    this.#now = now;
    this.follow();
  }

  /** The lock has changed. */
  follow(): void {
    this.#alerts = this.#lock.isLocked ? (this.#alerts ?? new TeamAlerts(this.#texts())) : undefined;
  }

  admit(channel: Channel): void {
    if (this.#lock.isLocked && !CHANNELS.has(channel)) throw new LockedError();
  }

  /** A run of closes that its user began before the lock goes on to its end. */
  async tool(name: unknown, args: unknown, call: (args: unknown) => Promise<IpcResult>): Promise<IpcResult> {
    const alertsCase = name === "open_team_case" && (await this.#alerts?.caseFor(args));
    if (alertsCase) return call(alertsCase);
    const isTrading = this.#tradesUnderWay > 0 || this.#now() - this.#lastTradeAt < NEXT_TRADE_MS;
    if (this.#lock.isLocked && !(isTrading && RUN_TOOLS.has(name)) && !ALERT_TOOLS.has(name)) {
      // A change is refused for good: done after the unlocking, it would meet another market.
      if (CHANGING_TOOLS.has(String(name))) return failed(new Refusal([because("locked")]));
      throw new LockedError();
    }
    if (!SENDING_TOOLS.has(String(name)) && !PREVIEW_TOOLS.has(String(name))) return call(args);
    this.#tradesUnderWay += 1;
    try {
      return await call(args);
    } finally {
      this.#tradesUnderWay -= 1;
      this.#lastTradeAt = this.#now();
    }
  }
}
