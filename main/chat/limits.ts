// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the $ is a dollar sign before an amount
import type { ChatSettingsView } from "../../shared/chat.ts";
import { locale, t } from "../../shared/i18n/t.ts";
import type { ChatStore } from "./store.ts";

type Limits = Pick<ChatSettingsView, "dailyLimitUsd" | "monthlyLimitUsd">;
type Spent = Pick<ChatStore, "costToday" | "costThisMonth">;

/**
 * nearLimit compares inclusively: with a limit of 10 the heads-up starts at 8 spent.
 */
const WARN_AT = 0.8;

/**
 * Two fixed decimals, in the locale of the app's language rather than that of the system.
 */
const dollars = (usd: number) => usd.toLocaleString(locale(), { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Why the chat may not go on, once a limit is reached. */
export function overLimit({ dailyLimitUsd: day, monthlyLimitUsd: month }: Limits, spent: Spent): string | undefined {
  // A limit of 0 means no limit. Spending that equals the limit already counts as reached, and
  // where both limits are reached only the daily one is told.
  if (day > 0 && spent.costToday() >= day) {
    return t("Batas biaya harian ${limit} sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan besok.", {
      limit: dollars(day),
    });
  }
  if (month > 0 && spent.costThisMonth() >= month) {
    return t("Batas biaya bulanan ${limit} sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan bulan depan.", {
      limit: dollars(month),
    });
  }
}

/** The heads-up before that. */
export function nearLimit({ dailyLimitUsd: day, monthlyLimitUsd: month }: Limits, spent: Spent): string | undefined {
  // The check for 0 comes first, since it also guards the division. The percentage is rounded and
  // capped: of a limit of 10, a cost of 8.46 gives 85, 9.96 already gives 100, and so does 12.
  const near = (cost: number, limit: number) =>
    limit > 0 &&
    cost / limit >= WARN_AT && { pct: Math.min(100, Math.round((cost / limit) * 100)), limit: dollars(limit) };
  const today = near(spent.costToday(), day);
  const thisMonth = near(spent.costThisMonth(), month);
  const parts = [
    ...(today ? [t("hari ini {pct}% dari batas harian ${limit}", today)] : []),
    ...(thisMonth ? [t("bulan ini {pct}% dari batas bulanan ${limit}", thisMonth)] : []),
  ];
  if (parts.length === 0) return undefined;
  return t("Pemakaian {parts}. Asisten berhenti saat batas tercapai.", { parts: parts.join(", ") });
}
