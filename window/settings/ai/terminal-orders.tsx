/*
 * Chooses whether orders from an AI in the terminal go out directly or wait in the slip, and
 * whether the computer is kept awake for waiting work. Both choices are saved at once through
 * useSave and shown from the stored settings. When the AI sends by itself, WhatHoldsIt adds
 * whether real money is at stake and which risk limits apply or are missing. The emergency stop
 * closes the section in either case.
 */
import { t } from "../../../shared/i18n/t.ts";
import { accountName } from "../../account/account.ts";
import { useHideAccountNumbers } from "../../account/hidden-numbers.ts";
import { useApp } from "../../base/app-context.ts";
import { isMac } from "../../base/platform.ts";
import { ChoiceCards } from "../../base/widgets/choice-cards.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Toggle } from "../../base/widgets/toggle.tsx";
import { SettingsSection } from "../section.tsx";
import { useAccountRisk } from "../use-account-risk.ts";
import { useSave } from "../use-save.ts";
import { useSettings } from "../use-settings.ts";
import { EmergencyStop } from "./emergency-stop.tsx";
import { limitsText, unsetLimitsText } from "./limit-texts.ts";

/** Who sends the orders that an AI in the terminal makes, and what holds it back. */
export function TerminalOrdersSection() {
  const { view } = useSettings();
  // Two separate savers, so that a failure is shown beside the control that caused it and saving
  // one doesn't touch the other's error.
  const orders = useSave();
  const awake = useSave();
  const title = t("Order dari AI di Terminal");
  // Undefined while the settings load: no tag is shown, no card is given as chosen, and the
  // warning part stays away.
  const sender = view?.terminalOrders;
  // The keep-awake switch is drawn as on but disabled until the settings are there, so a click
  // can't save the opposite of a value that isn't known yet.
  return (
    <SettingsSection
      title={title}
      tag={sender && (sender === "slip" ? t("Tinjau di slip") : t("AI mengirim sendiri"))}
      tone={sender === "auto" ? "warn" : undefined}
    >
      <p>{t("Siapa yang mengirim order yang dibuat AI di panel Terminal. Batas risiko diperiksa di kedua pilihan.")}</p>
      <ChoiceCards
        label={title}
        value={sender}
        options={[
          {
            value: "auto",
            name: t("AI mengirim sendiri"),
            about: t(
              "AI membuka, menutup, dan mengubah order tanpa klik dari Anda, selama masih di dalam batas risiko. Cocok untuk agent yang berjalan sendiri.",
            ),
          },
          {
            value: "slip",
            name: t("Saya tinjau di slip"),
            about: `${t(
              "AI hanya menyiapkan. Slip muncul di jendela ZUV dan order baru terkirim setelah Anda menekan kirim.",
            )} ${t("Ini tidak menahan AI yang dengan sengaja menyambung sebagai AI luar.")}`,
          },
        ]}
        onChange={(terminalOrders) => void orders.save({ terminalOrders })}
      />
      {orders.error && <ErrorText>{orders.error}</ErrorText>}
      {sender === "auto" && <WhatHoldsIt />}
      <p className="settings-hint">
        {t(
          "Berlaku seketika. AI yang sedang berjalan di Terminal perlu dimulai ulang supaya membaca petunjuk barunya.",
        )}
      </p>
      <Toggle
        checked={view?.keepAwake ?? true}
        disabled={!view}
        onChange={(keepAwake) => void awake.save({ keepAwake })}
        label={t(
          "Cegah komputer tidur selama order bersyarat atau tugas terjadwal menunggu, pantauan menyala, peluang Tim berjalan, atau EA menjaga stop otomatis atau target grid",
        )}
        hint={
          <>
            {isMac()
              ? t(
                  "Layar tetap boleh mati. Otomasi berhenti bila komputer tidur, ZUV ditutup lewat Keluar, atau MT5 terputus.",
                )
              : t(
                  "Layar tetap boleh mati. Otomasi berhenti bila komputer tidur, jendela ZUV ditutup, atau MT5 terputus.",
                )}{" "}
            <a href="#/otomasi">{t("Lihat yang menunggu")}</a>
          </>
        }
      />
      {awake.error && <ErrorText>{awake.error}</ErrorText>}
      <EmergencyStop />
    </SettingsSection>
  );
}

/**
 * Is mounted only for "auto", where no click of the user stands between the AI and the order.
 */
function WhatHoldsIt() {
  const { mode, accounts, active } = useApp();
  // Any other known mode gets the simulation text. While the mode is still empty the paragraph
  // stays blank, so neither claim is made too early.
  const live = mode === "LIVE";
  // The account's name goes through accountName with this setting, so the limits text respects the
  // choice to hide account numbers.
  const hidden = useHideAccountNumbers();
  // The limits in effect for the account, or undefined before they are known; the paragraphs about
  // them are then left out and the link to the risk settings remains.
  const limits = useAccountRisk()?.effective;
  // A text naming the limits that aren't set, or nothing if both are. With a daily loss of 1500
  // and no risk per order, it names the risk alone, while limitsText tells the daily loss.
  const unset = limits && unsetLimitsText(limits);
  // The remark that the limits belong to one account appears when there is an active account and
  // more than one in all; with a single account it would say nothing new.
  return (
    <div className="settings-note">
      <p data-live={live || undefined}>
        {live ? (
          <b>{t("Mode LIVE: order dari AI langsung ke broker dengan uang sungguhan.")}</b>
        ) : (
          mode && t("Mode simulasi: order dari AI hanya divalidasi, tidak dikirim ke broker.")
        )}
      </p>
      {limits && (
        <p>
          {limitsText(limits)}{" "}
          {active &&
            accounts.length > 1 &&
            t("Ini batas akun {name}; akun lain bisa punya batas sendiri.", { name: accountName(active, hidden) })}
        </p>
      )}
      {unset && <p className="warn">{unset}</p>}
      <a href="#/pengaturan/order/risk-limits">{t("Atur batas risiko")}</a>
    </div>
  );
}
