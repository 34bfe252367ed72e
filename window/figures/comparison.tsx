/*
 * Sets the accounts of one answer side by side, a row for each. Every row joins two sources by
 * account key: the answer for the period's results, and `lines` for what the account holds now,
 * its name cell and its dollar rate. An account with a result gets the cells of `Results`; one
 * without gets a single cell that tells why.
 */
import { t } from "../../shared/i18n/t.ts";
import { toUsdAmount } from "../account/account.ts";
import { Amount } from "../account/figures.tsx";
import type { AnswerForAll, ToolAnswer } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import { formatNumber, formatSigned } from "../base/format.ts";
import { Section } from "../base/widgets/section.tsx";
import { AccountCell } from "./account-cell.tsx";
import type { AccountLine } from "./account-totals.ts";
import { MissingHistory } from "./missing-history.tsx";
import { percentText, winRateText } from "./texts.ts";
import "./figures.css";

interface AllAccountsTableProps {
  data: AnswerForAll<"get_performance">;
  /** What each account holds now. */
  lines: readonly AccountLine[];
  /** Which one its figures are of, where they are one year's. */
  yearOf(account: string): number | undefined;
}

/** How the connected accounts have traded, side by side. */
export function AllAccountsTable({ data, lines, yearOf }: AllAccountsTableProps) {
  // These eight stand in the order of the cells in `Results`, so a column has to be added or moved
  // in both. Their number is also the span of the cell for a missing result, and their texts are
  // the keys, so no two may be alike.
  const heads = [
    t("Profit bersih"),
    t("Dalam USD"),
    "Floating",
    "Return",
    "Win rate",
    "Profit factor",
    t("Drawdown maks."),
    "Trade",
  ];
  return (
    <Section
      title={t("Perbandingan akun")}
      lead={t(
        "Hanya akun yang EA-nya terhubung. Selain floating, angkanya menghitung trade tertutup, dan biaya sejak dikenakan.",
      )}
    >
      <table className="copyable">
        <thead>
          <tr>
            <th>{t("Akun")}</th>
            {heads.map((head) => (
              <th key={head} className="num">
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {data.accounts.map(({ account, label, demo, result, error, why }) => {
            // An account can be in the answer without a line here. Its row then takes the label
            // from the answer, shows a dash for floating and passes no rate on.
            const line = lines.find((line) => line.account.key === account);
            const known = line?.account;
            // `result` alone decides between figures and problem. The `||` also catches an empty
            // problem text, so the wide cell is not left blank. Where `yearOf` gives undefined,
            // nothing is written under the name.
            return (
              <tr key={account}>
                <th scope="row" className="comparison-account">
                  {known ? <AccountCell a={known} small /> : label}
                  <small className="figures-under">{yearOf(account)}</small>
                  <MissingHistory why={result?.why} />
                </th>
                {result ? (
                  <Results of={result} demo={demo} rate={known?.last?.usd_per_unit} now={line?.figures} />
                ) : (
                  <td colSpan={heads.length} className="comparison-missing">
                    {problemLine({ error, why }) || t("Tidak ada data.")}
                  </td>
                )}
              </tr>
            );
          })}
        </tbody>
      </table>
      <p className="figures-note no-print">
        {t("Grafik dan rincian per simbol ada di tiap akun: pilih akunnya di atas.")}
      </p>
    </Section>
  );
}

interface ResultsProps {
  of: ToolAnswer<"get_performance">;
  /**
   * Only adds a mark beside the dollar amount; the figures are worked out the same way.
   */
  demo: boolean;
  /** What one unit of the account's currency is in dollars. */
  rate: number | null | undefined;
  /**
   * What is tested is whether these figures are there, not their amount, so a floating profit of 0
   * is shown as such and only an unknown one as a dash.
   */
  now: AccountLine["figures"];
}

/**
 * Returns bare cells, as the row and its heading belong to the caller. The period's whole profit
 * is turned into dollars at one rate, the account's last known, not at the rates of the days it
 * was made on. The win rate is worked out from the two counts, while return, profit factor and
 * drawdown come ready from the answer.
 */
function Results({ of: { overall, currency }, demo, rate, now }: ResultsProps) {
  return (
    <>
      <td className="num">
        <Amount value={overall.net_profit} currency={currency} />
      </td>
      <td className="num">
        {formatSigned(toUsdAmount(overall.net_profit, currency, rate))}{" "}
        {demo && <small className="figures-under">demo</small>}
      </td>
      <td className="num">{now ? <Amount value={now.floating_profit} currency={currency} /> : "–"}</td>
      <td className="num">{percentText(overall.time_weighted_return_pct)}</td>
      <td className="num">{winRateText(overall.wins, overall.closed_trades)}</td>
      <td className="num">{formatNumber(overall.profit_factor)}</td>
      <td className="num">{percentText(overall.max_drawdown_pct)}</td>
      <td className="num">{formatNumber(overall.closed_trades, 0)}</td>
    </>
  );
}
