import { sum } from "../core/analysis/sum.ts";
import { t } from "./i18n/t.ts";

/**
 * Why the groups of a period's trades don't add up to its profit, where they don't: a trade's opening was paid for in
 * another period, or the broker has charged what belongs to no trade. Each sum may be half a cent off by its rounding.
 */
export function whyOtherTotal(profit: number, groups: readonly { net_profit: number }[]): string | undefined {
  const difference = Math.abs(sum(groups, ({ net_profit }) => net_profit) - profit);
  if (groups.length === 0 || difference <= 0.005 * (groups.length + 1)) return undefined;
  return t(
    "Jumlahnya berbeda dari profit periode ini: di sana tiap biaya dihitung saat dibebankan, di sini semua biaya trade dihitung saat ditutup.",
  );
}
