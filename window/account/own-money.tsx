import type { ReactNode } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { AccountSnapshot } from "../../shared/status.ts";
import { useAccount, useApp } from "../base/app-context.ts";
import { formatAmount } from "../base/format.ts";
import { dollarsText, toUsdAmount } from "./account.ts";

type Money = Pick<AccountSnapshot, "equity" | "currency" | "usd_per_unit">;

/**
 * Beside a field that takes the account's own money: what it is in dollars, which all other fields take. `of`: another
 * account than the active one.
 */
export function useInDollars(of?: Money | null): (own: number | undefined) => string | undefined {
  const { active } = useApp();
  const { data } = useAccount();
  const account = of ?? data ?? active?.last;
  return (own) => {
    if (!account || account.currency.toUpperCase() === "USD" || !own) return undefined;
    const usd = toUsdAmount(own, account.currency, account.usd_per_unit);
    return usd === undefined ? undefined : dollarsText(usd);
  };
}

/**
 * Beside a field that takes dollars: what they are in the account's own money, and whether it has that much. `of`: another
 * account than the active one.
 */
export function useOwnMoney(of?: Money | null): (usd: number | undefined) => ReactNode {
  const { active } = useApp();
  const { data } = useAccount();
  const account = of ?? data ?? active?.last;
  return (usd) => {
    const perUnit = account && toUsdAmount(1, account.currency, account.usd_per_unit);
    if (!perUnit || !usd || !(usd > 0)) return undefined;
    const money = (amount: number) => `${formatAmount(amount)} ${account.currency}`;
    const own = usd / perUnit;
    const isUsd = account.currency.toUpperCase() === "USD";
    if (own <= account.equity) return isUsd ? undefined : `≈ ${money(own)}`;
    const whole = t("Lebih dari seluruh isi akun ({equity}).", { equity: money(account.equity) });
    return (
      <>
        {!isUsd && `≈ ${money(own)}. `}
        <b className="warn">{whole}</b>
      </>
    );
  };
}
