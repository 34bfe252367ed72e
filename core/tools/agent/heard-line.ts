import type { TradingAccount } from "../../accounts/trading-account.ts";
import type { BridgeServer } from "../../bridge/server.ts";
import { steadyNow } from "../../steady-clock.ts";

/** A shorter gap is one between two looks. */
const SHORT_MS = 1000;

/** Whether a wait hears of its account: its expert may leave for a while, or the terminal may lose its broker. */
export class HeardLine {
  readonly #bridge: BridgeServer;
  readonly #account: string;
  readonly #begun = steadyNow();
  #lostAt: number | undefined;
  #gap: number | undefined;
  #deafMs = 0;

  constructor(bridge: BridgeServer, account: string) {
    this.#bridge = bridge;
    this.#account = account;
  }

  look(): void {
    const now = steadyNow();
    if (!this.#bridge.isHealthy(this.#account) || this.#bridge.brokerUp(this.#account) === false) {
      const silentMs = 1000 * (this.#bridge.heartbeatAgeSec(this.#account) ?? 0);
      this.#lostAt ??= Math.max(this.#begun, now - silentMs);
      return;
    }
    if (this.#lostAt === undefined) return;
    this.#deafMs += now - this.#lostAt;
    this.#gap ??= this.#lostAt;
    this.#lostAt = undefined;
  }

  /** Since when, by the steady clock, the price may have gone anywhere unheard; told once, when the line is back. */
  takeGap(): number | undefined {
    if (this.#lostAt !== undefined) return undefined;
    const since = this.#gap;
    this.#gap = undefined;
    return since;
  }

  /** What a wait of so many seconds can say that has heard of nothing. */
  heard(waitedS: number): string {
    if (this.#deafMs < SHORT_MS) return "Nothing happened.";
    const [deaf, all] = [this.#deafMs / 1000, waitedS].map(Math.round);
    return `Nothing was heard for ${deaf} of these ${all} seconds, as MT5 was away or not connected to the broker's server: what happened then may still be missing here.`;
  }
}

/** The highest and lowest bids of each whole second since then, by the steady clock. Older experts tell none. */
export async function bidsSince({ broker }: TradingAccount, symbol: string, since: number): Promise<number[]> {
  const passed = (steadyNow() - since) / 1000;
  const [{ server_time: now }, seconds] = await Promise.all([
    broker.getAccount(),
    broker.getTickBars(symbol, "S", 1, Math.ceil(passed) + 1).catch(() => []),
  ]);
  return seconds.filter(({ time }) => time >= now + 1 - passed).flatMap(({ high, low }) => [high, low]);
}
