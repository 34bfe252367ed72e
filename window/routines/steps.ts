/*
 * Defines the kinds of routine steps with their starting values, the choices that the editor
 * offers, and the texts that describe a step to the reader. The text functions take the stored
 * values and fall back to the raw identifier where no name is known, so that steps with outdated
 * values can still be shown. The remaining helpers keep the AI step last and switch chart steps
 * between a fixed symbol and the open one; they return new arrays and leave their input as it was.
 */
import { type Phrase, t, tText } from "../../shared/i18n/t.ts";
import { ACTIVE_SYMBOL, type RoutineStep, type StepOf } from "../../shared/routines.ts";
import { chartKindLabel } from "../base/chart/kinds/chart-kinds.ts";
import { joined } from "../base/joined.ts";
import { isScreen, SCREENS } from "../base/routes.ts";
import { isPanelTab, panelTabName } from "../market/state.ts";
import { scriptStudies } from "../studies/scripts/script-studies.ts";

export type StepKind = RoutineStep["do"];

/** In the order in which they are offered, each with the step that it begins as. */
export const ROUTINE_STEP_KINDS: { [Kind in StepKind]: { label: Phrase; fresh: StepOf<Kind> } } = {
  chart: { label: "Buka chart", fresh: { do: "chart", timeframe: "H1" } },
  indicator: { label: "Pasang indikator", fresh: { do: "indicator", type: "ema", inputs: { n: 50 } } },
  layout: { label: "Tata letak", fresh: { do: "layout", charts: 2 } },
  style: { label: "Jenis chart", fresh: { do: "style", kind: "candles" } },
  screen: { label: "Buka layar", fresh: { do: "screen", screen: "kalender" } },
  workspace: { label: "Muat workspace", fresh: { do: "workspace", name: "" } },
  look: { label: "Tema", fresh: { do: "look", theme: "dark" } },
  ask_ai: { label: "Minta AI di Terminal", fresh: { do: "ask_ai", prompt: "" } },
};

/**
 * Each call gives a new object, which the step list relies on to tell rows apart. The copy is
 * shallow: an indicator's `inputs` is still the object in the table, so an edit must replace it,
 * not write into it.
 */
export const defaultRoutineStep = (kind: StepKind): RoutineStep => ({ ...ROUTINE_STEP_KINDS[kind].fresh });

const words = (list: string): readonly string[] => list.split(" ");
/**
 * These are the stored identifiers, not labels; `screenName` and `tabName` turn them into what the
 * user reads. `words` splits on single spaces, so an identifier can't contain one.
 */
export const ROUTINE_SCREENS = words("ringkasan pasar kalender order alert otomasi jurnal report analytic");
export const ROUTINE_PANEL_TABS = words("posisi analisis berita gambar data alert watchlist");
export const ROUTINE_TIMEFRAMES = words("M1 M5 M15 M30 H1 H4 D1 W1 MN1");

/**
 * Inputs of n 50 give "n=50", several are parted by commas, and absent inputs give an empty
 * string.
 */
export const inputsText = (inputs: StepOf<"indicator">["inputs"] = {}): string =>
  Object.entries(inputs)
    .map(([key, value]) => `${key}=${value}`)
    .join(", ");

/** As the menu names it. */
export function screenName(screen: string): string {
  // Both an unknown screen and a known one without a menu entry end up without a label, and are
  // shown by their identifier.
  const label = isScreen(screen) && SCREENS[screen].menu?.label;
  return label ? tText(label) : screen;
}

export const tabName = (tab: string): string => (isPanelTab(tab) ? panelTabName(tab) : tab);

const THEME_NAMES = { light: "Terang", dark: "Gelap", system: "Ikut sistem" } as const satisfies Record<string, Phrase>;
export const themeName = (theme: StepOf<"look">["theme"]): string => t(THEME_NAMES[theme]);

const shownText = ({ symbol, timeframe }: Omit<StepOf<"chart">, "do">) =>
  joined(" ", symbol === ACTIVE_SYMBOL ? t("simbol yang dibuka") : symbol, timeframe);

/**
 * An explicit `charts` wins, even over a different number of slots. Without it three slots count
 * as 3, and missing or empty slots as 1; that last case needs `||`, since a length of 0 would pass
 * through `??`.
 */
export const chartsOf = ({ charts, slots }: StepOf<"layout">): number => charts ?? (slots?.length || 1);

/** One line for a step, in the reader's language. */
export function routineStepText(step: RoutineStep): string {
  switch (step.do) {
    case "chart":
      return t("Buka chart {what}", { what: shownText(step) });
    case "indicator":
      // A script study is shown by its own name; any other type is put in capitals, so "ema"
      // becomes "EMA".
      return t("Pasang indikator {what}", {
        what: joined(
          " ",
          scriptStudies.get(step.type)?.name ?? step.type.toUpperCase(),
          inputsText(step.inputs),
          step.computed_on,
        ),
      });
    case "layout":
      // The number of charts comes first, then what each slot holds, told in the same way as a
      // chart step.
      return joined(
        ": ",
        t("Tata letak {n} chart", { n: chartsOf(step) }),
        joined(", ", ...(step.slots ?? []).map(shownText)),
      );
    case "style":
      return t("Jenis chart {what}", { what: chartKindLabel(step.kind ?? "") });
    case "screen":
      return t("Buka layar {what}", { what: joined(", ", screenName(step.screen), step.tab && tabName(step.tab)) });
    case "workspace":
      return t("Muat workspace {what}", { what: step.name });
    case "look":
      return t("Tema {what}", { what: themeName(step.theme) });
    case "ask_ai":
      return t("Minta AI di Terminal: {what}", { what: step.prompt });
  }
}

/**
 * Accepts undefined so that a caller may ask about the step after the last one.
 */
export const asksAi = (step: RoutineStep | undefined): boolean => step?.do === "ask_ai";

/** The AI is asked once, when everything else is in place. */
export const askingLast = (steps: readonly RoutineStep[]): RoutineStep[] => [
  ...steps.filter((step) => !asksAi(step)),
  ...steps.filter(asksAi).slice(0, 1),
];

export const usesOpenSymbol = (step: RoutineStep): boolean => step.do === "chart" && step.symbol === ACTIVE_SYMBOL;

/**
 * Turning it on replaces the symbol of each chart step that has one, so EURUSD becomes the marker
 * and is not remembered. Turning it off only removes the marker, which leaves the step without a
 * symbol rather than bringing EURUSD back.
 */
export function withOpenSymbol(steps: readonly RoutineStep[], on: boolean): RoutineStep[] {
  return steps.map((step) => {
    // Chart steps without a symbol keep whatever chart is there, so they are left alone in both
    // directions. Steps that need no change are returned as the same objects, which keeps their
    // identity for the row keys.
    if (step.do !== "chart" || !step.symbol) return step;
    if (on) return { ...step, symbol: ACTIVE_SYMBOL };
    return usesOpenSymbol(step) ? { ...step, symbol: undefined } : step;
  });
}
