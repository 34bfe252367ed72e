/*
 * Shows the steps of a routine as an ordered list that can be edited, moved, deleted and extended.
 * The steps belong to the caller: each action builds a new array and hands it to `onChange`, and
 * the list is drawn again from what comes back. A step that asks the AI is kept last and single,
 * through disabled move buttons and through `askingLast` when steps are added. Row numbers are
 * kept outside the components, by step object, to serve as React keys.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_ROUTINE_STEPS, type RoutineStep } from "../../shared/routines.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Select } from "../base/widgets/select.tsx";
import { RoutineStepEditor } from "./step-editor.tsx";
import { askingLast, asksAi, defaultRoutineStep, ROUTINE_STEP_KINDS, type StepKind } from "./steps.ts";
import { currentViewSteps } from "./view-state.ts";

/** Each step's row. It stays the same while the step is edited and moved, so that the row keeps the focus. */
const rows = new WeakMap<RoutineStep, number>();
/**
 * Counts up across all lists and is never reset, so a number is not given to a second row.
 */
let lastRow = 0;
function rowOf(step: RoutineStep): number {
  // Looks the number up by object identity: two equal steps get different rows as long as they are
  // separate objects.
  const row = rows.get(step) ?? ++lastRow;
  rows.set(step, row);
  return row;
}

interface StepListProps {
  steps: readonly RoutineStep[];
  onChange(steps: readonly RoutineStep[]): void;
}

/**
 * An AI step can't move up, and the step right above it can't move down, as either would put
 * another step after it.
 */
function StepRow({ steps, at, onChange }: StepListProps & { at: number }) {
  const step = steps[at];
  const n = at + 1;
  // With steps A, B, C and `at` 1, moving up first writes A over B, giving A, A, C, then B at
  // index 0, giving B, A, C. `with` throws on an index outside the array, which the disabled
  // buttons at both ends prevent.
  const swapWith = (other: number) => onChange(steps.with(at, steps[other]).with(other, step));
  const edit = (edited: RoutineStep) => {
    // The edited step is a new object, so it must inherit the row number before `onChange` leads
    // to a new render. Otherwise it would get a fresh key, and React would rebuild the row and
    // lose the focus while typing.
    rows.set(edited, rowOf(step));
    onChange(steps.with(at, edited));
  };
  return (
    <li>
      <span className="routine-step-name">
        <span className="muted">{n}.</span> {t(ROUTINE_STEP_KINDS[step.do].label)}
      </span>
      <div className="routine-step-fields">
        <RoutineStepEditor step={step} onChange={edit} />
      </div>
      <div className="routine-step-moves">
        <IconButton
          label={t("Naikkan langkah {n}", { n })}
          disabled={at === 0 || asksAi(step)}
          onClick={() => swapWith(at - 1)}
        >
          <Icon name="up" size={16} />
        </IconButton>
        <IconButton
          label={t("Turunkan langkah {n}", { n })}
          disabled={n === steps.length || asksAi(steps[n])}
          onClick={() => swapWith(at + 1)}
        >
          <Icon name="down" size={16} />
        </IconButton>
        <IconButton label={t("Hapus langkah {n}", { n })} onClick={() => onChange(steps.toSpliced(at, 1))}>
          <Icon name="trash" size={16} />
        </IconButton>
      </div>
    </li>
  );
}

/** The steps of the routine that is being edited, and the ways to add some. */
export function StepList({ steps, onChange }: StepListProps) {
  const [chosen, choose] = useState<StepKind>("chart");
  const asked = steps.some(asksAi);
  // The chosen kind may have become unavailable since, as when an AI step was just added. Falling
  // back here keeps both the select and the add button off a second one.
  const kind = asked && chosen === "ask_ai" ? "chart" : chosen;
  // Can be negative for a list that is already too long. The add buttons are disabled from zero
  // down, which matters because `slice` would count a negative end from the back.
  const room = MAX_ROUTINE_STEPS - steps.length;
  // If there are too many steps, new ones are cut, never those that the user wrote.
  const add = (added: RoutineStep[]) => onChange(askingLast([...steps, ...added.slice(0, room)]));
  return (
    <fieldset className="routine-steps">
      <legend>{t("Langkah, dijalankan dari atas ke bawah")}</legend>
      {steps.length === 0 ? (
        <p className="muted">{t("Belum ada langkah. Ambil dari chart terakhir Anda, atau tambahkan satu per satu.")}</p>
      ) : (
        <ol>
          {steps.map((step, at) => (
            <StepRow key={rowOf(step)} steps={steps} at={at} onChange={onChange} />
          ))}
        </ol>
      )}
      <div className="routine-step-fields">
        <Select
          label={t("Jenis langkah")}
          value={kind}
          options={Object.values(ROUTINE_STEP_KINDS).map(({ label, fresh }) => ({
            value: fresh.do,
            label: t(label),
            disabled: asked && asksAi(fresh),
          }))}
          onChange={choose}
        />
        <Button disabled={room <= 0} onClick={() => add([defaultRoutineStep(kind)])}>
          {t("Tambah langkah")}
        </Button>
        <Button disabled={room <= 0} onClick={() => add(currentViewSteps(currentAccountKey()))}>
          {t("Ambil dari chart terakhir")}
        </Button>
      </div>
    </fieldset>
  );
}
