/*
 * Turns the chosen account and period into tool queries and lays their answers out as figures,
 * charts and tables. One account is drawn from three queries and all accounts from one comparison.
 * Every hook runs in either mode, with a flag as last argument that is true only in the query's
 * own mode. The first query in `asked` leads: its time, data and error stand for the whole screen.
 * The button, the registered handle and the PDF share one `reload`, whose list of errors decides
 * whether a PDF is made.
 */
import { useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useClockOffsetOf } from "../account/server-clock.ts";
import { AccountKindTag, AccountSelect, useAccountChoice } from "../account/widgets.tsx";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { outdateAnswers } from "../base/data/cached-answers.ts";
import { useCachedTool } from "../base/data/use-cached-tool.ts";
import { dayClockText, formatDate, localClock } from "../base/format.ts";
import { BusyScrim, useMinVisible } from "../base/widgets/busy-scrim.tsx";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { WhileConnected } from "../connection/wait.tsx";
import { registerAnalyticScreen } from "./analytic-screen.ts";
import { Breakdown } from "./breakdown.tsx";
import { ANALYTIC_PERIODS, type AnalyticPeriod, analyticDays, analyticYear, type BreakdownBy } from "./choices.ts";
import { AllAccountsTable } from "./comparison.tsx";
import { EQUITY_POINTS, EquitySection } from "./equity-section.tsx";
import { MissingHistory } from "./missing-history.tsx";
import { KeyFigures, PerformanceNotes, ProfitPerPeriod } from "./performance.tsx";
import { useAccountLines } from "./use-account-lines.ts";
import { useComparison } from "./use-comparison.ts";
import "./analytic.css";

/** How an account has traded over a period, or all of them side by side. */
export function AnalyticScreen() {
  const { connected, active, accounts } = useApp();
  const hidden = useHideAccountNumbers();
  const [choice, choose] = useAccountChoice();
  const [periodKey, setPeriod] = useState<AnalyticPeriod>("all");
  const [by, setBy] = useState<BreakdownBy>("symbol");
  const pdf = usePdf();
  const { lines } = useAccountLines(accounts);

  // The fallback at index 3 is the entry for the whole history. `period` goes to the queries as it
  // is, while `key` is what the day count is made from.
  const { label, period } = ANALYTIC_PERIODS.find(({ key }) => key === periodKey) ?? ANALYTIC_PERIODS[3];
  const all = choice === "all";
  // With all accounts chosen, or none yet, this is the active one. A choice that is no longer in
  // the list gives undefined, hence the `?.` wherever the key is read.
  const account = all || !choice ? active : accounts.find(({ key }) => key === choice);
  const one = connected && !all;
  // The broker's time in ms. While its offset is unknown it counts as 0, so days and year then
  // follow this computer's clock.
  const clock = Date.now() + (useClockOffsetOf(account?.key, one) ?? 0);
  // A day count, not the clock, goes into the queries, so their arguments stay the same from
  // render to render until a day has passed. For "ytd" at noon on 3 February, 33.5 days have gone
  // by since New Year, which gives 33 + 1 = 34.
  const days = analyticDays(periodKey, clock);
  // Left out for all accounts, since around New Year their brokers can be in different years. The
  // table asks `yearOf` for each account instead.
  const year = all ? undefined : analyticYear(periodKey, clock);
  const performance = useCachedTool(account?.key, "get_performance", { period, days }, one);
  // The only query that depends on `by`, so another grouping leaves the arguments of the other two
  // as they were.
  const breakdown = useCachedTool(account?.key, "get_performance_breakdown", { by, days }, one);
  const equity = useCachedTool(account?.key, "get_equity_curve", { points: EQUITY_POINTS, days }, one);
  const comparison = useComparison(periodKey, period, connected && all);

  // The order matters: `asked[0]` gives the time, the data and the error at the top, so
  // `performance` has to stay first.
  const asked = all ? [comparison] : [performance, breakdown, equity];
  const { at } = asked[0];
  const busy = asked.some((query) => query.busy);
  const pdfShown = useMinVisible(pdf.busy);
  // Answers are outdated before the queries are refreshed. The promise ends once each refresh has,
  // with the errors in the order of `asked`; a failed read is expected as a value in that list,
  // not as a rejection.
  const reload = () => {
    outdateAnswers();
    return Promise.all(asked.map((query) => query.refresh()));
  };
  // Has no dependency list on purpose of use: it runs after each render, so the handle carries the
  // present choice and a `reload` over the present queries. With an empty list, it would go on
  // refreshing those of the first render.
  useEffect(() => registerAnalyticScreen({ choice, choose, reload }));

  const { data } = asked[0];
  // What keeps a PDF from being made is told at the top, whichever part it is of, and until it is over.
  const error = (pdf.unread ? asked.find((query) => query.error) : asked[0])?.error;
  // `busy || undefined` takes the attribute off when idle, as React would write a false `data-`
  // value out as "false". Errors of the equity curve and the breakdown appear in their own
  // sections, and at the top only after a PDF was held back.
  return (
    <WhileConnected what={t("Analytic")} known={data !== undefined}>
      <Page className="analytic" data-loading={busy || undefined}>
        <BusyScrim open={pdfShown} title={t("Menyiapkan PDF…")} detail={t("Mohon tunggu sebentar…")} />
        <PageHead
          className="analytic-toolbar no-print"
          title={t("Analytic")}
          views={
            <SegmentedChoice
              label={t("Periode")}
              value={periodKey}
              options={ANALYTIC_PERIODS.map((one) => ({ value: one.key, label: t(one.label) }))}
              onChange={setPeriod}
            />
          }
        >
          <span className="analytic-freshness">
            {year !== undefined && `${year} · `}
            {busy ? t("Memperbarui…") : at !== undefined && t("Diperbarui {time}", { time: dayClockText(at) })}
          </span>
          <AccountSelect value={choice} onChange={choose} />
          <Button disabled={busy} onClick={() => void reload()}>
            {t("Muat ulang")}
          </Button>
          <Button
            kind="main"
            disabled={busy || at === undefined}
            onClick={() => pdf.save(t(label), reload)}
            data-export
          >
            {t("Unduh PDF")}
          </Button>
        </PageHead>
        <p className="analytic-pdf-note copyable no-print" role="status">
          {pdf.note}
        </p>
        <header className="analytic-title print-only">
          <h1>
            {t("Analytic, {range}", { range: t(label).toLowerCase() })}
            {year !== undefined && ` (${year})`}
          </h1>
          <p className="muted">
            {all && t("Semua akun")}
            {!all && account && (
              <>
                {t("Akun")} {accountName(account, hidden)} <AccountKindTag a={account} />
              </>
            )}
            {at !== undefined && `, ${formatDate(at)} ${localClock(at)}`}
          </p>
        </header>
        {error && <ErrorText>{error}</ErrorText>}
        {!data && !error && <p className="figures-waiting">{t("Memuat Analytic…")}</p>}
        {all ? (
          comparison.data && <AllAccountsTable data={comparison.data} lines={lines} yearOf={comparison.yearOf} />
        ) : (
          <>
            <MissingHistory why={performance.data?.why} />
            {performance.data && (
              <KeyFigures
                of={performance.data}
                now={lines.find((line) => line.account.key === account?.key)?.figures}
              />
            )}
            {performance.data && <ProfitPerPeriod of={performance.data} />}
            <EquitySection answer={equity.data} error={equity.error} waiting={t("Menyusun kurva…")}>
              {equity.data?.unvalued_symbols.length === 0 &&
                equity.data.balance_drawdown.amount > equity.data.stats.max_drawdown && (
                  <p className="figures-note">
                    {t(
                      "Drawdown trade tertutup lebih besar, karena di sana rugi baru dihitung saat posisinya ditutup.",
                    )}
                  </p>
                )}
            </EquitySection>
            <Breakdown query={breakdown} profit={performance.data?.overall.net_profit} by={by} onChange={setBy} />
            {performance.data && <PerformanceNotes of={performance.data} />}
          </>
        )}
      </Page>
    </WhileConnected>
  );
}

/** The main process prints the page as it stands, so its figures are read anew first. */
function usePdf() {
  const [busy, setBusy] = useState(false);
  const [note, setNote] = useState<string>();
  /** There was none, as its figures could not be read. */
  const [unread, setUnread] = useState(false);
  // Reads anew, then prints, and leaves one note for either outcome. `range` is the translated
  // label of the period.
  async function save(range: string, reload: () => Promise<(Error | undefined)[]>): Promise<void> {
    setBusy(true);
    setNote(undefined);
    // One failed query is enough to hold the PDF back: [undefined, Error, undefined] gives true.
    const isUnread = (await reload()).some((error) => error !== undefined);
    // Kept until the next save. The screen uses it to look for an error in all its queries, so the
    // message goes once none of them has one.
    setUnread(isUnread);
    if (!isUnread) {
      // A rejected call becomes an answer that is not `ok`, so the next line tells both kinds of
      // failure and the busy state still ends.
      const answer = await windowApi.analyticPdf(range).catch(failed);
      setNote(answer.ok ? t("PDF tersimpan: {file}", { file: answer.data ?? "" }) : answer.error);
    }
    setBusy(false);
  }
  return { busy, note, unread, save };
}
