import type { Broker } from "./broker.ts";
/** How many units of an account's currency make one USD; nothing while no symbol has shown it. */
export declare function unitsPerUsd(currency: string): number | undefined;
export declare function toUsd(amount: number, currency: string): number | undefined;
/** Names the symbol that showed the rate. */
export declare function usdRateSource(currency: string): string | undefined;
/**
 * Answers what is known and, where that is old or missing, learns the rate in the background: reading an account never
 * waits for a row of symbols, which takes long while the market is closed.
 */
export declare function learnUsdRate(broker: Broker, currency: string): number | undefined;
interface IdrRate {
  /** Absent when the rate is the user's own setting. */
  at?: number;
  /** Rupiah for one USD. */
  rate: number;
  source: string;
}
/** From the terminal's own USD/IDR symbol, else the `usdIdrRate` setting (0: none). */
export declare function usdIdrRate(broker: Broker, fallback?: number): Promise<IdrRate | undefined>;
/** What a report page needs to show amounts in USD and rupiah beside the account's currency. */
interface FxInfo {
  currency: string;
  usd_per_unit: number | null;
  idr_per_usd: number | null;
  idr_source: string | null;
  idr_time: string | null;
}
export declare function fxInfo(broker: Broker, currency: string, fallbackIdr?: number): Promise<FxInfo>;
