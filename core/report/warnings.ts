import { ct } from "../text/ct.ts";
import type { CorePhrase } from "../text/en/index.ts";
import { fmt, signed } from "./page/format.ts";

const BY_FIRST_WORDS: Record<string, CorePhrase> = {
  "Balance rebuilt":
    "Saldo hasil hitungan history tidak sama dengan saldo akun. Kemungkinan terminal belum memuat seluruh history (MT5: tab History, klik kanan, All History) atau broker mengarsipkan deal lama. Persentase bisa meleset.",
  "Only part":
    "Laporan ini hanya memakai sebagian history. Persentase dihitung dari saldo di awal rentang, yang ditelusuri mundur dari saldo sekarang.",
  "Left out":
    "Beberapa hari tidak ikut dalam persentase karena modalnya saat itu di bawah 5% dari modal rata-rata; profitnya tetap dihitung. {days}",
  "The broker archived":
    "Broker mengarsipkan deal lama. Saldo bawaan dari deal yang diarsipkan dihitung sebagai modal awal, dan trade sebelum pengarsipan tidak ada di laporan ini.",
  "The account holds":
    "Akun memiliki kredit/bonus dari broker; kredit itu dihitung sebagai modal untuk persentase, tetapi bukan bagian dari saldo.",
  "No deals": "Tidak ada deal.",
};

/** Tools warn in English; a page warns in its own language. */
export function translateWarning(warning: string): string {
  const known = Object.entries(BY_FIRST_WORDS).find(([words]) => warning.startsWith(words));
  if (!known) return warning;
  return ct(known[1], { days: lowCapitalDays(warning) });
}

const lowCapitalDays = (warning: string): string =>
  [...warning.matchAll(/(\S+) profit (\S+) on capital ([^\s;]+)(?=;|\. Their)/g)]
    .map(([, day, profit, capital]) =>
      ct("{day}: profit {profit}, modal {capital}", {
        day,
        profit: signed(Number(profit)),
        capital: fmt(Number(capital)),
      }),
    )
    .join("; ");
