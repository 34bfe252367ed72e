/*
 * Lets the user choose what a click on Sell or Buy does, and sets the bounds of the queue for the
 * mode "beast". A choice passes through `choose`: what `isSafer` accepts is saved at once,
 * anything else waits in `pending` until the question is answered. The mode and both bounds go
 * through the same `save`, which closes an open question and shows the error of the latest
 * attempt. The two number fields keep their text to themselves and hand over a value only when it
 * is whole, in range and new.
 */
import { type KeyboardEvent, useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { typedNumber } from "../base/numbers.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ChoiceCards } from "../base/widgets/choice-cards.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { useQuickOrderMode } from "../orders/quick-mode.ts";
import {
  isSafer,
  QUICK_MODES,
  type QuickMode,
  type QuickOrderChange,
  saveQuickOrderSettings,
} from "../slip/quick-settings.ts";
import { SettingsSection } from "./section.tsx";
import "./quick-sections.css";

/** What Sell and Buy on the market screen do. A mode that asks less than the present one is asked about first. */
export function QuickOrderSettings() {
  const { mode, limit, ageSec, ready } = useQuickOrderMode();
  // The mode that waits for a yes. The cards go on showing `mode`, the one in force, while the
  // question is open.
  const [pending, setPending] = useState<QuickMode>();
  const [error, setError] = useState<string>();
  // A change of this key, or leaving the page, runs the cleanup below and drops the waiting mode.
  const account = useAccountKey();
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked on one account, it must not be answered for another
  useEffect(() => () => setPending(undefined), [account]);
  // Must stay below the hooks: React needs the same hooks in the same order at every render.
  if (!ready) return null;

  const save = async (change: QuickOrderChange) => {
    // Cleared before the answer is there, so the question closes on a failure too and the mode has
    // to be chosen again. The error then stands where the question was.
    setPending(undefined);
    // The result is the error text itself; undefined after a success removes an earlier one.
    setError(await saveQuickOrderSettings(change));
  };
  const choose = (chosen: QuickMode) => {
    // A safer choice also ends a question that is still open, as `save` clears `pending`. A
    // riskier one changes nothing yet.
    if (isSafer(chosen)) void save({ mode: chosen });
    else setPending(chosen);
  };
  return (
    <SettingsSection title={t("Order cepat dari chart")} ai={AI_DENY}>
      <p>
        {t("Yang terjadi saat tombol Sell atau Buy di layar Pasar diklik.")} {t("Berlaku untuk akun aktif saja.")}
      </p>
      <ChoiceCards
        label={t("Order cepat dari chart")}
        value={mode}
        options={QUICK_MODES.map(({ id, name, about }) => ({ value: id, name: name(), about: t(about) }))}
        onChange={choose}
      />
      {pending && (
        <div role="alert" className="settings-question">
          <p>
            <b>
              {pending === "beast"
                ? t("Setiap klik langsung mengirim order market, dan klik berikutnya tidak menunggu.")
                : t("Satu klik langsung mengirim order market.")}
            </b>{" "}
            {t(
              "Tidak ada slip dan tidak ada kesempatan membatalkan. Di mode LIVE itu order sungguhan dengan uang asli; salah klik pun terkirim. Batas risiko (lot, simbol, rugi harian) tetap diperiksa.",
            )}
          </p>
          <div className="settings-actions">
            <Button onClick={() => setPending(undefined)}>{t("Batal")}</Button>
            <Button kind="main" onClick={() => void save({ mode: pending })}>
              {pending === "beast" ? t("Aktifkan Beast") : t("Aktifkan One-click")}
            </Button>
          </div>
        </div>
      )}
      {error && <ErrorText>{error}</ErrorText>}
      {mode === "beast" && (
        <>
          <div className="quick-bounds">
            <WholeNumber
              label={t("Batas antrean")}
              unit={t("klik")}
              saved={limit}
              most={1000}
              onSave={(value) => void save({ limit: value })}
            />
            <WholeNumber
              label={t("Umur antrean")}
              unit={t("detik")}
              saved={ageSec}
              most={120}
              onSave={(value) => void save({ ageSec: value })}
            />
          </div>
          <p className="settings-hint">
            {t(
              "Klik di luar batas antrean ditolak. Klik yang menunggu lebih lama dari umur antrean dibatalkan, tidak dikirim di harga yang sudah berubah. Kedua angka ini berlaku untuk semua akun.",
            )}
          </p>
        </>
      )}
      <p className="settings-hint">
        {t(
          "Menggeser garis SL, TP, dan pending order di chart selalu lewat slip. AI yang Anda izinkan menekan tombol order bisa mengirim order tanpa persetujuan Anda. Atur di Pengaturan > AI > Kendali aplikasi oleh AI.",
        )}
      </p>
      {mode !== "slip" && (
        <p role="status">
          {mode === "beast"
            ? t("Beast aktif. Tombol Sell dan Buy di layar Pasar bertanda dua petir.")
            : t("One-click aktif. Tombol Sell dan Buy di layar Pasar bertanda petir.")}
        </p>
      )}
    </SettingsSection>
  );
}

interface WholeNumberProps {
  label: string;
  unit: string;
  saved: number;
  /**
   * The highest value accepted, itself included; the lowest is 1.
   */
  most: number;
  onSave(value: number): void;
}

/** Saved only on Enter or when the field is left, as half a number is no setting. An invalid one is undone. */
function WholeNumber({ label, unit, saved, most, onSave }: WholeNumberProps) {
  // Undefined while nobody is typing, and the field then shows `saved`. An emptied field is "" and
  // stays empty, as `??` doesn't replace it.
  const [typed, setTyped] = useState<string>();
  const take = () => {
    // Puts the field back to `saved` whatever comes of the text. It also makes Enter followed by
    // leaving the field harmless: the second call finds nothing typed, gets 0 and saves nothing.
    setTyped(undefined);
    // Fractions are rounded before the range is checked: "45,4" gives 45, and "0,6" gives 1, which
    // is accepted.
    const value = Math.round(typedNumber(typed ?? "") ?? 0);
    // With `most` at 120, a typed 200 is dropped, not cut down to 120. NaN fails both comparisons,
    // so a text that is no number is dropped as well.
    if (value >= 1 && value <= most && value !== saved) onSave(value);
  };
  return (
    <Field label={label}>
      {(control) => (
        <span className="quick-bound">
          <input
            {...control}
            inputMode="numeric"
            value={typed ?? saved}
            onChange={(event) => setTyped(event.target.value)}
            onBlur={take}
            onKeyDown={(event: KeyboardEvent) => event.key === "Enter" && take()}
          />
          {unit}
        </span>
      )}
    </Field>
  );
}
