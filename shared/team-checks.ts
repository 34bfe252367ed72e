import { type Phrase, t } from "./i18n/t.ts";
import { isFor, toUser } from "./refusals/refusals.ts";
import type { RiskCheck } from "./team.ts";

const NAMES: Record<string, Phrase | undefined> = {
  paused: "Jeda AI",
  daily_loss: "Sisa rugi harian",
  entries: "Jatah entry",
  orders_hour: "Order per jam",
  hours: "Jam trading",
  // Stands among the checks only where it refuses.
  symbols: "Simbol tidak diizinkan",
  lot: "Ukuran lot",
  asked_risk: "Ukuran yang Anda tulis",
  equity_share: "Risiko terhadap ekuitas",
  targets: "Jumlah target",
  reward: "Imbal hasil target pertama",
  price: "Harga terhadap rentang entry",
  same_symbol: "Posisi lain di simbol ini",
  correlation: "Posisi di mata uang yang sama",
  news: "Berita besar selama rencana",
};

/** Whether it found out anything: what nobody can tell stops no plan, but isn't passed either. */
export const isFound = ({ why = [] }: RiskCheck): boolean => !isFor(why, "check_untold", "check_no_calendar");

/** A check of a team's plan, and what was found, in the language of who reads it now. */
export function checkTexts({ id, label = id, value, why }: RiskCheck): { name: string; found: string } {
  const name = NAMES[id];
  return { name: name ? t(name) : label, found: why?.map(toUser).join(" ") ?? value };
}
