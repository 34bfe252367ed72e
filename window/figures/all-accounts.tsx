/*
 * Shows a table of accounts under a block of combined figures. `AllAccountsScreen` turns the
 * steadied account list into lines and hands the same lines to `Totals`, which sums them with
 * `accountTotals`, and to one `AccountRow` each, so both parts rest on the same figures. The
 * assistant's entries come from a separate `get_trade_limits` request and can be absent while the
 * table is already filled. Pressing an online account's button makes that account active and goes
 * to `ringkasan`.
 */
import { sum } from "../../core/analysis/sum.ts";
import { t } from "../../shared/i18n/t.ts";
import { accountName } from "../account/account.ts";
import { Equity, MarginLevel, SignedValue } from "../account/figures.tsx";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useSteadyAccounts } from "../account/steady-accounts.ts";
import { AccountStateTag } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { useToolForAll } from "../base/data/use-tool.ts";
import { formatAmount, formatNumber, formatWithUnit, localMoment } from "../base/format.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { Section } from "../base/widgets/section.tsx";
import { isUnlimitedLeverage } from "../slip/figures.ts";
import { AccountCell } from "./account-cell.tsx";
import { type AccountLine, accountTotals } from "./account-totals.ts";
import { KeyFigure } from "./key-figure.tsx";
import { useAccountLines } from "./use-account-lines.ts";
import "./all-accounts.css";

/** Every account that the program knows, and the real ones together. No order starts here. */
export function AllAccountsScreen() {
  const accounts = useSteadyAccounts();
  const anyOnline = accounts.some(({ online }) => online);
  const { lines, error } = useAccountLines(accounts);
  // An answer without a `result` is dropped below, while one that lacks `assistant_entries_now`
  // becomes 0 and still counts as an account that answered. Answers of 3 and of no number give
  // `[3, 0]`, which `Totals` shows as 3 in 2 accounts.
  const limits = useToolForAll("get_trade_limits", 5000, anyOnline);

  // Leaves out the answers of accounts that have disconnected since.
  const entries = (limits.data?.accounts ?? []).flatMap(({ account, result }) =>
    result && accounts.some(({ key, online }) => online && key === account) ? [result.assistant_entries_now ?? 0] : [],
  );
  // An error appears above the table and doesn't replace it, so the rows stay visible.
  return (
    <Page className="all-accounts">
      <PageHead title={t("Semua akun")} />
      <Totals lines={lines} entries={entries} />
      <Section title={t("Per akun")} lead={t("Pilih akun untuk membukanya. Order selalu ke satu akun.")}>
        {error && <ErrorText>{error}</ErrorText>}
        <table>
          <thead>
            <tr>
              <th>{t("Akun")}</th>
              <th>{t("Status")}</th>
              <th className="num">Equity</th>
              <th className="num">{t("Dalam USD")}</th>
              <th className="num">Floating, USD</th>
              <th className="num">Margin level</th>
              <th className="num">{t("Posisi")}</th>
            </tr>
          </thead>
          <tbody>
            {lines.map((line) => (
              <AccountRow key={line.account.key} {...line} />
            ))}
          </tbody>
        </table>
        <p className="figures-note">
          {t(
            "Akun cent (USC) dibagi 100 untuk kolom USD. Akun demo dan akun yang offline tetap tampil, tapi tidak masuk total dalam USD. Posisi dan entry asisten dihitung di semua akun yang online, termasuk demo.",
          )}
        </p>
      </Section>
    </Page>
  );
}

/** `entries`: the assistant's entries now, one number for each account that answered. */
function Totals({ lines, entries }: { lines: AccountLine[]; entries: number[] }) {
  const hidden = useHideAccountNumbers();
  // The dollar sums cover `counted`, the lines without a `leftOut` reason, while positions,
  // holders and the lowest margin also take in demo accounts that have their broker. A connected
  // demo account with 2 open positions adds 2 to the positions and nothing to the equity.
  const { counted, equity, floating, positions, holders, positionsAway, lowestMargin } = accountTotals(lines);
  // Needs a text for each `leftOut` value, since the lookup below has no fallback.
  const reasons = {
    offline: "offline",
    "no-broker": t("MT5 terputus dari broker"),
    demo: "demo",
    "no-rate": t("belum ada kurs USD dari MT5"),
  };
  // A counted line has a dollar equity for sure, because `accountLine` marks one without it as
  // `no-rate`.
  const parts = counted.map(({ account, usd }) => `${accountName(account, hidden)} ${formatAmount(usd.equity)}`);
  const others = lines.flatMap(({ account, leftOut }) =>
    leftOut ? [`${accountName(account, hidden)} (${reasons[leftOut]})`] : [],
  );
  // No answer and no entries are different things: an empty list shows a dash, whereas `[0]` shows
  // 0 in 1 account.
  const answered = entries.length > 0;
  // Connected accounts with 2, 0 and 1 open positions and an offline one with 4 show 3 as the
  // figure, with `di 2 akun, 4 lagi di akun offline` beneath it.
  const where = [
    ...(positions === undefined ? [] : [t("di {n} akun", { n: holders })]),
    ...(positionsAway > 0 ? [t("{n} lagi di akun offline", { n: positionsAway })] : []),
  ];
  return (
    <section className="all-accounts-totals" aria-label={t("Gabungan akun real")}>
      <div>
        <dl className="key-figures">
          <KeyFigure label={t("Equity akun real")}>
            {formatAmount(equity)} <small>USD</small>
          </KeyFigure>
        </dl>
        <p className="figures-note">
          {parts.length > 0 ? `${parts.join(t(" ditambah "))}.` : t("Belum ada akun real yang terhubung.")}
          {others.length > 0 && ` ${t("Tidak dihitung: {list}.", { list: others.join(", ") })}`}
        </p>
      </div>
      <dl className="key-figures all-accounts-figures">
        <KeyFigure label={t("Floating gabungan")}>
          <SignedValue value={floating} /> {floating !== undefined && <small>USD</small>}
        </KeyFigure>
        <KeyFigure label={t("Margin level terendah")} note={lowestMargin && accountName(lowestMargin.account, hidden)}>
          {lowestMargin ? <MarginLevel account={lowestMargin.figures} /> : "–"}
        </KeyFigure>
        <KeyFigure label={t("Posisi terbuka")} note={where.join(", ")}>
          {formatNumber(positions, 0)}
        </KeyFigure>
        <KeyFigure
          label={t("Entry asisten")}
          note={answered ? t("di {n} akun, batas per akun", { n: entries.length }) : ""}
        >
          {answered ? sum(entries, (count) => count) : "–"}
        </KeyFigure>
      </dl>
    </section>
  );
}

function AccountRow({ account, figures, keptAt, usd, leftOut }: AccountLine) {
  const { setActive, go } = useApp();
  const label = accountName(account, useHideAccountNumbers());
  // An unknown number of pending orders becomes 0 here, which only hides the note under the
  // positions; the row never states that there are none.
  const orders = figures?.pending_orders ?? 0;
  // `go` is given a screen and no account, so without `setActive` the previously active account
  // would stay active.
  function open(): void {
    setActive(account.key, "to look");
    go("ringkasan");
  }
  // `|| undefined` removes the attribute for online accounts. A plain `false` would be written out
  // as text, and a style rule that tests for the attribute would match those rows too.
  return (
    <tr data-offline={!account.online || undefined}>
      <th scope="row">
        {account.online ? (
          <button type="button" onClick={open}>
            <span className="unseen">{t("Buka akun {label}", { label })}</span>
            <AccountCell a={account} />
          </button>
        ) : (
          <AccountCell a={account} />
        )}
      </th>
      <td>
        <AccountStateTag a={account} />{" "}
        {keptAt && <small className="figures-under">{t("data {time}", { time: localMoment(keptAt) })}</small>}
      </td>
      <td className="num">
        {figures ? <Equity account={figures}>{formatWithUnit(figures.equity, figures.currency)}</Equity> : "–"}
      </td>
      <td className="num">
        {formatAmount(usd.equity)}{" "}
        {leftOut && usd.equity !== undefined && <small className="figures-under">{t("tidak dihitung")}</small>}
      </td>
      <td className="num">
        <SignedValue value={usd.floating} />
      </td>
      <td className="num">
        {!figures ? "–" : isUnlimitedLeverage(figures.leverage) ? t("Tak terbatas") : <MarginLevel account={figures} />}
      </td>
      <td className="num">
        {formatNumber(figures?.open_positions, 0)}{" "}
        {orders > 0 && <small className="figures-under">{t("{n} order pending", { n: orders })}</small>}
      </td>
    </tr>
  );
}
