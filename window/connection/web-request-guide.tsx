/*
 * Lists the five steps that let MT5's experts reach this program, beside a drawing that carries
 * the same numbers. Pressing the drawing opens it larger in a dialog, which is mounted only while
 * `large` is true. The copy link within the fourth step keeps its own outcome, apart from the
 * guide's state.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { Mt5OptionsPicture } from "./mt5-options-picture.tsx";
import "./web-request-guide.css";

/**
 * Shared by the copied text and the fourth step. The link's label, the dialog's text and the
 * drawing spell the address out themselves, so a change has to reach them as well.
 */
const ADDRESS = "127.0.0.1";

function CopyAddress() {
  // Undefined until the first attempt ends, then true or false. The error below compares with
  // false for that reason: a plain "not copied" would show it before anyone has pressed.
  const [copied, setCopied] = useState<boolean>();
  // Both outcomes of copyText are handled in one `then`, so a refusal becomes the hint to type the
  // address instead of an unhandled rejection.
  const copy = () =>
    windowApi.copyText(ADDRESS).then(
      () => setCopied(true),
      () => setCopied(false),
    );
  return (
    <>
      <button type="button" className="link" onClick={() => void copy()}>
        {copied ? t("Disalin") : t("Salin 127.0.0.1")}
      </button>
      {copied === false && <span className="loss"> {t("Tidak bisa disalin, ketik saja.")}</span>}
    </>
  );
}

/** How MT5 is told that its experts may reach this program: the step that is missed most often. */
export function WebRequestGuide({ compact = false }: { compact?: boolean }) {
  const [large, setLarge] = useState(false);
  // The order gives the numbers: the list counts the entries, and the drawing numbers its MARKS
  // the same way. "request" is third here, as the mark beside the WebRequest option is. Adding or
  // moving a step means changing MARKS too; the names in front are only React keys.
  const steps: [string, ReactNode][] = [
    [
      "tab",
      <>
        {t("Di MT5 buka menu Tools, Options, lalu tab")} <b>Experts</b>{" "}
        <span className="muted">{t("(di MT5 lama: Expert Advisors)")}</span>.
      </>,
    ],
    [
      "algo",
      <>
        {t("Centang")} <b>Allow algorithmic trading</b>.
      </>,
    ],
    [
      "request",
      <>
        {t("Centang")} <b>Allow WebRequest for listed URL</b>.{" "}
        <span className="muted">{t("Allow DLL imports tidak perlu dicentang.")}</span>
      </>,
    ],
    [
      "address",
      <>
        {t('Klik "add new URL", ketik')} <b>{ADDRESS}</b>
        {t(", lalu tekan Enter.")} <CopyAddress />
      </>,
    ],
    [
      "ok",
      <>
        {t("Tekan")} <b>OK</b>.
      </>,
    ],
  ];
  // The button over the picture has no text of its own, so its aria-label is the only name that a
  // screen reader gets for it.
  return (
    <div className={compact ? "web-request-guide web-request-guide-compact" : "web-request-guide"}>
      <div className="web-request-guide-picture">
        <Mt5OptionsPicture />
        <span className="muted">{t("Klik untuk memperbesar")}</span>
        <button type="button" aria-label={t("Perbesar contoh pengaturan MT5")} onClick={() => setLarge(true)} />
      </div>
      <ol>
        {steps.map(([key, step]) => (
          <li key={key}>{step}</li>
        ))}
      </ol>
      {large && (
        <Dialog
          light
          title={t("Contoh pengaturan WebRequest di MT5")}
          className="web-request-guide-large"
          onClose={() => setLarge(false)}
          actions={
            <Button data-autofocus onClick={() => setLarge(false)}>
              {t("Tutup")}
            </Button>
          }
        >
          <Mt5OptionsPicture />
          <p className="muted">
            {t(
              "Nomor di gambar sama dengan nomor langkah. Yang wajib: tab Experts, kedua centang, 127.0.0.1 di daftar, lalu OK. Allow DLL imports dan alamat lain di daftar tidak dibutuhkan ZUV.",
            )}
          </p>
        </Dialog>
      )}
    </div>
  );
}
