/*
 * Lists the reports that can be made, and ties each to the tool call that writes its page and to
 * the one option, if any, that the person may choose for it. A caller hands `make` an account key
 * and the whole set of options, and each kind picks out what its tool needs. The answer tells the
 * file and what the page is about, and `madeName` turns that into the name the report is listed
 * under.
 */
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { ToolFailure } from "../base/data/tools.ts";
import { joined } from "../base/joined.ts";
import { periodText } from "../figures/texts.ts";

export interface ReportOptions {
  symbol: string;
  /**
   * Counted back from the running week: 0 is this week, 1 the last one. `monthsAgo` counts the
   * same way.
   */
  weeksAgo: number;
  monthsAgo: number;
}

interface Written {
  file: string;
  /** What it is about, where that was chosen. */
  month?: string;
  week?: { from: string };
  symbol?: string;
}

export interface ReportKind {
  id: string;
  name: Phrase;
  holds: Phrase;
  /** What the person may choose for it. */
  option?: keyof ReportOptions;
  /** Has its page written. */
  make(account: string | undefined, options: ReportOptions): Promise<ToolFailure | { ok: true; data: Written }>;
}

/** As it is listed: of the same kind there may be several. `whose` names its account. */
export function madeName({ name }: Pick<ReportKind, "name">, { month, week, symbol }: Written, whose?: string): string {
  // A month goes before a week. Of the week's start only the date is kept: "2026-12-28T00:00:00Z"
  // is cut to "2026-12-28" and reads "28 Des 2026".
  const period = month ?? week?.from.slice(0, 10);
  // The symbol is named only where there is no period.
  return joined(", ", t(name), period ? periodText(period) : symbol, whose);
}

export const REPORT_KINDS: readonly ReportKind[] = [
  {
    id: "weekly",
    name: "Review mingguan",
    holds: "Profit per hari, per simbol dan per sesi, trade terbaik dan terburuk, plus catatan jurnal minggu itu.",
    option: "weeksAgo",
    make: (account, { weeksAgo }) => callTool("render_weekly_review", { weeks_ago: weeksAgo, account }),
  },
  {
    id: "statement",
    name: "Statement bulanan",
    holds: "Saldo awal dan akhir, deposit, penarikan, profit per hari, dan hasil per simbol dalam satu bulan.",
    option: "monthsAgo",
    make: (account, { monthsAgo }) => callTool("render_monthly_statement", { months_ago: monthsAgo, account }),
  },
  {
    id: "performance",
    name: "Performa",
    holds: "Grafik profit per bulan sejak akun dibuka, win rate, dan drawdown.",
    make: (account) => callTool("render_performance_report", { period: "monthly", account }),
  },
  {
    id: "breakdown",
    name: "Rincian hasil",
    holds: "Hasil dipecah per simbol, arah, sesi, hari, dan jam.",
    make: (account) => callTool("render_breakdown_report", { by: "symbol", account }),
  },
  {
    id: "risk",
    name: "Risiko akun",
    holds: "Kurva equity, stress test kalau harga bergerak melawan posisi, dan jarak ke stop out.",
    make: (account) => callTool("render_risk_report", { account }),
  },
  {
    id: "grid",
    name: "Analisa grid",
    holds: "Posisi bertumpuk pada satu simbol: rata-rata harga, break even, dan level berbahaya.",
    option: "symbol",
    make: (account, { symbol }) => callTool("render_grid_report", { symbol, account }),
  },
];
