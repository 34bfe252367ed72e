/*
 * Takes a PIN in a dialog, has it checked through windowApi, and answers the caller with yes when
 * it is accepted or no when the dialog is closed or cancelled. The digits stay in this component's
 * state. A refusal clears them and shows an error, and the dialog stays open for another try.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { PinField } from "./field.tsx";
import { PIN_LENGTH } from "./pad.ts";
import { pinProblemText, refusedPinText } from "./state.ts";

interface PinConfirmDialogProps {
  /** What the PIN is for. */
  reason: string;
  onDone(yes: boolean): void;
  /** What needs no PIN. */
  children?: ReactNode;
}

/** Asks for the PIN in the open window, before a guarded place. */
export function PinConfirmDialog({ reason, onDone, children }: PinConfirmDialogProps) {
  const [pin, setPin] = useState("");
  const [error, setError] = useState<string>();
  const [busy, setBusy] = useState(false);
  // Both the button and submit go by this, so neither a half-typed PIN nor a second submit during
  // a call is sent.
  const ready = pin.length === PIN_LENGTH && !busy;

  const type = (next: string) => {
    setPin(next);
    setError(undefined);
  };
  const submit = async () => {
    if (!ready) return;
    setBusy(true);
    // A failed call becomes undefined, which gets the general text below and not the one for a
    // wrong PIN.
    const answer = await windowApi.pinConfirm(pin).catch(() => undefined);
    setBusy(false);
    if (answer?.ok) return onDone(true);
    setPin("");
    setError(answer ? refusedPinText(answer) : pinProblemText("bad"));
  };
  return (
    <Dialog
      title={t("Masukkan PIN")}
      light
      onClose={() => onDone(false)}
      onSubmit={() => void submit()}
      actions={
        <>
          <Button onClick={() => onDone(false)}>{t("Batal")}</Button>
          <Button kind="main" type="submit" disabled={!ready}>
            {t("Lanjut")}
          </Button>
        </>
      }
    >
      <p className="muted">{reason}</p>
      <PinField label="PIN" value={pin} onChange={type} first />
      {error && <ErrorText>{error}</ErrorText>}
      {children}
    </Dialog>
  );
}
