import { useEffect, useMemo, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { AccountTag } from "../../account/widgets.tsx";
import { useApp } from "../../base/app-context.ts";
import { formatNumber } from "../../base/format.ts";
import { type Edits, isOvertaken, NO_EDITS, overtakenText, withTyped } from "../../base/state/edits.ts";
import { AI_DENY, aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { enterAlone } from "../../base/widgets/enter-alone.ts";
import { Restored } from "../../base/widgets/restored.tsx";
import { useEaCopied } from "../ea/copies.ts";
import { useAwayText } from "../obstacle.ts";
import { AlertStateChip } from "../state-chip.tsx";
import { priceAlerts } from "../store.ts";
import { useTelegramStatus } from "../telegram-status.ts";
import { type AlertDialogDraft, choicesOf } from "./draft.ts";
import { type AlertForm, eaCanKeep, eaCopyOf, farText, firstForm, hasHappened, submitAlertDialog } from "./form.ts";
import { leave, leftOf, takeUp } from "./left.ts";
import { Notices, telegramReady } from "./notices.tsx";
import { Conditions, Expiry, Message, Trigger } from "./sections.tsx";
import "../alerts.css";
import "./dialog.css";

interface AlertDialogProps {
  /** Read once, when it opens. */
  draft: AlertDialogDraft;
  /** Of the draft's symbol, live. */
  bid?: number;
  onClose(): void;
  onSaved?(text: string): void;
  /** Leaves the dialog for the settings. */
  onSettings(): void;
}

/** The second press of an unsteady hand is no answer to what the first has brought. */
const REST_MS = 1200;

/** Makes a price alert, or changes one. */
export function AlertDialog({ draft, bid, onClose, onSaved, onSettings }: AlertDialogProps) {
  const [first] = useState(() => takeUp(draft));
  const [choices, setChoices] = useState(first.choices);
  const { symbol, edit, account } = choices;
  // An AI may change the alert meanwhile: what its user hasn't touched here follows it.
  const latest = priceAlerts.use().find(({ id }) => id === edit?.id);
  if (latest && latest !== edit) setChoices({ ...choices, edit: latest });
  const stored = useMemo(() => firstForm(choices), [choices]);
  const [restored, setRestored] = useState(first.restored);
  const [edits, setEdits] = useState<Edits<AlertForm>>(first.edits);
  const form = { ...stored, ...edits.typed };
  const [error, setError] = useState("");
  const [busy, setBusy] = useState(false);
  // As the conditions were typed, or its user has read that the price has passed them since.
  const [knownBid, setKnownBid] = useState(first.bid ?? bid);
  if (knownBid === undefined && bid !== undefined) setKnownBid(bid);
  const isBegun = edits !== NO_EDITS;
  useEffect(() => {
    if (isBegun) leave(choices, edits, knownBid);
  }, [isBegun, choices, edits, knownBid]);
  const [farKnown, setFarKnown] = useState(false);
  const telegram = useTelegramStatus();
  const { accounts } = useApp();
  const mainButton = edit ? t("Simpan") : t("Buat alert");
  const isCopied = useEaCopied();
  const inEa = (edit ? isCopied(edit) : form.eaCopy) && eaCanKeep(form, choices, bid);
  // A new one gets its copy only once the expert is back.
  const unwatched = useAwayText(account, edit && inEa);

  // If this dialog is closed while the expert is asked, it must not close the dialog that came after it.
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  /** What was left of another alert stays, unless something was typed here. */
  function forget(): void {
    if (isBegun) leftOf(choices).clear();
  }

  function close(): void {
    forget();
    onClose();
  }

  function change(patch: Partial<AlertForm>): void {
    setEdits((now) => withTyped(now, stored, patch));
    if (patch.main) setKnownBid(bid);
    if (patch.main || patch.extras) setFarKnown(false);
    setError("");
  }

  /** What its user has to read before they press once more. */
  function question(): string | undefined {
    if (isOvertaken(stored, edits)) {
      setEdits(withTyped(NO_EDITS, stored, edits.typed));
      return overtakenText();
    }
    if (bid !== undefined && hasHappened(form, choices, knownBid, bid)) {
      setKnownBid(bid);
      const price = formatNumber(bid, choices.digits);
      return t(
        "Harga sudah melewati syarat ini sejak Anda mengisinya, dan sekarang {price}. Tekan sekali lagi kalau alert tetap mau dipasang.",
        { price },
      );
    }
    const far = farKnown ? undefined : farText(form, choices, bid);
    if (far) setFarKnown(true);
    return far;
  }

  async function save(): Promise<void> {
    setBusy(true);
    const asked = question();
    if (asked) {
      setTimeout(setBusy, REST_MS, false);
      return setError(asked);
    }
    const circumstances = {
      ...{ bid, telegramReady: telegramReady(telegram), now: Date.now() },
      unwatched,
      enterAlone: enterAlone(mainButton),
    };
    const { ok, text } = await submitAlertDialog(form, choices, circumstances);
    setBusy(false);
    if (!ok) return setError(text);
    onSaved?.(text);
    if (shown.current) close();
  }

  // The team's case is opened as the user's own wish, and may trade: no AI sets such an alert, or words its message.
  const asksTeam = form.notify.team !== undefined;
  const section = { form, choices, change };
  // The refusal stands at the foot, which never scrolls out of sight.
  const actions = (
    <>
      {error && (
        <p className="al-refusal loss" role="alert">
          {error}
        </p>
      )}
      <Restored
        of={{
          restored,
          reset() {
            forget();
            setRestored(false);
            setChoices(choicesOf(draft));
            setEdits(NO_EDITS);
            setKnownBid(bid);
            setError("");
          },
        }}
      />
      <p className="al-hint">
        {accounts.length > 1 && <AccountTag a={accounts.find(({ key }) => key === account)} />}{" "}
        {(edit?.state === "fired" || edit?.state === "expired") && t("Setelah disimpan, alert ini aktif lagi.")}{" "}
        {edit?.state === "paused" ? (
          <AlertStateChip state="paused" />
        ) : (
          (unwatched ??
          (inEa
            ? t("Dipantau oleh aplikasi ini, dan oleh EA MetaTrader juga saat aplikasi ditutup, selama MT5 terbuka.")
            : t("Dipantau oleh aplikasi ini: hanya aktif saat aplikasi berjalan.")))
        )}
      </p>
      <Button onClick={close}>{t("Batal")}</Button>
      <Button kind="main" type="submit" disabled={busy} {...(asksTeam && AI_DENY)}>
        {mainButton}
      </Button>
    </>
  );
  return (
    <Dialog
      title={edit ? t("Ubah alert di {symbol}", { symbol }) : t("Buat alert di {symbol}", { symbol })}
      className="al-dialog"
      // A press beside the dialog closes it only when nothing typed would be lost.
      light={!isBegun}
      closeButton
      onClose={close}
      onSubmit={() => void save()}
      actions={actions}
      ai={aiConfirm("alert")}
    >
      <Conditions {...section} />
      <Trigger {...section} />
      <Expiry {...section} />
      <Message {...section} />
      <Notices
        {...section}
        telegram={telegram}
        eaCopyOffered={eaCopyOf(form, choices, bid) !== undefined}
        onSettings={onSettings}
      />
    </Dialog>
  );
}
