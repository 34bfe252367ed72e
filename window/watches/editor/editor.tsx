/*
 * Lets a user write a new watch or edit an existing one, and saves it with the `save_watch` tool.
 * The fields shown are the stored watch with the unsent edits laid over it, and each group of
 * fields reports its changes through the same `change`. Saving first checks the form, then the
 * account and the PIN where they are needed, and only then sends. An existing watch is read again
 * just before that, so that a change made elsewhere isn't silently overwritten.
 */
import { useMemo, useState } from "react";
import type { WatchBoardData, WatchBoardWatch } from "../../../shared/desks.ts";
import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { MAX_WATCH_BRIEF, MAX_WATCH_NAME } from "../../../shared/watch.ts";
import { asksForAccount } from "../../account/choice.ts";
import { AccountLine } from "../../account/widgets.tsx";
import { windowApi } from "../../base/api.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { formatNumber } from "../../base/format.ts";
import { isOvertaken, overtakenText, UnsentEdits, useEdits } from "../../base/state/edits.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { enterAlone } from "../../base/widgets/enter-alone.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { LimitedArea, LimitedInput } from "../../base/widgets/limited-text.tsx";
import { Restored } from "../../base/widgets/restored.tsx";
import { requireWatchPin } from "../../pin/state.ts";
import { SymbolNotAllowedNote } from "../../symbols/allow-symbol.tsx";
import { CostBox } from "./cost-box.tsx";
import { EntryFields, Switches } from "./entry-fields.tsx";
import {
  configOf,
  entryOf,
  type FormProps,
  firstForm,
  formProblem,
  watchForm,
  weeklyRounds,
  withSymbol,
} from "./form.ts";
import { HoursFields } from "./hours-fields.tsx";
import { modelChoice, useModelList } from "./models.ts";
import { EveryField, ModelField } from "./round-fields.tsx";
import { SymbolFields } from "./symbol-fields.tsx";
import "./editor.css";

/**
 * In characters: at 8,999 the counter of the brief is still muted, from 9,000 on it warns.
 */
const BRIEF_NEARLY_FULL = 9000;

const unsentWatch = new UnsentEdits("watch", watchForm.partial());
/** Apart, since one can be begun before there is any account. */
const unsentNewWatch = new UnsentEdits("new-watch", watchForm.partial());

interface WatchEditorProps {
  /** None for a new watch. */
  initial: WatchBoardWatch | undefined;
  board: WatchBoardData;
  /** The account's lot limit was raised. */
  onLimit(): void;
  /**
   * Runs after Batal, which forgets the edits first, and also when the dialog itself is closed,
   * where they are not forgotten here.
   */
  onClose(): void;
  /**
   * Runs only after the tool has answered well and the edits are forgotten.
   */
  onSaved(): void;
}

export function WatchEditor({ initial, board, onLimit, onClose, onSaved }: WatchEditorProps) {
  // The board's own copy of the watch comes before `initial`, so a newer board gives newer stored
  // values. A new watch has neither and starts from the defaults and the board's usual size.
  const stored = useMemo(
    () => firstForm(board.watches.find(({ id }) => id === initial?.id) ?? initial, board.sizing),
    [board, initial],
  );
  // The key holds both account and watch id, which keeps the edits of one watch from being laid
  // over another. A new watch has only the account as its key, or none while there is no account.
  const edits = useEdits(
    initial ? unsentWatch : unsentNewWatch,
    stored,
    initial ? `${board.account} ${initial.id}` : (board.account ?? undefined),
  );
  const { form, change } = edits;
  const [error, setError] = useState<string>();
  const [saving, setSaving] = useState(false);
  const models = useModelList();
  const fields = { form, change };
  // Only for the cost shown below; `send` works out the model again from the values that it really
  // saves.
  const { model } = modelChoice(form, models.list);
  const mainButton = t(initial ? "Simpan" : "Mulai pantauan");

  /** Without `enabled`, the watch stays on or off as it is. */
  async function save(enabled?: boolean) {
    // Whether the watch will be on after saving and act without asking, which counts "team" as
    // well as "auto". Saving an edit passes no `enabled`, so the watch's present state decides.
    const trades = (enabled ?? initial?.enabled) && entryOf(form) !== "ask";
    // An existing watch is checked against no names: its name can't be edited, and its own entry
    // on the board would count as taken.
    const problem =
      formProblem(form, initial ? [] : board.watches.map(({ name }) => name)) ??
      (trades ? enterAlone(mainButton) : undefined);
    setError(problem);
    // The account is asked for only when the watch is being switched on, so a new one can be saved
    // switched off without it.
    if (problem || (enabled && asksForAccount())) return;
    if (trades && !(await requireWatchPin())) return;
    setSaving(true);
    // A thrown error becomes a failed answer here, so `saving` is reset in either case and the
    // buttons work again. The edits are kept until an answer is good.
    const answer = await send(enabled).catch(failed);
    setSaving(false);
    if (!answer.ok) return setError(answer.error);
    edits.forget();
    onSaved();
  }

  /** The watch is read anew, so that only what was changed here is laid over it. */
  async function send(enabled: boolean | undefined) {
    // If the board can't be read, its failure is the answer and nothing is saved. If the watch is
    // no longer on it, `stored` serves as the base.
    const read = initial && (await windowApi.watchBoard());
    if (read && !read.ok) return read;
    const watch = read?.data?.watches.find(({ id }) => id === initial?.id);
    const latest = watch ? firstForm(watch, board.sizing) : stored;
    // The newly read values are made known before failing, so the form goes on from them and the
    // user can look again before saving.
    if (initial && isOvertaken(latest, edits.edits)) {
      edits.know(latest);
      return failed(overtakenText());
    }
    // If the hours were changed elsewhere and only the brief was typed here, the new hours and the
    // typed brief are saved together.
    const whole = { ...latest, ...edits.edits.typed };
    const config = configOf(whole, modelChoice(whole, models.list).model);
    return callTool("save_watch", { account: board.account ?? undefined, name: whole.name.trim(), ...config, enabled });
  }

  function giveUp() {
    edits.forget();
    onClose();
  }

  const foot = (
    <>
      {error ? <ErrorText>{error}</ErrorText> : <Restored of={edits} />}
      {board.real && entryOf(form) === "auto" && <b className="watch-live">{t("Akun LIVE: order sungguhan")}</b>}
      <Button onClick={giveUp}>{t("Batal")}</Button>
      {!initial && (
        <Button disabled={saving} onClick={() => save(false)}>
          {t("Simpan dulu")}
        </Button>
      )}
      <Button kind="main" type="submit" disabled={saving}>
        {mainButton}
      </Button>
    </>
  );
  // A typed symbol gets its note only once the broker is known to have it. The cost box is for
  // existing watches only, as a new one has no rounds to average, and it follows the model and
  // schedule now in the form.
  return (
    <Dialog
      className="watch-editor"
      title={t(initial ? "Sunting pantauan" : "Pantauan baru")}
      light
      closeButton
      onClose={onClose}
      onSubmit={() => save(initial ? undefined : true)}
      actions={foot}
    >
      <AccountLine of={board.account} />
      <Field label={t("Nama")}>
        {(control) => (
          <LimitedInput
            {...control}
            data-autofocus={!initial || undefined}
            most={MAX_WATCH_NAME}
            placeholder={t("Misalnya: Emas sesi London")}
            disabled={initial !== undefined}
            value={form.name}
            onChange={(event) => change({ name: event.target.value })}
          />
        )}
      </Field>
      <SymbolFields {...fields} />
      {withSymbol(form.symbols, form.symbolKnown ? form.typedSymbol : "").map((symbol) => (
        <SymbolNotAllowedNote key={symbol} symbol={symbol} />
      ))}
      <div className="watch-pair">
        <EveryField {...fields} />
        <ModelField {...fields} {...models} />
      </div>
      <HoursFields {...fields} />
      {initial && <CostBox average={initial.avg[model]} rounds={weeklyRounds(form)} />}
      <BriefField {...fields} />
      <EntryFields {...fields} board={board} onLimit={onLimit} onError={setError} />
      <Switches {...fields} usual={board.sizing} onExits={() => setError(undefined)} />
    </Dialog>
  );
}

function BriefField({ form: { brief }, change }: FormProps) {
  return (
    <div className="watch-brief-field">
      <span className={brief.length >= BRIEF_NEARLY_FULL ? "warn" : "muted"}>
        {formatNumber(brief.length, 0)}/{formatNumber(MAX_WATCH_BRIEF, 0)}
      </span>
      <Field label={t("Yang dicari")}>
        {(control) => (
          <LimitedArea
            {...control}
            rows={5}
            most={MAX_WATCH_BRIEF}
            placeholder={t(
              "Misalnya: pullback ke zona permintaan atau penawaran H1 searah tren H1, dengan candle M15 penolakan. Risiko banding hasil minimal 1 : 2.",
            )}
            value={brief}
            onChange={(event) => change({ brief: event.target.value })}
          />
        )}
      </Field>
    </div>
  );
}
