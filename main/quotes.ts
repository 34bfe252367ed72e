import type { BridgeServer } from "../core/bridge/server.ts";
import { t } from "../shared/i18n/t.ts";
import { refusedFor, userWords } from "../shared/refusals/refusals.ts";
import type { QuoteWatchResult } from "../shared/status.ts";

interface QuotesHooks {
  /** None without a trading core. */
  bridge: () => Pick<BridgeServer, "isConnected" | "request"> | undefined;
  active: () => string | undefined;
}

/** Every tick of the one symbol that the window shows, from the active account's expert. */
export class Quotes {
  readonly #hooks: QuotesHooks;
  #wanted: string | null = null;
  /** The account whose expert pushes now. */
  #pushing: string | undefined;

  constructor(hooks: QuotesHooks) {
    this.#hooks = hooks;
  }

  /** Null for none. */
  watch(symbol: string | null): Promise<QuoteWatchResult> {
    this.#wanted = symbol;
    return this.#subscribe();
  }

  /** The account's expert is back and knows of no subscription. */
  connected(account: string): void {
    if (this.#wanted !== null && account === this.#hooks.active()) void this.#subscribe();
  }

  /** Another account is active: its expert pushes from now on, after the old one's was told to stop. */
  async move(): Promise<void> {
    const { bridge, active } = this.#hooks;
    const before = this.#pushing;
    if (before !== undefined && before !== active()) {
      this.#pushing = undefined;
      if (bridge()?.isConnected(before))
        await bridge()!
          .request(before, "quotes", { symbol: "" })
          .catch(() => {});
    }
    if (this.#wanted !== null) await this.#subscribe();
  }

  async #subscribe(): Promise<QuoteWatchResult> {
    const bridge = this.#hooks.bridge();
    const account = this.#hooks.active();
    if (!bridge || account === undefined || !bridge.isConnected(account)) {
      return { mode: "poll", reason: t("EA belum terhubung.") };
    }
    const symbol = this.#wanted;
    // Noted before the expert answers: if another account becomes active meanwhile, this expert must be told to stop.
    this.#pushing = symbol === null ? undefined : account;
    try {
      await bridge.request(account, "quotes", { symbol: symbol ?? "" });
      return { mode: "push" };
    } catch (error) {
      const old = refusedFor(error, "command_unknown");
      const text = t("EA versi lama belum bisa mengirim harga setiap tick. Pasang EA terbaru (1.11).");
      return { mode: "poll", reason: old ? text : userWords(error) };
    }
  }
}
