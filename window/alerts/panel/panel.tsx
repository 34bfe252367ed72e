/*
 * Shows the window's alerts and the log of their firings under two tabs. `AlertsPanel` holds the
 * chosen tab and the view, and draws either the list or the log. The list is sorted first and then
 * searched, and its rows report back whether a change was stored. Opening the log marks its
 * entries as read, which takes the badge off the tab.
 */
import { useEffect, useMemo, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { AccountTag } from "../../account/widgets.tsx";
import { useApp } from "../../base/app-context.ts";
import { localMoment } from "../../base/format.ts";
import { AI_ALLOW, aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { EmptyLine } from "../../base/widgets/empty-state.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { RowsInSight } from "../../base/widgets/rows-in-sight.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { useLinesOf } from "../drawn-lines.ts";
import { useEaCopied } from "../ea/copies.ts";
import type { PriceAlert } from "../records.ts";
import { alertLog, markLogRead, priceAlerts, saveAlertLog } from "../store.ts";
import { type AlertChoice, notStoredText, worded } from "../words.ts";
import { type AlertRemark, AlertRow } from "./alert-row.tsx";
import { type AlertSort, foundAlerts, sortedAlerts } from "./listing.ts";
import "../alerts.css";
import "./panel.css";

/** So few need neither search nor order. */
const FEW = 3;

/**
 * The labels are functions, so `t` runs when the choices are drawn and not when the module loads.
 */
const SORTS: readonly AlertChoice<AlertSort>[] = [
  { value: "baru", label: () => t("Terbaru") },
  { value: "nama", label: () => t("Nama") },
  { value: "status", label: () => "Status" },
];

interface AlertsPanelProps {
  /** Whether the host shows its symbol now. */
  isShown?(alert: PriceAlert): boolean;
  /**
   * With it the panel has a button for a new alert and opens on the list, whatever is unread.
   */
  onNew?(): void;
  onEdit?(alert: PriceAlert): void;
  /** What the host has to say of an alert. */
  Remark: AlertRemark;
}

/**
 * It is kept by `AlertsPanel`, because `AlertList` is unmounted while the log shows and would lose
 * the search and the order.
 */
interface View {
  search: string;
  sort: AlertSort;
}

function AlertList({
  isShown,
  onEdit,
  Remark,
  view,
  onView,
}: AlertsPanelProps & { view: View; onView(view: View): void }) {
  const list = priceAlerts.use();
  const linesOf = useLinesOf(list);
  const isCopied = useEaCopied();
  // One flag serves all rows: a change that wasn't stored brings up the error, and the next one
  // that is stored takes it away.
  const [stored, setStored] = useState(true);
  // Typing in the search field changes `view` but not `view.sort`, so the titles aren't worded and
  // sorted again at each key.
  const sorted = useMemo(() => sortedAlerts(list, view.sort), [list, view.sort]);
  // This must stay below the hooks: deleting the last alert empties the list between two renders,
  // and React needs the same hooks in both.
  if (list.length === 0) {
    return (
      <EmptyLine>
        {t("Belum ada alert. Tekan Alt+A di chart, atau klik kanan pada harga yang ingin dipantau.")}
      </EmptyLine>
    );
  }
  // Three alerts show no tools, the fourth brings them. A search typed earlier stays in `view`, so
  // it counts again once the field is back.
  const tools = list.length > FEW;
  // Without the search field the search doesn't count: the user could not clear it.
  const rows = tools ? foundAlerts(sorted, view.search) : sorted;
  // `isShown` may be missing, and then the comparison with `false` keeps every row from being
  // marked as elsewhere.
  return (
    <>
      {tools && (
        <div className="al-tools">
          <input
            type="search"
            aria-label={t("Cari alert")}
            placeholder={t("Cari alert")}
            value={view.search}
            onChange={(event) => onView({ ...view, search: event.target.value })}
          />
          <Select
            label={t("Urutkan")}
            value={view.sort}
            options={worded(SORTS)}
            onChange={(sort) => onView({ ...view, sort })}
          />
        </div>
      )}
      {!stored && <ErrorText>{notStoredText()}</ErrorText>}
      <ul className="al-rows">
        <RowsInSight items={rows} as="li" within=".al-rows">
          {({ alert, title }) => (
            <AlertRow
              key={alert.id}
              {...{ alert, title, onEdit, Remark }}
              elsewhere={isShown?.(alert) === false}
              lines={linesOf(alert)}
              inEa={isCopied(alert)}
              onStored={setStored}
            />
          )}
        </RowsInSight>
      </ul>
      <p className="al-hint">
        {t("Alert di daftar ini dipantau oleh aplikasi: hanya aktif saat aplikasi berjalan.")}{" "}
        {list.some(isCopied) &&
          t("Yang juga dipasang di EA MetaTrader tetap berbunyi di sana saat aplikasi ditutup, selama MT5 terbuka.")}
      </p>
    </>
  );
}

function AlertLog() {
  const log = alertLog.use();
  const { accounts } = useApp();
  const asShown = useAsShown();
  // Don't go by the log's length: a full log keeps it while its rows change.
  const unread = log.some(({ read }) => !read);
  // The effect hangs on whether anything is unread, so an alert that fires while the log is open
  // is marked as well: its entry turns `unread` from false to true and runs this again.
  useEffect(() => {
    if (unread) markLogRead();
  }, [unread]);
  if (log.length === 0) return <EmptyLine>{t("Belum ada alert yang terpicu.")}</EmptyLine>;
  // A text equal to the name is left out, so that an entry doesn't say the same thing twice. The
  // account is told only where there are several.
  return (
    <>
      <ul className="al-rows">
        {log.map(({ id, at, name, text, note, account }) => (
          <li key={id} className="al-entry copyable">
            <time className="al-hint">{localMoment(at)}</time>
            <div>
              <b>{asShown(name)}</b>{" "}
              {accounts.length > 1 && <AccountTag a={accounts.find(({ key }) => key === account)} />}
            </div>
            {text !== name && <p className="muted">{asShown(text)}</p>}
            {note && <p className="al-note warn">{note}</p>}
          </li>
        ))}
      </ul>
      <Button small onClick={() => saveAlertLog([])}>
        {t("Kosongkan log")}
      </Button>
    </>
  );
}

/** The window's alerts of every symbol, and the log of their firings. */
export function AlertsPanel({ onNew, ...host }: AlertsPanelProps) {
  const [list, log] = [priceAlerts.use(), alertLog.use()];
  // The count picks the tab on the first render only. A later firing changes the badge but doesn't
  // pull the user away from the list.
  const n = log.filter(({ read }) => !read).length;
  // Beside the chart, where alerts are made, the panel is opened for its list. The menu's badge leads to what has fired.
  const [tab, setTab] = useState<"daftar" | "log">(!onNew && n > 0 ? "log" : "daftar");
  const [view, setView] = useState<View>({ search: "", sort: "baru" });
  // The comparison gives `false` at zero, which React leaves out; a bare `n` would draw a 0 beside
  // the tab's name.
  const badge = n > 0 && (
    <span className="al-unread" role="img" aria-label={t("{n} belum dibaca", { n })}>
      {n}
    </span>
  );
  return (
    <div className="al-panel" {...aiConfirm("alert")}>
      <div className="al-panel-head">
        <SegmentedChoice
          label="Alert"
          value={tab}
          options={[
            { value: "daftar", label: list.length > 0 ? `${t("Daftar")} ${list.length}` : t("Daftar") },
            { value: "log", label: <>Log {badge}</> },
          ]}
          onChange={setTab}
          ai={AI_ALLOW}
        />
        {onNew && (
          <Button onClick={onNew}>
            <Icon name="plus" size={14} />
            {t("Alert baru")}
          </Button>
        )}
      </div>
      {tab === "daftar" ? <AlertList {...host} view={view} onView={setView} /> : <AlertLog />}
    </div>
  );
}
