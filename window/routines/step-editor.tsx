/*
 * Draws the input fields for one routine step and reports each edit as a whole new step; nothing
 * is kept or saved here. The exported editor picks a field component by the step's `do`, and each
 * component turns the raw value of a control into a step of that kind. Most selects pass their
 * choices through `withOwn`, so that a stored value which is no longer offered stays visible
 * instead of looking like another choice. Empty strings stand for "not set" in the controls and
 * become undefined in optional fields.
 */
import { CHART_COUNTS } from "../../shared/chart-layouts.ts";
import { t } from "../../shared/i18n/t.ts";
import { ACTIVE_SYMBOL, MAX_PROMPT, type RoutineStep, type StepOf } from "../../shared/routines.ts";
import { THEMES } from "../../shared/settings.ts";
import { CHART_KINDS } from "../base/chart/kinds/chart-kinds.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { type Choice, Select } from "../base/widgets/select.tsx";
import { useWorkspaces } from "../market/charts/multi-chart.ts";
import { SymbolCombobox } from "../symbols/combobox.tsx";
import { IndicatorFields } from "./indicator-fields.tsx";
import {
  chartsOf,
  ROUTINE_PANEL_TABS,
  ROUTINE_SCREENS,
  ROUTINE_TIMEFRAMES,
  type StepKind,
  screenName,
  tabName,
  themeName,
} from "./steps.ts";

/**
 * `step` is narrowed to one kind, while `onChange` accepts any step. A caller must replace the old
 * step with what it gets, since edits come as new objects and never change `step` in place.
 */
interface FieldsProps<Kind extends StepKind> {
  step: StepOf<Kind>;
  onChange(step: RoutineStep): void;
}

const named = (values: readonly string[], nameOf: (value: string) => string) =>
  values.map((value) => ({ value, label: nameOf(value) }));
const asTheyAre = (values: readonly string[]) => named(values, (value) => value);

/** Adds the step's own value if it isn't offered: an AI may have written it, or it is gone since. */
function withOwn(offered: readonly Choice<string>[], own: string | undefined, remark?: string): Choice<string>[] {
  // With H1 and H4 offered, an own value of H1 returns a copy of the list as it is, whereas M7 is
  // put in front as a third choice. The remark changes only the label, so choosing that entry
  // gives back the exact stored value.
  if (!own || offered.some(({ value }) => value === own)) return [...offered];
  return [{ value: own, label: remark ? `${own} (${remark})` : own }, ...offered];
}

function ChartFields({ step, onChange }: FieldsProps<"chart">) {
  // A step for the open symbol holds a marker instead of a real symbol. The box is then emptied
  // and locked, so the marker neither shows as text nor gets overwritten by typing; the timeframe
  // can still be changed.
  const isOpenOne = step.symbol === ACTIVE_SYMBOL;
  return (
    <>
      <SymbolCombobox
        value={isOpenOne ? "" : (step.symbol ?? "")}
        disabled={isOpenOne}
        placeholder={isOpenOne ? t("simbol yang dibuka") : t("Simbol (kosong: tetap)")}
        inputProps={{ "aria-label": t("Simbol") }}
        onChange={(symbol) => onChange({ ...step, symbol: symbol.trim() || undefined })}
      />
      <Select
        label="Timeframe"
        value={step.timeframe ?? ""}
        options={[{ value: "", label: t("TF tetap") }, ...withOwn(asTheyAre(ROUTINE_TIMEFRAMES), step.timeframe)]}
        onChange={(timeframe) => onChange({ ...step, timeframe: timeframe || undefined })}
      />
    </>
  );
}

/**
 * The step's own count joins the offered ones, the Set drops it if it is there already, and the
 * numeric sort puts it in its place. Choosing a count builds the step afresh, which drops any
 * `slots`: otherwise the step could list three charts while asking for two.
 */
const LayoutFields = ({ step, onChange }: FieldsProps<"layout">) => (
  <Select
    label={t("Jumlah chart")}
    value={chartsOf(step)}
    options={[...new Set([...CHART_COUNTS, chartsOf(step)])]
      .sort((a, b) => a - b)
      .map((n) => ({ value: n, label: t("{n} chart", { n }) }))}
    onChange={(charts) => onChange({ do: "layout", charts })}
  />
);

/**
 * A step without a kind gets an extra empty entry that prompts for a choice. Once a kind is set
 * that entry is gone, so it can't be cleared again.
 */
function StyleFields({ step, onChange }: FieldsProps<"style">) {
  const kinds = CHART_KINDS.map(({ id, label }) => ({ value: id, label }));
  return (
    <Select
      label={t("Jenis chart")}
      value={step.kind ?? ""}
      options={
        step.kind ? withOwn(kinds, step.kind, t("tidak dikenal")) : [{ value: "", label: t("Pilih jenis") }, ...kinds]
      }
      onChange={(kind) => onChange({ ...step, kind })}
    />
  );
}

/**
 * Choosing a screen builds a new step without `tab`, because the panel tab is offered for one
 * screen only. Spreading the old step here would carry a hidden tab over to a screen that has no
 * field for it.
 */
const ScreenFields = ({ step, onChange }: FieldsProps<"screen">) => (
  <>
    <Select
      label={t("Layar")}
      value={step.screen}
      options={withOwn(named(ROUTINE_SCREENS, screenName), step.screen)}
      onChange={(screen) => onChange({ do: "screen", screen })}
    />
    {step.screen === "pasar" && (
      <Select
        label={t("Tab panel")}
        value={step.tab ?? ""}
        options={[
          { value: "", label: t("Tab tetap") },
          ...withOwn(named(ROUTINE_PANEL_TABS, tabName), step.tab, t("tidak dikenal")),
        ]}
        onChange={(tab) => onChange({ ...step, tab: tab || undefined })}
      />
    )}
  </>
);

function WorkspaceFields({ step, onChange }: FieldsProps<"workspace">) {
  const saved = asTheyAre(useWorkspaces().map(({ name }) => name));
  const none = saved.length === 0;
  // Names match regardless of case: a step with "scalping" selects the saved "Scalping" rather
  // than showing as not found. The step itself keeps its spelling until the user picks an entry.
  // Without a match its own name is used, and `withOwn` adds it with a remark.
  const own = saved.find(({ value }) => value.toLowerCase() === step.name.toLowerCase())?.value ?? step.name;
  const choose = { value: "", label: none ? t("Belum ada workspace tersimpan") : t("Pilih workspace") };
  return (
    <>
      <Select
        label={t("Nama workspace")}
        value={own}
        disabled={none && !own}
        options={own ? withOwn(saved, own, t("tidak ditemukan")) : [choose, ...saved]}
        onChange={(name) => onChange({ ...step, name })}
      />
      {none && <small className="muted">{t("Simpan workspace dulu dari menu tata letak di layar Pasar.")}</small>}
    </>
  );
}

const LookFields = ({ step, onChange }: FieldsProps<"look">) => (
  <Select
    label={t("Tema")}
    value={step.theme}
    options={THEMES.map((theme) => ({ value: theme, label: themeName(theme) }))}
    onChange={(theme) => onChange({ ...step, theme })}
  />
);

/** What stands here is typed into the terminal when the routine plays. */
const PromptField = ({ step, onChange }: FieldsProps<"ask_ai">) => (
  <LimitedArea
    aria-label={t("Permintaan untuk AI")}
    rows={2}
    most={MAX_PROMPT}
    placeholder={t("Misalnya: buat briefing sesi London untuk simbol ini")}
    value={step.prompt}
    onChange={({ target }) => onChange({ ...step, prompt: target.value })}
    {...aiConfirm("terminalInput")}
  />
);

/** The fields of one step. */
export function RoutineStepEditor({ step, onChange }: FieldsProps<StepKind>) {
  // Switching on `step.do` narrows the type, so each component receives just its own kind of step.
  // A new kind needs a case here, or its row would have no fields.
  switch (step.do) {
    case "chart":
      return <ChartFields step={step} onChange={onChange} />;
    case "indicator":
      return <IndicatorFields step={step} onChange={onChange} />;
    case "layout":
      return <LayoutFields step={step} onChange={onChange} />;
    case "style":
      return <StyleFields step={step} onChange={onChange} />;
    case "screen":
      return <ScreenFields step={step} onChange={onChange} />;
    case "workspace":
      return <WorkspaceFields step={step} onChange={onChange} />;
    case "look":
      return <LookFields step={step} onChange={onChange} />;
    case "ask_ai":
      return <PromptField step={step} onChange={onChange} />;
  }
}
