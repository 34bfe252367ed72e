import { t } from "../../shared/i18n/t.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import type { Watch } from "../../shared/watch.ts";

/** A relative move below this is none. */
const QUIET_SHARE = 0.0005;

export interface MarketReads {
  /** On a netting account no order of a watch is sent. */
  isNetting(account: string): Promise<boolean>;
  /** Those of the symbols whose market is closed. */
  closed(account: string, symbols: string[]): Promise<string[]>;
  /** Bids; a symbol that can't be read is left out. */
  prices(account: string, symbols: string[]): Promise<Map<string, number>>;
}

/** Tells when a round isn't worth its cost. In doubt it is. */
export class IdleMarket {
  readonly #reads: MarketReads;
  /** Each watch's bids at its last round: a slow drift over skipped rounds adds up. */
  readonly #lastPrices = new Map<number, Map<string, number>>();
  /** Each watch's bids at the last look, after which its round may not have begun. */
  readonly #seen = new Map<number, Map<string, number>>();

  constructor(reads: MarketReads) {
    this.#reads = reads;
  }

  async whySkip({ id, account, config }: Watch, hasTickets: boolean): Promise<string | undefined> {
    const { symbols, skip_closed, skip_quiet } = config;
    if (!account) return undefined;
    if (config.entry === "auto" && !hasTickets && (await this.#reads.isNetting(account).catch(() => false))) {
      return toUser(because("netting_account"));
    }
    if (skip_closed) {
      const closed = await this.#reads.closed(account, symbols).catch((): string[] => []);
      if (symbols.every((symbol) => closed.includes(symbol))) return t("Pasar sedang tutup.");
    }
    const bids = skip_quiet && (await this.#reads.prices(account, symbols).catch(() => undefined));
    if (!bids) return undefined;
    const stood = (symbol: string) => {
      const [before = 0, now = 0] = [this.#lastPrices.get(id)?.get(symbol), bids.get(symbol)];
      return Math.abs(now - before) < before * QUIET_SHARE;
    };
    if (!hasTickets && symbols.every(stood)) return t("Pasar nyaris tidak bergerak sejak putaran terakhir.");
    this.#seen.set(id, bids);
    return undefined;
  }

  /** Its round has begun: the next is measured against what was just seen. */
  asked(watchId: number): void {
    const bids = this.#seen.get(watchId);
    if (bids) this.#lastPrices.set(watchId, bids);
  }
}
