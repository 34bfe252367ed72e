import type { MarginState } from "../../core/analysis/margin-state.ts";
import { maskLogin as maskedAmong } from "../../shared/hidden-numbers.ts";
import { t } from "../../shared/i18n/t.ts";
import type { AccountKind, AccountView } from "../../shared/status.ts";
import type { AccountFigures } from "../base/app-context.ts";
import { formatAmount } from "../base/format.ts";
import { knownAccounts } from "./hidden-numbers.ts";

export const maskLogin = (login: string): string => maskedAmong(login, knownAccounts());

/** For a place that tells the server beside it. */
export const shortName = ({ alias, login }: Pick<AccountView, "alias" | "login">, hidden: boolean): string =>
  alias || (hidden ? maskLogin(login) : login);

/** What the person calls the account; its number is masked while numbers are hidden. */
export const accountName = (
  { alias, login, label }: Pick<AccountView, "alias" | "login" | "label">,
  hidden: boolean,
): string => (hidden ? shortName({ alias, login }, hidden) : label);

export const accountKind = ({ kind, demo }: Pick<AccountView, "kind" | "demo">): AccountKind | undefined =>
  kind ?? (demo ? "demo" : undefined);

/** Two letters of its name, or the end of its number. */
export function accountInitials({ alias, login }: Pick<AccountView, "alias" | "login">): string {
  const words = (alias ?? "").split(/\s+/).filter(Boolean);
  if (words.length === 0) return login.slice(-2);
  return words
    .slice(0, 2)
    .map((word) => [...word][0])
    .join("")
    .toUpperCase();
}

/** The class that sets `--account`, the colour by which the account is known everywhere. */
export const accountColourClass = (account: Pick<AccountView, "color"> | undefined): string =>
  account ? `acct-c${((account.color % 10) + 10) % 10}` : "";

/** Its prices and orders are real: a terminal that has lost its broker only shows what was last known. */
export const hasBroker = ({ online, brokerUp }: Pick<AccountView, "online" | "brokerUp">): boolean =>
  online && brokerUp !== false;

export function accountOnlineState({
  online,
  healthy,
  brokerUp,
}: Pick<AccountView, "online" | "healthy" | "brokerUp">) {
  if (!online) return { text: "Offline", tone: "off" } as const;
  // The terminal's own words, as in the top bar: its figures stand still.
  if (healthy && brokerUp === false) return { text: "Not Connected", tone: "warn" } as const;
  return healthy ? ({ text: "Online", tone: "on" } as const) : ({ text: t("Tidak merespons"), tone: "warn" } as const);
}

/** Undefined while the rate isn't known: an amount in another currency is never passed off as dollars. */
export function toUsdAmount(
  amount: number,
  currency: string,
  usdPerUnit: number | null | undefined,
): number | undefined {
  const unit = currency.toUpperCase();
  if (unit === "USD") return amount;
  if (unit === "USC") return amount / 100;
  return usdPerUnit && usdPerUnit > 0 ? amount * usdPerUnit : undefined;
}

/** Beside an amount in an account's own money. */
export const dollarsText = (usd: number): string =>
  usd > 0 && usd < 0.01 ? `< ${formatAmount(0.01)} USD` : `≈ ${formatAmount(usd)} USD`;

/** The equity of the connected real accounts together; `count` says how many had a rate. */
export function sumUsdEquity(accounts: readonly AccountView[]): { total: number; count: number } {
  const amounts = accounts
    .filter((account) => hasBroker(account) && !account.demo)
    .map(({ last }) => last && toUsdAmount(last.equity, last.currency, last.usd_per_unit))
    .filter((amount) => typeof amount === "number");
  return { total: amounts.reduce((sum, amount) => sum + amount, 0), count: amounts.length };
}

export const freeMarginState = ({
  margin,
  free_margin,
}: Pick<AccountFigures, "margin" | "free_margin">): MarginState => (margin > 0 && free_margin <= 0 ? "danger" : "ok");

/** XAUUSDm and EURUSD.pro are XAUUSD and EURUSD to a reader. */
export const stripSymbolSuffix = (symbol: string): string => symbol.replace(/[a-z.]+$/, "") || symbol;
