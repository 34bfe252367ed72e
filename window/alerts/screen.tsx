/*
 * Draws the alerts page as two sections that share nothing but the page's props. The chart section
 * holds the alert picked for editing: the panel hands it up through onEdit, and a dialog is
 * mounted for as long as one is held. The EA section holds the account choice and one error text,
 * which both its form and its list can write, so the last report is the one that shows.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useAccountChoice } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { Section } from "../base/widgets/section.tsx";
import { offerTakeBack } from "../base/widgets/take-back.tsx";
import { WhileConnected } from "../connection/wait.tsx";
import { AlertDialog } from "./dialog/dialog.tsx";
import { draftOfAlert } from "./dialog/draft.ts";
import { EaAlertForm } from "./ea/form.tsx";
import { EaAlertList } from "./ea/list.tsx";
import type { AlertRemark } from "./panel/alert-row.tsx";
import { AlertsPanel } from "./panel/panel.tsx";
import type { PriceAlert } from "./records.ts";
import "./screen.css";

/**
 * A component of its own, so that the quote's hook runs only while an alert is held for editing.
 */
function EditDialog({ edit, onClose }: { edit: PriceAlert; onClose(): void }) {
  const { go } = useApp();
  const { symbol, account } = edit;
  // Asked with the alert's own symbol and account, not the active chart's, so the bid belongs to
  // what is being edited. Until an answer is there the dialog gets an undefined bid.
  const { data: quote } = useTool("get_symbol_info", { symbol, account }, 2000);
  const settings = () => go("pengaturan/notif");
  return (
    <AlertDialog
      draft={draftOfAlert(edit)}
      bid={quote?.bid}
      onSaved={(text) => offerTakeBack({ text })}
      onClose={onClose}
      onSettings={settings}
    />
  );
}

function ChartAlerts({ Remark }: Pick<AlertsScreenProps, "Remark">) {
  // Holds the alert as it was when picked: a later change in the store doesn't replace it here.
  // Undefined unmounts the dialog, and its state goes with it.
  const [edit, setEdit] = useState<PriceAlert>();
  return (
    <Section title={t("Alert dari chart")}>
      <p className="muted">
        {t(
          "Dibuat dari layar Pasar (Alt+A, klik kanan, atau tombol plus di sumbu harga), dengan pilihan kondisi, pesan, dan suara. Dipantau oleh aplikasi ini, jadi hanya aktif saat aplikasi berjalan.",
        )}
      </p>
      <AlertsPanel onEdit={setEdit} Remark={Remark} />
      {edit && <EditDialog edit={edit} onClose={() => setEdit(undefined)} />}
    </Section>
  );
}

function EaAlerts({ chartSymbol }: Pick<AlertsScreenProps, "chartSymbol">) {
  const [choice, choose] = useAccountChoice();
  // Stays until the form or the list sets it again; undefined or an empty text shows nothing.
  const [error, setError] = useState<string>();
  return (
    <Section title={t("Alert di EA MetaTrader")}>
      <p className="muted">
        {t(
          "Alert diperiksa oleh EA di MetaTrader, jadi tetap jalan walau aplikasi ini ditutup, selama MT5 terbuka. Notifikasi muncul di MT5 dan di HP jika push notification MT5 aktif.",
        )}
      </p>
      <EaAlertForm choice={choice} chartSymbol={chartSymbol} onError={setError} />
      {error && <ErrorText>{error}</ErrorText>}
      <EaAlertList choice={choice} onChoice={choose} onError={setError} />
    </Section>
  );
}

interface AlertsScreenProps {
  /** Of the active chart, without the broker's suffix. */
  chartSymbol: string;
  /** What its chart has to say of an alert. */
  Remark: AlertRemark;
}

/** Both kinds of alert: those that this window watches, and those that the expert keeps inside the terminal. */
export const AlertsScreen = (props: AlertsScreenProps) => (
  <WhileConnected what="Alert" known>
    <Page className="alerts-screen">
      <PageHead title={t("Alert")} />
      <ChartAlerts {...props} />
      <EaAlerts {...props} />
    </Page>
  </WhileConnected>
);
