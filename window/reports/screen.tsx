/*
 * Lets the person pick an account and an option, has a report written, and opens the finished
 * file. What is being made, what went wrong and what was made stand in stores of the module, not
 * in the component, so a report that finishes while another screen is shown still lands in the
 * list. `make` goes from the tool's answer to the list and then to `open`, and both share the one
 * problem text.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { accountName } from "../account/account.ts";
import { useAsShown, useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { AccountSelect, useAccountChoice } from "../account/widgets.tsx";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { dayClockText } from "../base/format.ts";
import { store } from "../base/state/store.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { WhileConnected } from "../connection/wait.tsx";
import { madeName, REPORT_KINDS, type ReportKind, type ReportOptions } from "./kinds.ts";
import { ReportOption } from "./option.tsx";
import "./screen.css";

interface MadeReport {
  name: string;
  file: string;
  /**
   * When it was finished, in milliseconds; also tells the entries of the list apart, as its key
   * and in the ids of its elements.
   */
  at: number;
}

/** They outlast the screen: somebody looks at another one while a report is made, and comes back for it. */
const made = store<readonly MadeReport[]>([]);
/**
 * Holds the kind itself and not just a flag, so that its own button can say it is at work while
 * the buttons of the others are merely disabled.
 */
const making = store<ReportKind | undefined>(undefined);
const problem = store<string | undefined>(undefined);

/**
 * Used for a file and for the folder alike. A promise that rejects is turned into a failed result,
 * so callers needn't catch anything.
 */
async function open(opening: Promise<IpcResult<true>>): Promise<void> {
  const opened = await opening.catch(failed);
  // A success also clears the text of an earlier failure.
  problem.set(opened.ok ? undefined : opened.error);
}

/** Has a report's page written, one at a time, and opens it in the user's browser. */
export const ReportsScreen = () => (
  <WhileConnected what="Report" known>
    <Reports />
  </WhileConnected>
);

function Reports() {
  const { status, accounts, active } = useApp();
  const hidden = useHideAccountNumbers();
  const [choice, choose] = useAccountChoice();
  // One set of options serves all kinds, so each kind reads only its own field. Unlike the stores
  // above, it starts afresh when the screen is mounted again.
  const [options, setOptions] = useState<ReportOptions>({ symbol: "XAUUSD", weeksAgo: 0, monthsAgo: 0 });
  const current = making.use();
  const error = problem.use();
  const reports = made.use();

  async function make(kind: ReportKind): Promise<void> {
    // Where the choice matches no account in the list, the active one is used; without that one
    // too, the tool is called with no account.
    const account = accounts.find(({ key }) => key === choice) ?? active;
    // Set before the first wait: this is what disables the account choice and every make button,
    // and so keeps it to one report at a time.
    making.set(kind);
    problem.set(undefined);
    // `options` are those of the moment of the press; changing a select meanwhile doesn't alter
    // this report. A rejection becomes an answer like any refusal, so the next line is reached and
    // the buttons come back.
    const answer = await kind.make(account?.key, options).catch(failed);
    making.set(undefined);
    // The kind's name goes in front, as the text stands at the top of the page, away from the
    // button that was pressed.
    if (!answer.ok) return problem.set(`${t(kind.name)}: ${answer.error}`);

    const { file } = answer.data;
    // With a single account its name would tell nothing, so it is left out.
    const whose = account && accounts.length > 1 ? accountName(account, hidden) : undefined;
    const report = { name: madeName(kind, answer.data, whose), file, at: Date.now() };
    // Newest first, and before the file is opened: if the browser can't be started, the report is
    // still listed and can be opened from there.
    made.update((earlier) => [report, ...earlier]);
    await open(windowApi.openReport(file));
  }

  return (
    <Page className="reports">
      <PageHead
        title="Report"
        lead={
          <>
            {t(
              "Setiap report adalah satu file HTML yang dibuka di browser. File tetap bisa dibuka tanpa internet dan disimpan di",
            )}{" "}
            <span className="copyable">{status?.reportsDir}</span>.
          </>
        }
      >
        <AccountSelect value={choice} onChange={choose} all={false} disabled={current !== undefined} />
        <Button onClick={() => open(windowApi.openReportsFolder())}>{t("Buka folder")}</Button>
      </PageHead>
      {error && <ErrorText>{error}</ErrorText>}
      <ul className="report-kinds" data-export>
        {REPORT_KINDS.map((kind) => (
          <li key={kind.id}>
            <div>
              <h2 id={`report-${kind.id}`}>{t(kind.name)}</h2>
              <p className="muted">{t(kind.holds)}</p>
            </div>
            {kind.option && (
              <ReportOption
                of={kind.option}
                options={options}
                onChange={(changed) => setOptions({ ...options, ...changed })}
              />
            )}
            <Button aria-describedby={`report-${kind.id}`} disabled={current !== undefined} onClick={() => make(kind)}>
              {t(current === kind ? "Membuat…" : "Buat dan buka")}
            </Button>
          </li>
        ))}
      </ul>
      {reports.length > 0 && <MadeReports reports={reports} />}
    </Page>
  );
}

function MadeReports({ reports }: { reports: readonly MadeReport[] }) {
  // The names were put together when the reports were made, so they go through this again whenever
  // they are drawn.
  const asShown = useAsShown();
  return (
    <section className="reports-made" aria-labelledby="reports-made" data-export>
      <h2 id="reports-made">{t("Dibuat di sesi ini")}</h2>
      <ul>
        {reports.map(({ name, file, at }) => (
          <li key={at}>
            <span id={`report-made-${at}`}>{asShown(name)}</span>
            <time className="muted">{dayClockText(at)}</time>
            <button
              type="button"
              className="link"
              aria-describedby={`report-made-${at}`}
              onClick={() => open(windowApi.openReport(file))}
            >
              {t("Buka lagi")}
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
