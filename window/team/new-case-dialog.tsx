/*
 * Shows the dialog in which a team case is arranged, and sends it with `open_team_case`. What the
 * user enters lives in an `Unsent` draft, one for simulations and one for other cases, and is laid
 * over the defaults to give the values on screen. Submitting checks the form, calls the tool, and
 * lets the answer decide between `onOpened` and `onScheduled`. After either, the draft is
 * forgotten and the dialog closes; after a failure both stay, so the user can correct and try
 * again.
 */
import { useState } from "react";
import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../shared/no-order.ts";
import { failed } from "../../shared/result.ts";
import { MAX_TEAM_REQUEST, type TeamCase, teamMode } from "../../shared/team.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import { asksForAccount } from "../account/choice.ts";
import { AccountLine } from "../account/widgets.tsx";
import { callTool } from "../base/data/call-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { enterAlone } from "../base/widgets/enter-alone.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { Restored } from "../base/widgets/restored.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { defaultSchedule, editableSchedule, scheduleRequest, validateSchedule } from "../schedule/editable.ts";
import { SchedulePicker } from "../schedule/picker.tsx";
import { scheduleText } from "../schedule/texts.ts";
import { SymbolNotAllowedNote } from "../symbols/allow-symbol.tsx";
import { SymbolCombobox } from "../symbols/combobox.tsx";
import { OnlySimulates } from "./only-simulates.tsx";
import { OrdersWait } from "./orders-wait.tsx";
import { modeOptions, numberText, TEAM_REQUEST_EXAMPLES } from "./texts.ts";
import { WordsHeeded } from "./words-heeded.tsx";
import "./dialogs.css";

type Mode = TeamCase["mode"];

/**
 * Length from which the counter is marked as near the limit: at 8999 characters `data-near` is
 * absent, at 9000 it is "1".
 */
const NEAR_THE_END = 9000;

/**
 * The draft as it is kept. The optional fields are there once the user has touched them; until
 * then `usual` supplies their values.
 */
const typedCase = z.object({
  symbol: z.string(),
  request: z.string(),
  /** Absent until one is chosen, so that the next look at the form follows the user's setting. */
  mode: teamMode.optional(),
  later: z.boolean().optional(),
  schedule: editableSchedule.optional(),
});
type TypedCase = z.infer<typeof typedCase>;

const unsentCase = new Unsent("case", typedCase);
/** Apart, since a mode that was chosen for a simulation isn't meant for real orders. */
const unsentSimulation = new Unsent("simulated-case", typedCase);

/**
 * A click on an example replaces the whole request and doesn't add to it. The counter measures the
 * text as typed, while `submit` sends it trimmed.
 */
function RequestField({ value, onChange }: { value: string; onChange(request: string): void }) {
  return (
    <div className="team-request-field">
      <Field label={t("Permintaan")}>
        {(control) => (
          <LimitedArea
            {...control}
            rows={5}
            most={MAX_TEAM_REQUEST}
            placeholder={t("Tulis dengan kata-kata sendiri apa yang ingin dicari tim.")}
            value={value}
            onChange={({ target }) => onChange(target.value)}
          />
        )}
      </Field>
      <span className="team-small" data-tt-req-count data-near={value.length >= NEAR_THE_END ? "1" : undefined}>
        {numberText(value.length)} / {numberText(MAX_TEAM_REQUEST)}
      </span>
      <div className="team-examples">
        {TEAM_REQUEST_EXAMPLES.map((text) => (
          <Button key={text} small onClick={() => onChange(t(text))}>
            {t(text)}
          </Button>
        ))}
      </div>
    </div>
  );
}

/**
 * Taking the props from `SegmentedChoice<Value>` keeps `value`, `options` and `onChange` tied to
 * the same set of strings. The label is handed on as well, so the visible copy is hidden from
 * screen readers.
 */
function Choice<Value extends string>(props: Parameters<typeof SegmentedChoice<Value>>[0]) {
  return (
    <div className="team-choice">
      <span aria-hidden="true">{props.label}</span>
      <SegmentedChoice {...props} />
    </div>
  );
}

/**
 * The first match wins: a scheduled case is explained by its schedule, then a simulation as such,
 * and the mode matters just for what is left.
 */
function hintText(later: boolean, simulated: boolean, mode: Mode): string {
  if (later) {
    return t(
      "Peluang dibuka sendiri pada waktunya, selama aplikasi terbuka dan akun ini terhubung. Daftarnya ada di Otomasi.",
    );
  }
  if (simulated) return t('Simulasi: tim bekerja penuh sampai "order ini akan dikirim". Tidak ada order sungguhan.');
  return mode === "auto"
    ? t("Otomatis: aplikasi mengirim order setelah manajer risiko menyetujui. Batas risiko Anda tetap berlaku.")
    : t("Penasihat: tim berhenti sebelum order dan Anda menekan Eksekusi.");
}

interface NewCaseProps {
  /** The user's setting; the dialog may choose another for this case. */
  mode: Mode;
  simulated: boolean;
  /**
   * Gets the id of a case that was opened at once.
   */
  onOpened(id: number): void;
  /**
   * Gets a finished sentence to show, as a scheduled case has no id yet.
   */
  onScheduled(notice: string): void;
  /** Also called after either of the two above. */
  onClose(): void;
}

export function NewTeamCaseDialog({ simulated, onOpened, onScheduled, onClose, ...first }: NewCaseProps) {
  // Sent along, as the main process may have changed to another account since.
  const account = useAccountKey();
  // Keeps the account of the first render, so the draft is read, changed and forgotten under one
  // key even if the account changes while the dialog is open.
  const [of] = useState(account);
  const unsent = simulated ? unsentSimulation : unsentCase;
  const [typed, setTyped] = useUnsent<TypedCase>(unsent, () => ({ symbol: "", request: "" }), of);
  // Decided once, on the first render: text that is already there then must come from an earlier
  // draft. A draft with just a symbol isn't announced.
  const [restored, setRestored] = useState(typed.request !== "");
  // Merges into the latest draft, so two changes in a row don't undo each other. Don't pass
  // undefined for a field: the key would then exist and cover its default in the spread below.
  const change = (fields: Partial<TypedCase>) => setTyped((typed) => ({ ...typed, ...fields }));
  const setSymbol = (symbol: string) => change({ symbol });
  // Fixed for as long as the dialog is open, so a new render can't shift the default schedule or
  // the mode under the user's hands.
  const [usual] = useState(() => ({ mode: first.mode, later: false, schedule: defaultSchedule(true) }));
  // Fields of the draft win over the defaults. With the setting on "auto" and a draft without
  // `mode`, the case is "auto"; once "advisor" has been clicked, the draft decides.
  const { symbol, request, later, schedule, ...chosen } = { ...usual, ...typed };
  // A request that wants no order forces "advisor", in the form and in what is sent. The chosen
  // mode stays in the draft, so "auto" comes back as soon as the request is reworded.
  const mode = wantsNoOrder(request) ? "advisor" : chosen.mode;
  // Undefined until the combobox reports whether the symbol exists. Just an explicit false blocks
  // the form, so an unsettled lookup doesn't.
  const [known, setKnown] = useState<boolean>();
  const [error, setError] = useState<string>();
  const [busy, setBusy] = useState(false);
  const mainButton = later ? t("Jadwalkan") : t("Mulai peluang");

  // Returns the first thing that stands in the way, or undefined when the form may be sent. Empty
  // fields come before the unknown symbol, and that before the schedule.
  function problem(): string | undefined {
    if (!symbol.trim() || !request.trim()) return t("Isi simbol dan permintaannya.");
    if (known === false) {
      return t("Simbol {symbol} tidak ada di broker akun ini. Pilih dari daftar.", { symbol: symbol.trim() });
    }
    const wrong = later ? validateSchedule(schedule) : undefined;
    // Comes last, so the user sees it when nothing else is wrong. It concerns cases in which the
    // app may send orders by itself: mode "auto" and no simulation.
    return wrong ?? (mode === "auto" && !simulated ? enterAlone(mainButton) : undefined);
  }

  // Empties the form but keeps the dialog open. The new draft has no `mode`, `later` or
  // `schedule`, so these return to the defaults too.
  function reset(): void {
    setTyped({ symbol: "", request: "" });
    setRestored(false);
  }
  // Used for cancelling and after success. The dialog's own close calls `onClose` directly, so the
  // draft survives that way.
  function giveUp(): void {
    unsent.forget(of);
    onClose();
  }
  async function submit(): Promise<void> {
    const wrong = problem();
    // Also clears the message of an earlier attempt when nothing is wrong now.
    setError(wrong);
    // A simulation skips the question about the account. When `asksForAccount` returns true, the
    // submit ends here without an error, and the draft stays.
    if (wrong || (!simulated && asksForAccount())) return;
    setBusy(true);
    // `simulated` and `schedule` are left out altogether when they don't apply. `failed` turns a
    // rejected call into an ordinary answer, so the lines below run in that case too and the
    // button is freed.
    const answer = await callTool("open_team_case", {
      symbol: symbol.trim(),
      request: request.trim(),
      mode,
      account,
      ...(simulated && { simulated }),
      ...(later && { schedule: scheduleRequest(schedule, true) }),
    }).catch(failed);
    setBusy(false);
    if (!answer.ok) return setError(answer.error);
    // An answer with an id means that the case is open now; any other successful answer means that
    // it was scheduled.
    if (answer.data && "id" in answer.data) onOpened(answer.data.id);
    else {
      // The symbol in the answer is preferred to the typed one, which is the fallback when the
      // answer carries none.
      const name = stripSymbolSuffix(answer.data?.symbol ?? symbol.trim());
      onScheduled(t("Peluang {symbol} dijadwalkan: {when}.", { symbol: name, when: scheduleText(schedule) }));
    }
    giveUp();
  }

  return (
    <Dialog
      title={simulated ? t("Peluang baru (simulasi)") : t("Peluang baru")}
      className="team-dialog"
      light
      closeButton
      onClose={onClose}
      onSubmit={() => void submit()}
      actions={
        <>
          {error ? <ErrorText>{error}</ErrorText> : <Restored of={{ restored, reset }} />}
          <Button onClick={giveUp}>{t("Batal")}</Button>
          <Button kind="main" type="submit" data-tt-start disabled={busy}>
            {mainButton}
          </Button>
        </>
      }
    >
      <AccountLine of={account} />
      <div className="team-form" data-later={later ? "1" : undefined}>
        <Field label={t("Simbol")}>
          {(control) => (
            <SymbolCombobox
              autoFocus
              value={symbol}
              onChange={setSymbol}
              onPick={setSymbol}
              onKnown={setKnown}
              inputProps={control}
            />
          )}
        </Field>
        {known && <SymbolNotAllowedNote symbol={symbol.trim()} />}
        <RequestField value={request} onChange={(request) => change({ request })} />
        <div className="team-choices">
          <Choice
            label={t("Mode untuk peluang ini")}
            value={mode}
            options={modeOptions()}
            onChange={(mode) => change({ mode })}
          />
          {!simulated && (
            <Choice
              label={t("Kapan")}
              value={later ? "later" : "now"}
              options={[
                { value: "now", label: t("Sekarang") },
                { value: "later", label: t("Terjadwal") },
              ]}
              onChange={(when) => change({ later: when === "later" })}
            />
          )}
        </div>
        {later && (
          <SchedulePicker
            team
            value={schedule}
            onChange={(schedule) => {
              // A message about the old schedule may no longer hold, so it goes as soon as the
              // schedule changes.
              change({ schedule });
              setError(undefined);
            }}
          />
        )}
        <OrdersWait request={request} />
        <WordsHeeded said={[request]} account={account} />
        <p className="muted">{hintText(later, simulated, mode)}</p>
        {!simulated && <OnlySimulates account={account} />}
      </div>
    </Dialog>
  );
}
