/*
 * Edits a routine, new or stored, in a dialog. What is typed goes into `unsentRoutine`, kept
 * outside the component by the routine's name, and is laid over the stored form to give the `form`
 * that the fields show. `keepRecording` writes into the same place, so it has to run before the
 * editor opens for its steps to be there. `save` hands the edits to `saveRoutine` and acts on the
 * outcome: it closes, shows a problem, or asks first whether the change is meant for another
 * account.
 */
import { useMemo, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_ROUTINE_NAME, MAX_RULES, type RoutineStep } from "../../shared/routines.ts";
import type { AccountView } from "../../shared/status.ts";
import { AccountLine, AccountWho } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { NO_EDITS, UnsentEdits, useEdits, withTyped } from "../base/state/edits.ts";
import { aiAllow } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { LimitedArea, LimitedInput } from "../base/widgets/limited-text.tsx";
import { Restored } from "../base/widgets/restored.tsx";
import { Select } from "../base/widgets/select.tsx";
import { Toggle } from "../base/widgets/toggle.tsx";
import { savedWorkspaces } from "../market/charts/multi-chart.ts";
import { SchedulePicker } from "../schedule/picker.tsx";
import { useSymbolList } from "../symbols/use-symbols.ts";
import { formOf, type RoutineForm, routineForm, saveRoutine } from "./save.ts";
import type { RoutineView } from "./saved.ts";
import { StepList } from "./step-list.tsx";
import { usesOpenSymbol, withOpenSymbol } from "./steps.ts";
import "./editor.css";

/** Without `initial`, a new routine. */
export interface Edited {
  initial?: RoutineView;
  /** It begins with the steps of a recording. */
  recorded?: boolean;
}

/**
 * The schema is partial because edits may hold just the fields that were touched, not a whole
 * form.
 */
const unsentRoutine = new UnsentEdits("routine", routineForm.partial());
/**
 * The key for a routine that has no stored name yet. All new routines share it, so there is one
 * unsent draft of a new routine at a time.
 */
const NEW = "";

/** Lays what was recorded into the form of a new routine, where it outlasts that form too. */
export function keepRecording(steps: readonly RoutineStep[]): void {
  // Builds on what an earlier new routine left unsent, or on no edits if there is nothing, and
  // lays the recorded steps over it.
  const left = unsentRoutine.left(NEW);
  left.set(withTyped(left.get() ?? NO_EDITS, formOf(undefined), { steps }));
}

/** Only the user says yes: what the routine asks of an AI may lead to orders on that account. */
const ElsewhereQuestion = ({ account, onNo, onYes }: { account: AccountView; onNo(): void; onYes(): void }) => (
  <Dialog
    title={t("Simpan juga untuk akun {label}?", { label: account.label })}
    urgent
    onClose={onNo}
    actions={
      <>
        <Button data-autofocus onClick={onNo}>
          {t("Batal")}
        </Button>
        <Button kind="main" onClick={onYes}>
          {t("Simpan untuk {label}", { label: account.label })}
        </Button>
      </>
    }
  >
    <AccountWho a={account} lines="login" />
    <p>
      {t("Rutinitas ini terjadwal di akun itu, bukan di akun yang sedang Anda buka. Perubahannya berlaku di sana.")}
    </p>
  </Dialog>
);

/**
 * Closing and cancelling differ: the dialog's own `onClose` leaves the unsent edits where they
 * are, so they are back when the editor opens again, while the cancel button goes through `giveUp`
 * and drops them.
 */
export function RoutineEditor({ initial, recorded, onClose }: Edited & { onClose(): void }) {
  const { suffix } = useSymbolList();
  // Kept from one render to the next as long as `initial` is the same, so that the edits are
  // compared with a steady form and not with a new object each time.
  const stored = useMemo(() => formOf(initial), [initial]);
  // Keyed by the name the routine had when the editor opened. Typing another name into the form
  // doesn't move the draft.
  const edits = useEdits(unsentRoutine, stored, initial?.name ?? NEW);
  const { form } = edits;
  // The name the routine is stored under now, as far as is known; undefined for a new one. It is
  // apart from `form.name`, which may already hold a new name, and a failed save can change it.
  const [storedAs, setStoredAs] = useState(initial?.name);
  // The runs of the schedule as last known here. They go along with each save and are replaced
  // when an outcome tells newer ones.
  const [ran, setRan] = useState(initial?.schedule?.runs);
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string>();
  // The account that the question about saving elsewhere is about; while it is set, that dialog
  // stands over the editor.
  const [asked, setAsked] = useState<AccountView>();
  const { accounts } = useApp();
  const account = useAccountKey();
  const { steps } = form;

  // Every field goes through here. An error from the last save is dropped at the first change,
  // since it may no longer hold.
  const change = (fields: Partial<RoutineForm>) => {
    edits.change(fields);
    setError(undefined);
  };
  // Serves the cancel button and a save that went well: in both cases the unsent edits have no
  // more use and mustn't turn up the next time.
  function giveUp(): void {
    edits.forget();
    onClose();
  }
  // `of` is the account the save is meant for: the active one at first, or the one just agreed to
  // in the question. With account A open and a routine scheduled on B, the first call passes A and
  // comes back with `playsOn` B; yes then calls `save` again with B.
  async function save(of = account): Promise<void> {
    setSaving(true);
    setError(undefined);
    // Takes the question away before the second try, as yes leads here without closing it.
    setAsked(undefined);
    // Read at each save and not when the editor opens, so that steps are checked against the
    // workspaces there are now.
    const ground = { suffix, workspaces: savedWorkspaces().map(({ name }) => name) };
    const outcome = await saveRoutine({ stored, edits: edits.edits, ran }, storedAs, ground, of);
    // The person has to decide first, so nothing is closed or reported as an error, and the edits
    // stay as they are.
    if (outcome.playsOn) {
      setSaving(false);
      return setAsked(accounts.find(({ key }) => key === outcome.playsOn));
    }
    // No problem means it is saved. `saving` is left on, since the dialog closes and its button
    // shouldn't come alive again before that.
    if (outcome.problem === undefined) return giveUp();
    // A save that failed may still have brought news of what is stored. The edits, the runs and
    // the name take it over here, so that the next press of the button starts from that and not
    // from the state at opening.
    if (outcome.overtakenBy) edits.know(outcome.overtakenBy);
    // An outcome that says nothing about runs leaves the known ones in place.
    if (outcome.ran !== undefined) setRan(outcome.ran);
    setSaving(false);
    setStoredAs(outcome.storedAs);
    setError(outcome.problem);
  }

  // The error takes the place of the note about restored edits, and a recording never shows that
  // note, as its steps were laid in as edits on purpose. The switch for the open symbol has no
  // field of its own in the form: it is on as soon as one step uses the open symbol, and turning
  // it rewrites the steps. Without a chart step it is disabled. The account line and the schedule
  // picker show only while the routine is scheduled.
  return (
    <Dialog
      title={initial ? t("Sunting rutinitas") : recorded ? t("Simpan rekaman") : t("Rutinitas baru")}
      className="routine-editor"
      light
      closeButton
      onClose={onClose}
      actions={
        <>
          {/* Beside the buttons the error is seen, however far the steps are scrolled. */}
          {error && <ErrorText>{error}</ErrorText>}
          <small className="muted">
            {t("{n} langkah. Tidak ada langkah order, tetapi permintaan ke AI bisa berujung order.", {
              n: steps.length,
            })}
          </small>
          {!error && !recorded && <Restored of={edits} />}
          <Button onClick={giveUp}>{t("Batal")}</Button>
          <Button kind="main" disabled={saving} onClick={() => void save()}>
            {t("Simpan")}
          </Button>
        </>
      }
      ai={aiAllow("chart")}
    >
      <Field label={t("Nama")}>
        {(control) => (
          <LimitedInput
            {...control}
            data-autofocus
            most={MAX_ROUTINE_NAME}
            value={form.name}
            onChange={({ target }) => change({ name: target.value })}
          />
        )}
      </Field>
      <StepList steps={steps} onChange={(changed) => change({ steps: changed })} />
      <Field label={t("Aturan untuk AI (opsional): dibaca AI sebagai daftar periksa sebelum mengusulkan entry")}>
        {(control) => (
          <LimitedArea
            {...control}
            rows={3}
            most={MAX_RULES}
            placeholder={t("Misalnya: entry BUY hanya bila H4 di atas EMA 200. Risiko maksimal 1% per order.")}
            value={form.rules}
            onChange={({ target }) => change({ rules: target.value })}
          />
        )}
      </Field>
      <Toggle
        label={t("Pakai simbol yang sedang dibuka")}
        hint={t(
          "Mati: selalu membuka simbol yang tertulis. Nyala: langkah chart berlaku untuk simbol di chart saat diputar.",
        )}
        checked={steps.some(usesOpenSymbol)}
        disabled={!steps.some((step) => step.do === "chart")}
        onChange={(on) => change({ steps: withOpenSymbol(steps, on) })}
      />
      <Field label={t("Jadwal: diputar sendiri pada waktunya selama ZUV terbuka")}>
        {(control) => (
          <Select<"no" | "yes">
            {...control}
            className="routine-scheduled"
            label={t("Jadwal")}
            value={form.scheduled ? "yes" : "no"}
            options={[
              { value: "no", label: t("Tidak dijadwalkan") },
              { value: "yes", label: t("Terjadwal") },
            ]}
            onChange={(choice) => change({ scheduled: choice === "yes" })}
          />
        )}
      </Field>
      {form.scheduled && <AccountLine of={initial?.schedule?.account ?? account} />}
      {form.scheduled && (
        <SchedulePicker
          value={form.schedule}
          ran={initial?.schedule?.runs}
          account={initial?.schedule?.account}
          onChange={(schedule) => change({ schedule })}
        />
      )}
      <Toggle
        label={t("Sematkan")}
        hint={t("Rutinitas tersemat tampil paling atas.")}
        checked={form.pinned}
        onChange={(pinned) => change({ pinned })}
      />
      {asked && (
        <ElsewhereQuestion account={asked} onNo={() => setAsked(undefined)} onYes={() => void save(asked.key)} />
      )}
    </Dialog>
  );
}
