/*
 * Turns the totals of a performance report into its five sections of figures: returns, money,
 * trades, risk and costs. Each builder takes the same page data, makes a list of labelled values
 * with the formatters or moneyFigures, and gives it to figs, whose result is wrapped by section
 * under a title and a note. An entry can be false where a figure does not apply. The totals arrive
 * ready made; only the size of an average loss against an average win is worked out here. Labels
 * are translated inside the builders, so they follow the language at the time of the call.
 */
import { ct } from "../text/ct.ts";
import { inBrackets, moneyFigures } from "./money-figures.ts";
import { figs, section } from "./page/blocks.ts";
import { fmt, NONE, pct, share, signed } from "./page/format.ts";
import type { Html } from "./page/html.ts";
import type { PerformancePageData } from "./records.ts";

/**
 * The order of this array is the order of the sections on the page.
 */
export const figureSections = (data: PerformancePageData): Html[] =>
  [returns, money, trades, risk, costs].map((figures) => figures(data));

function returns({ overall }: PerformancePageData): Html {
  const list = [
    { label: "Time-weighted", value: pct(overall.time_weighted_return_pct) },
    { label: ct("Profit dibagi modal rata-rata"), value: pct(overall.return_on_average_capital_pct) },
    { label: ct("Profit dibagi total deposit"), value: pct(overall.return_on_deposits_pct) },
  ];
  const note = ct("Tiga cara menghitung persen. Time-weighted tidak terpengaruh kapan deposit masuk.");
  return section("ret", "Return", note, figs(list, "returns"));
}

function money(data: PerformancePageData): Html {
  const { overall, open } = data;
  // A carried balance of 0 and the floating result of an account without open positions are left
  // out of the list, while the other figures stay even when they are 0.
  const { amount, change, outcome } = moneyFigures(data);
  const list = [
    outcome("Net profit", overall.net_profit),
    amount(ct("Total deposit"), overall.total_deposits),
    overall.carried_balance !== 0 && amount(ct("Saldo bawaan (arsip broker)"), overall.carried_balance),
    amount(ct("Total withdraw"), overall.total_withdrawals),
    amount(ct("Modal rata-rata"), overall.average_capital),
    amount(ct("Saldo akhir"), overall.end_balance),
    amount(ct("Equity sekarang"), open.equity),
    open.positions > 0 && change(ct("Floating sekarang"), open.floating),
  ];
  return section("money", ct("Uang di akun"), "", figs(list, "money"));
}

function trades(data: PerformancePageData): Html {
  const { overall } = data;
  // The entry is taken apart in the list so that its unit can be replaced by the drawdown in
  // percent, in brackets. The spread must come before the unit, or it would overwrite it.
  const drawdown = moneyFigures(data).amount(ct("Drawdown terbesar"), overall.max_drawdown);
  const list = [
    { label: ct("Trade ditutup"), value: fmt(overall.closed_trades, 0) },
    { label: "Win rate", value: share(overall.win_rate_pct) },
    { label: "Profit factor", value: fmt(overall.profit_factor) },
    { label: ct("Rata-rata untung"), value: signed(overall.average_win) },
    { label: ct("Rata-rata rugi"), value: signed(overall.average_loss) },
    { label: ct("Trade terbaik"), value: signed(overall.best_trade) },
    { label: ct("Trade terburuk"), value: signed(overall.worst_trade) },
    { ...drawdown, unit: inBrackets(overall.max_drawdown_pct) },
  ];
  return section("trades", ct("Trade"), ct("Hanya trade yang sudah ditutup."), figs(list, "trades"));
}

function risk(data: PerformancePageData): Html {
  const { overall, currency: cur } = data;
  // In here risk means the figures, not this function. The division below is average loss by
  // average win, written as one fraction: with 300 lost in 3 trades and 400 won in 8, it is 300 ×
  // 8 / (400 × 3) = 2, so one loss of 100 takes two wins of 50. Where wins_per_loss is null there
  // is no such number, and testing it first keeps the fraction from dividing by zero trades or
  // zero profit.
  const { risk, wins, losses, gross_profit, gross_loss } = overall;
  // Rounded once: 0.847 is told as 0.85 or 0.8, but 0.85 would become 0.9.
  const perLoss = risk.wins_per_loss === null ? null : (gross_loss * wins) / (gross_profit * losses);
  // What the longest run of losses cost in all; it is shown only if there was such a run.
  const streak = ct("total {amount} {cur}", { amount: signed(risk.longest_losing_streak_amount), cur });
  // The ratio and the number of wins that one loss wipes out come from the same perLoss. Below 1
  // the ratio gets two decimals, as in "1 : 0.85", from 1 on a single one, as in "1 : 2.0"; the
  // wins have one decimal throughout.
  const list = [
    moneyFigures(data).change(ct("Rata-rata per trade"), risk.expectancy),
    {
      label: ct("Rasio untung : rugi"),
      value: perLoss === null ? NONE : `1 : ${fmt(perLoss, perLoss < 1 ? 2 : 1)}`,
      line: payoffNote(overall),
    },
    { label: ct("Satu rugi menghapus"), value: fmt(perLoss, 1), unit: perLoss !== null && ct("kemenangan") },
    { label: ct("Menang beruntun terpanjang"), value: fmt(risk.max_consecutive_wins, 0), unit: ct("trade") },
    {
      label: ct("Rugi beruntun terpanjang"),
      value: fmt(risk.max_consecutive_losses, 0),
      unit: ct("trade"),
      line: risk.max_consecutive_losses > 0 && streak,
    },
    { label: "Recovery factor", value: fmt(risk.recovery_factor), line: ct("net profit dibagi drawdown terbesar") },
    {
      label: "Sharpe ratio",
      value: fmt(risk.sharpe),
      line: ct("dari return harian profit tertutup, disetahunkan; floating tidak terhitung"),
    },
    { label: "Sortino ratio", value: fmt(risk.sortino), line: sortinoNote(overall) },
    {
      label: ct("Trade terburuk dibanding modal"),
      value: share(risk.worst_trade_pct_of_capital),
      line: ct("dari modal rata-rata"),
    },
  ];
  const note = ct("Seberapa besar satu kerugian dibanding kemenangan, dan seberapa stabil hasil harian.");
  return section("risk", ct("Risiko per trade"), note, figs(list, "risk"));
}

type Overall = PerformancePageData["overall"];

/**
 * Losses are asked about first, so an account without any closed trade is told that it has no
 * losing trade yet. Past both checks there is an average on each side to name.
 */
function payoffNote({ wins, losses, average_win, average_loss }: Overall): string {
  if (losses === 0) return ct("belum ada trade rugi");
  if (wins === 0) return ct("belum ada trade untung");
  return ct("rata-rata untung {win}, rugi {loss}", { win: signed(average_win), loss: signed(average_loss) });
}

/** Says why there is no Sortino ratio. If there were days enough for a Sharpe ratio, only a losing day is missing. */
function sortinoNote({ risk, losses }: Overall): string {
  if (risk.sortino !== null) return ct("hanya hari rugi yang dihitung sebagai risiko");
  // With a Sharpe ratio but no Sortino ratio, the days suffice and a losing one is missing. With
  // neither and 3 losing trades, the note says that there are too few days; with neither and no
  // losing trade, it again says that a losing day is missing.
  return ct(risk.sharpe !== null || losses === 0 ? "belum ada hari rugi" : "belum cukup hari untuk dihitung");
}

function costs(data: PerformancePageData): Html {
  const { costs } = data.overall;
  const { change } = moneyFigures(data);
  // The unit after the spread replaces whatever change gave, so the total carries the account's
  // currency.
  const list = [
    { ...change(ct("Total biaya"), costs.total), unit: data.currency },
    change("Swap", costs.swap),
    change(ct("Komisi"), costs.commission),
    change("Fee", costs.fee),
    {
      label: ct("Porsi dari profit sebelum biaya"),
      value: share(costs.share_of_gross_profit_pct),
      line: ct("bagian hasil trading yang habis untuk biaya"),
    },
  ];
  const note = ct("Swap, komisi dan fee yang sudah termasuk di profit. Biaya spread tidak tercatat di history MT5.");
  return section("cost", ct("Biaya trading"), note, figs(list, "costs"));
}
