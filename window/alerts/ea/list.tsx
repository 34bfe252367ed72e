/*
 * Lists the alerts of one account or of all of them, and deletes them. `useEaAlerts` asks for the
 * choice's alerts and keeps the last rows while there is no fresh answer; the table formats their
 * figures by kind and can't delete while they are stale. Each delete goes through `remove`, which
 * reports its error to the parent. After a single alert is gone, it is offered back and then its
 * copies are forgotten. Warnings about the alerts in `alertsOut` stand below the table.
 */
import { useMemo, useState } from "react";
import { eaAlertText, isMoneyKind } from "../../../shared/alert-kinds.ts";
import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { AccountSelect, AccountTag } from "../../account/widgets.tsx";
import { useApp } from "../../base/app-context.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { useTool, useToolForAll } from "../../base/data/use-tool.ts";
import { decimalsOf, formatNumber } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { digitsOf } from "../../base/price-digits.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { EmptyLine } from "../../base/widgets/empty-state.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { NumberHeads } from "../../base/widgets/number-heads.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { AlertStateChip } from "../state-chip.tsx";
import { forgetCopies } from "./copies.ts";
import { eaKindLabel, isPriceKind } from "./kinds.ts";
import { offerEaAlertBack } from "./offer-back.ts";

const POLL_MS = 5000;

/** Each row names its account, since two accounts may use the same id. */
function rowsOf(answer: ToolAnswer<"list_alerts"> | undefined, account: string | undefined) {
  // No answer yet, or one that isn't a list, gives no rows.
  return Array.isArray(answer) ? answer.map((alert) => ({ ...alert, account })) : [];
}
type Row = ReturnType<typeof rowsOf>[number];

/** Until another choice has answered, the rows of the one before stay, marked `stale`. */
function useEaAlerts(choice: string) {
  const all = choice === "all";
  const { accounts, active } = useApp();
  // An empty choice means the active account. Under `all` this is the active one's key as well,
  // but the rows there carry their own accounts.
  const account = all ? active?.key : choice || active?.key;
  // React needs both hooks called on every render, whatever the choice; the last argument tells
  // which of the two is wanted.
  const one = useTool("list_alerts", { account }, POLL_MS, !all);
  const every = useToolForAll("list_alerts", POLL_MS, all);
  // The memo is needed for more than speed: `fresh` is compared by identity below, and a new array
  // on every render would set the state without end.
  const fresh = useMemo(() => {
    if (all) return every.data?.accounts.flatMap(({ account, result }) => rowsOf(result, account));
    // Stale data doesn't count as fresh, since `rowsOf` would stamp it with the account chosen
    // now.
    return one.data && !one.stale ? rowsOf(one.data, account) : undefined;
  }, [all, account, every.data, one.data, one.stale]);
  const [last, setLast] = useState(fresh);
  // Setting state while rendering ends after one more pass, as `last` is then the same array as
  // `fresh`.
  if (fresh && fresh !== last) setLast(fresh);
  // While MT5 is on another account, this one's last answer stays.
  const rows = (fresh ?? last)?.filter(
    (row) => !accounts.some(({ key, alertsDeletedOut }) => key === row.account && alertsDeletedOut?.includes(row.id)),
  );
  // `rows` is undefined until a first answer has come, which is not the same as an empty list.
  // `stale` can be true together with an error, while older rows are still shown.
  return { rows, stale: !fresh, error: (all ? every : one).error, account };
}

/**
 * Both figures of a row get the same number of decimals, so that they compare at a glance. For a
 * price it is the largest need, from 2 up to 8: with no known digits for the symbol, a threshold
 * with 3 decimals and a current price with 5 are both shown with 5. Other kinds get 2.
 */
function figuresOf({ kind, symbol, threshold, current }: Row, currency: string): string[] {
  const decimals = isPriceKind(kind)
    ? Math.min(8, Math.max(digitsOf(symbol) ?? 2, decimalsOf(threshold), decimalsOf(current)))
    : 2;
  const unit = isMoneyKind(kind) && currency;
  const percent = kind === "margin_level_below" ? "%" : "";
  // The percent sign is attached before joining, so that the space comes only before a currency.
  return [threshold, current].map((value) => joined(" ", formatNumber(value, decimals) + percent, unit));
}

interface TableProps {
  rows: readonly Row[];
  withAccount: boolean;
  stale: boolean;
  onDelete(row: Row): void;
}

function EaAlertTable({ rows, withAccount, stale, onDelete }: TableProps) {
  const { accounts, active, currency } = useApp();
  return (
    <table>
      <thead>
        <tr>
          {withAccount && <th>{t("Akun")}</th>}
          <th>{t("Kondisi")}</th>
          <th>{t("Simbol")}</th>
          <NumberHeads names={[t("Nilai"), t("Sekarang")]} />
          <th>Status</th>
          <th aria-label={t("Aksi")} />
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => {
          // Undefined where the row's account isn't among the known ones; the lines below allow
          // for that.
          const account = accounts.find(({ key }) => key === row.account);
          const isActive = row.account === active?.key;
          const [threshold, current] = figuresOf(row, (isActive && currency) || account?.last?.currency || "");
          // Names the alert in the delete button's confirmation. The account and id go along in
          // its last argument, as two alerts may read the same.
          const about = joined(", ", eaAlertText(row), withAccount && account?.label);
          return (
            <tr key={`${row.account} ${row.id}`}>
              {withAccount && (
                <td>
                  <AccountTag a={account} />
                </td>
              )}
              <td>{eaKindLabel(row.kind)}</td>
              <td>{row.symbol || "–"}</td>
              <td className="num">{threshold}</td>
              <td className="num">{current}</td>
              <td>
                <AlertStateChip state={row.state} broken={account?.alertsOut?.some(({ id }) => id === row.id)} />
              </td>
              <td className="num">
                <Button
                  small
                  kind="quiet"
                  disabled={stale}
                  {...SINGLE_PRESS}
                  onClick={() => onDelete(row)}
                  {...aiConfirm("alert", about, `${row.account} ${row.id} ${about}`)}
                >
                  {t("Hapus")}
                </Button>
              </td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}

/** To its user the account before may be the same one, under its broker's old name: its alerts look deleted. */
function AlertsOut() {
  const { accounts } = useApp();
  return accounts.map(({ key, label, alertsOut = [] }) => {
    // An account without `alertsOut` counts as one with an empty list, and gets no warning.
    if (alertsOut.length === 0) return null;
    const facts = { label, alerts: alertsOut.map(eaAlertText).join("; ") };
    return (
      <p key={key} className="warn">
        {t(
          "Alert EA milik {label} tidak dipantau sejak MT5 pindah akun: {alerts}. ZUV memasangnya lagi begitu MT5 login ke {label}. Bila broker hanya mengganti nama servernya, pasang lagi di akun yang baru.",
          facts,
        )}
      </p>
    );
  });
}

interface EaAlertListProps {
  choice: string;
  onChoice(choice: string): void;
  onError(error: string | undefined): void;
}

export function EaAlertList({ choice, onChoice, onError }: EaAlertListProps) {
  const { rows, stale, error, account } = useEaAlerts(choice);
  const all = choice === "all";

  // `fired` stands in place of an id and deletes in one call what has fired on the account. A
  // success takes back the error shown before. The result tells the caller whether to go on.
  async function remove(which: number | "fired", account: string | undefined): Promise<boolean> {
    const answer = await callTool("delete_alert", { which, account }).catch(failed);
    onError(answer.ok ? undefined : answer.error);
    return answer.ok;
  }

  async function removeOne(row: Row): Promise<void> {
    const { id, account } = row;
    // After a failed delete the alert still stands, so it is neither offered back nor are its
    // copies forgotten.
    if (!(await remove(id, account))) return;
    offerEaAlertBack(row, account);
    // These are the rows of the render in which the button was pressed, so the deleted one is
    // still among them. They are narrowed to its account because another may use the same id.
    const listed = rows?.filter((row) => row.account === account) ?? [];
    await forgetCopies(account, [id], listed);
  }

  // The button for fired alerts needs a single account, as `remove` takes one. The empty line
  // waits for an answer without an error, so that a failed request doesn't read as having no
  // alerts.
  return (
    <section className="al-ea-list">
      <header>
        <h3>{t("Daftar alert EA")}</h3>
        <AccountSelect value={choice} onChange={onChoice} />
        {!all && rows?.some(({ state }) => state === "fired") && (
          <Button disabled={stale} onClick={() => void remove("fired", account)} {...aiConfirm("alert")}>
            {t("Hapus yang sudah terpicu")}
          </Button>
        )}
      </header>
      {error && <ErrorText>{error}</ErrorText>}
      {rows?.length === 0 && !error && (
        <EmptyLine>
          {t("Belum ada alert. Pasang satu di atas, misalnya saat harga emas menyentuh level penting.")}
        </EmptyLine>
      )}
      {rows && rows.length > 0 && (
        <EaAlertTable rows={rows} withAccount={all} stale={stale} onDelete={(row) => void removeOne(row)} />
      )}
      <AlertsOut />
    </section>
  );
}
