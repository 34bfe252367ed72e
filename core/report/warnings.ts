/*
 * Words warnings for report pages. A reason's code is looked up in a table of longer phrases; a
 * code that isn't there falls back to `toUser`, the general wording.
 */
import type { LowCapitalDay } from "../../shared/refusals/figures.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { ct } from "../text/ct.ts";
import type { CorePhrase } from "../text/en/index.ts";
import { fmt, signed } from "./page/format.ts";

/**
 * Keys are reason codes, but typed as plain strings: a misspelled one compiles and quietly gets
 * the general wording.
 */
const ON_PAGES: Partial<Record<string, CorePhrase>> = {
  history_incomplete:
    "Saldo hasil hitungan history tidak sama dengan saldo akun. Kemungkinan terminal belum memuat seluruh history (MT5: tab History, klik kanan, All History) atau broker mengarsipkan deal lama. Angka di laporan ini bisa meleset.",
  history_partial:
    "Laporan ini hanya memakai sebagian history. Persentase dihitung dari saldo di awal rentang, yang ditelusuri mundur dari saldo sekarang.",
  low_capital_days:
    "Beberapa hari tidak ikut dalam persentase karena modalnya saat itu di bawah 5% dari modal rata-rata; profitnya tetap dihitung. {days}",
  deals_archived:
    "Broker mengarsipkan deal lama. Saldo bawaan dari deal yang diarsipkan dihitung sebagai modal awal, dan trade sebelum pengarsipan tidak ada di laporan ini.",
  broker_credit:
    "Akun memiliki kredit/bonus dari broker; kredit itu dihitung sebagai modal untuk persentase, tetapi bukan bagian dari saldo.",
  no_deals: "Tidak ada deal.",
};

/** Words a warning for a report page, which says more about some than the window has room for. */
export function pageWarning(warning: Reason): string {
  const phrase = ON_PAGES[warning.code];
  if (!phrase) return toUser(warning);
  // The facts are cast, not checked. Reasons without `days` get an empty list, which joins to an
  // empty text; of these phrases, only `low_capital_days` has a place for it.
  const { days = [] } = warning.facts as { days?: readonly LowCapitalDay[] };
  return ct(phrase, { days: days.map(lowCapitalDay).join("; ") });
}

/**
 * Profit shows its sign because it is a result; capital is a plain amount. Several days are joined
 * with semicolons, as each already contains a comma.
 */
const lowCapitalDay = ({ day, profit, capital }: LowCapitalDay): string =>
  ct("{day}: profit {profit}, modal {capital}", { day, profit: signed(profit), capital: fmt(capital) });
