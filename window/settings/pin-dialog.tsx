/*
 * One dialog for setting, changing and removing the PIN. The mode picks the texts, the fields that
 * are shown and the call that is made. Typed PINs live only in this component's state; submit
 * checks them, sends them to the main process, and then either reports through onDone or shows why
 * it was refused.
 */
import { useState } from "react";
import { errorText } from "../../shared/error-text.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { PinView } from "../../shared/pin.ts";
import { windowApi } from "../base/api.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { PinField } from "../pin/field.tsx";
import { PIN_LENGTH } from "../pin/pad.ts";
import { pinProblemText, refusedPinText } from "../pin/state.ts";

export type PinDialogMode = "set" | "change" | "off";

const TEXTS = {
  set: {
    title: "Atur PIN",
    about: "PIN 6 angka untuk mengunci ZUV. Ingat baik-baik.",
    submit: "Simpan PIN",
    done: "PIN disimpan",
  },
  change: {
    title: "Ubah PIN",
    about: "Masukkan PIN baru dua kali.",
    submit: "Simpan PIN baru",
    done: "PIN baru disimpan",
  },
  off: {
    title: "Matikan PIN",
    about: "ZUV tidak akan terkunci lagi, termasuk kunci otomatis dan Touch ID.",
    submit: "Matikan PIN",
    done: "PIN dimatikan",
  },
} as const satisfies Record<PinDialogMode, Record<string, Phrase>>;

interface PinDialogProps {
  mode: PinDialogMode;
  pin: PinView;
  onClose(): void;
  /** Gets what there is to tell. */
  onDone(text: string): void;
}

/** Sets, changes or removes the PIN. */
export function PinDialog({ mode, pin, onClose, onDone }: PinDialogProps) {
  const [current, setCurrent] = useState("");
  const [next, setNext] = useState("");
  const [again, setAgain] = useState("");
  const [error, setError] = useState<string>();
  const [busy, setBusy] = useState(false);
  const texts = TEXTS[mode];
  // An account of the current PIN is asked only where one exists and the mode isn't "set".
  const asksCurrent = pin.set && mode !== "set";
  // The fields that must be full before sending. Changing an existing PIN needs three, a first PIN
  // two, and switching off an existing one just the current PIN.
  const needed = [...(asksCurrent ? [current] : []), ...(mode === "off" ? [] : [next, again])];
  const ready = !busy && needed.every((text) => text.length === PIN_LENGTH);

  const submit = async () => {
    // The dialog gets onSubmit apart from the button's disabled state, so the condition is tested
    // here again. It also keeps a second submit from starting while one is running.
    if (!ready) return;
    // Compared before anything is sent, so a typing slip never reaches the main process. Switching
    // off has no repeated PIN to compare.
    if (mode !== "off" && next !== again) return setError(pinProblemText("mismatch"));
    setError(undefined);
    setBusy(true);
    try {
      const answer = await (mode === "off"
        ? windowApi.pinDisable(current)
        : windowApi.pinSet(next, asksCurrent ? current : undefined));
      // Success is only reported; closing is left to the caller. A refusal with an error code gets
      // that problem's text, along with held, and one without a code is worded from the whole
      // answer. The typed PINs stay in their fields.
      if (answer.ok) onDone(t(texts.done));
      else setError(answer.error ? pinProblemText(answer.error, answer.held) : refusedPinText(answer));
    } catch (error) {
      // A call that rejects ends up as text as well, so the line that clears busy is still reached
      // and the dialog can be used again.
      setError(errorText(error));
    }
    setBusy(false);
  };
  return (
    <Dialog
      title={t(texts.title)}
      light
      onClose={onClose}
      onSubmit={() => void submit()}
      actions={
        <>
          <Button onClick={onClose}>{t("Batal")}</Button>
          <Button kind={mode === "off" ? "danger" : "main"} type="submit" disabled={!ready}>
            {t(texts.submit)}
          </Button>
        </>
      }
    >
      <p className="muted">{t(texts.about)}</p>
      {asksCurrent && <PinField label={t("PIN sekarang")} value={current} onChange={setCurrent} first />}
      {mode !== "off" && (
        <>
          <PinField label={t("PIN baru")} value={next} onChange={setNext} first={!asksCurrent} />
          <PinField
            label={t("Ulangi PIN baru")}
            value={again}
            onChange={setAgain}
            hint={t("Bukan angka sama semua (111111) dan bukan berurutan (123456).")}
          />
        </>
      )}
      {error && <ErrorText>{error}</ErrorText>}
    </Dialog>
  );
}
