/*
 * Builds the texts that go beside computed figures and lot sizes, each in three wordings under ai,
 * id and en. A wording is either a template whose {placeholders} carry the names of the facts, or
 * a function that receives those facts and returns the sentence, and one reason may mix the two.
 * Functions do the work where a list must be joined or an amount goes through money or number.
 * Since placeholders and facts are tied by name, a renamed fact has to be renamed in all three
 * wordings. Nothing is calculated here beyond choosing how a loss is written.
 */
import { money, number, wording } from "./wording.ts";

/** A day whose percentage would mean nothing, since next to nothing was on the account. */
export interface LowCapitalDay {
  /**
   * Goes into the sentence exactly as it stands, so whoever fills it decides how the day reads.
   */
  day: string;
  /**
   * Carries no currency, and the sentence made from it names none. A losing day is a negative
   * number: -40 reads as "profit -40".
   */
  profit: number;
  /**
   * Told beside the profit so that the reader sees why a percentage would mislead: a profit of 30
   * on a capital of 2 would be 1500%.
   */
  capital: number;
}

/**
 * Puts the account's own currency first and the USD amount in brackets after it. On a USD account
 * both are the same money, so only the loss is told and own is ignored. The comparison is made in
 * upper case, so "usd" takes that branch too. Any other code, such as EUR with own 11.6 and loss
 * 12.5, shows both amounts, with the code written as it was given.
 */
const inBoth = ({ loss, own, currency }: { loss: number; own: number; currency: string }): string =>
  currency.toUpperCase() === "USD" ? `${money(loss)} USD` : `${money(own)} ${currency} (${money(loss)} USD)`;

/** What has to be told beside figures, and refuses nothing. */
export const FIGURE_REASONS = {
  history_partial: wording({
    ai: "Only part of the history was requested: percentages are relative to the balance at the start of the range, worked back from the balance now.",
    id: "Hanya sebagian history yang dihitung, jadi persentase memakai saldo di awal rentang ini.",
    en: "Only part of the history is counted, so the percentages are of the balance at the start of this range.",
  }),
  history_incomplete: wording({
    ai: "Balance rebuilt from the history does not match the account balance: the terminal may not hold the full history (in MT5: History tab > right click > All History), or the broker archived old deals. Profit, trades and percentages may be off.",
    id: "Saldo hasil hitungan history tidak sama dengan saldo akun. History di terminal mungkin belum lengkap (MT5: tab History, klik kanan, All History), jadi angka-angka ini bisa meleset.",
    en: "The balance worked out from the history differs from the account's. The terminal's history may be incomplete (MT5: History tab, right-click, All History), so these figures may be off.",
  }),
  period_incomplete: wording({
    ai: "The terminal may not hold all deals of this period: its profit, trades and balances can be wrong. In MT5: History tab > right click > All History, then ask again.",
    id: "Deal periode ini mungkin tidak lengkap di terminal, jadi profit, trade, dan saldonya bisa salah. Di MT5, buka tab History, klik kanan, pilih All History, lalu buat laporan ini lagi.",
    en: "The terminal may not hold all deals of this period, so its profit, trades and balances can be wrong. In MT5, open the History tab, right-click, choose All History, then make this report again.",
  }),
  closes_unread: wording({
    ai: "MT5 was not connected: positions that closed, and commissions, may be missing here. Ask again once it is connected.",
    id: "MT5 tidak tersambung saat rapor ini dibuat, jadi posisi yang tertutup dan biayanya mungkin belum lengkap di sini. Buat lagi setelah MT5 tersambung.",
    en: "MT5 was not connected when this report was made, so closed positions and their costs may be missing here. Make it again once MT5 is connected.",
  }),
  low_capital_days: wording<{ days: readonly LowCapitalDay[] }>({
    // Only this wording names the days; the other two state the rule and use no facts. Two days
    // are parted by a semicolon, as in "profit 30 on capital 2; ... profit -1 on capital 3". An
    // empty list would leave nothing after the colon, so the reason needs at least one day.
    ai: ({ days }) =>
      `Left out of the percentages (capital under 5% of the average): ${days
        .map(({ day, profit, capital }) => `${day} profit ${profit} on capital ${capital}`)
        .join("; ")}. Their profit is still counted.`,
    id: "Masa saat modal di bawah 5% dari rata-rata tidak ikut dihitung dalam persentase.",
    en: "The days with less than 5% of the average capital are left out of the percentages.",
  }),
  deals_archived: wording<{ balance: number }>({
    ai: "The broker archived older deals: {balance} is the balance carried over from them. It is counted as starting capital, and trades from before the archive are not in this report.",
    id: "Broker sudah mengarsipkan deal lama: saldo {balance} dari periode itu dianggap modal awal, dan trade sebelum arsip tidak ikut dihitung.",
    en: "The broker has archived older deals: their balance of {balance} counts as starting capital, and trades from before the archive are not counted.",
  }),
  broker_credit: wording<{ credit: number }>({
    ai: "The account holds {credit} of broker credit / bonus; it is counted as capital for the percentages but is not part of the balance.",
    id: "Akun ini memegang kredit broker {credit}, yang bukan uang Anda sendiri.",
    en: "This account holds {credit} of broker credit, which is not your own money.",
  }),
  no_deals: wording({
    ai: "No deals found.",
    id: "Tidak ada deal.",
    en: "There are no deals.",
  }),
  /** `own`: the loss in the account's currency, in which a lot's loss is told; the risk is typed in USD. */
  minimum_lot_risks_more: wording<{ least: number; loss: number; own: number; currency: string }>({
    ai: "The risk is too small for this stop: even the minimum lot {least} loses {loss} USD.",
    // The facts are passed on whole because inBoth picks loss, own and currency from them and
    // leaves the lot alone. The lot is a size and not an amount of money, hence number and not
    // money.
    id: (facts) =>
      `Risiko terlalu kecil untuk stop ini: lot terkecil ${number(facts.least)} pun rugi ${inBoth(facts)}.`,
    // Shares inBoth with the Indonesian wording, so both give the same amounts in the same order.
    // The ai wording has the USD loss only.
    en: (facts) =>
      `The risk is too small for this stop: even the smallest lot, ${number(facts.least)}, loses ${inBoth(facts)}.`,
  }),
  stop_price_unused: wording<{ given: number; stop: number }>({
    ai: "Sized for a stop at {stop}, by sl_distance. With the stop at {given} this lot loses another amount.",
    id: "Dihitung untuk stop di {stop}, bukan di {given}.",
    en: "Worked out for a stop at {stop}, not at {given}.",
  }),
  risk_cut_to_limit: wording<{ asked: number; most: number }>({
    ai: "Sized for {most} USD, not {asked}: that is the limit of risk per order.",
    id: "Dihitung untuk risiko {most} USD, bukan {asked} USD: itu batas risiko per order.",
    en: "Worked out for {most} USD of risk, not {asked} USD: that is the limit per order.",
  }),
  commission_on_top: wording<{ commission: number; currency: string }>({
    ai: "The broker's commission comes on top of the loss at the stop: {commission} {currency}, as last charged.",
    // The amount is already in the currency named beside it; nothing is converted here.
    id: ({ commission, currency }) =>
      `Di luar itu ada komisi: ${money(commission)} ${currency}, seperti terakhir kali.`,
    // The commission is told apart and never added to the loss here: a stop that loses 50 with 7
    // of commission costs 57 in all.
    en: ({ commission, currency }) => `Commission comes on top: ${money(commission)} ${currency}, as last charged.`,
  }),
  lot_cut_to_limit: wording<{ wanted: number; most: number }>({
    ai: "The risk would pay for {wanted} lot, but the limit is {most} lot per order.",
    id: "Risiko ini cukup untuk {wanted} lot, tetapi batasnya {most} lot per order.",
    en: "The risk would pay for {wanted} lot, but the limit is {most} lot per order.",
  }),
  lot_limit_below_least: wording<{ most: number; least: number }>({
    ai: "The limit of {most} lot per order is below the symbol's smallest lot, {least}: no order of it can be sent.",
    id: "Batas {most} lot per order di bawah lot terkecil simbol ini, {least}. Dengan batas itu tidak ada order yang bisa dikirim.",
    en: "The limit of {most} lot per order is below this symbol's smallest lot, {least}. With that limit no order can be sent.",
  }),
};
