/*
 * Reads the stored state of the market screen, the address and the settings, and turns it into the
 * two forms that routines need. captureViewState gives a ViewState, to be compared with another
 * one by diffViewIntoSteps; currentViewSteps gives steps that build the present charts from
 * nothing. Both leave hidden studies out, so to a diff, hiding a study looks the same as removing
 * it.
 */
import type { StudyInputs } from "../../core/studies/records.ts";
import { layoutChartCount } from "../../shared/chart-layouts.ts";
import type { RoutineStep } from "../../shared/routines.ts";
import { settings } from "../base/state/settings.ts";
import { readMultiChartState } from "../market/charts/multi-chart.ts";
import { chosenSymbol, chosenTimeframe, panelOpen, panelTab } from "../market/state.ts";
import { shownPair, shownStudies } from "../market/studies/shown-studies.ts";
import { chartKindOf } from "../market/symbol-prefs.ts";
import { findStudy } from "../studies/definitions.ts";
import type { StudyInstance } from "../studies/instance.ts";
import type { ViewState } from "./view-diff.ts";

/** What the screens keep of what they show, read without asking any of them. */

const visibleStudies = () => shownStudies().filter(({ hidden }) => !hidden);

/** As a person would name a study: with its figures, and with its choices only where they aren't the usual ones. */
function tellingInputs({ type, inputs }: StudyInstance): StudyInputs {
  // A type without a definition has no usual values, so its inputs stay in unless they are
  // undefined.
  const usual = (key: string) => findStudy(type)?.inputs.find((input) => input.key === key)?.def;
  // Numbers stay even at their default; any other value goes when it equals the default.
  return Object.fromEntries(
    Object.entries(inputs).filter(([key, value]) => typeof value === "number" || value !== usual(key)),
  );
}

const computedOn = ({ tf }: StudyInstance) => (tf ? { computed_on: tf } : {});

/**
 * One chart is told as no slots and active 1, which is how diffViewIntoSteps recognises it. The
 * layout decides this, not the number of stored slots. The stored index counts from 0, so 1
 * becomes chart 2.
 */
function chartsOf(account: string | undefined): Pick<ViewState, "slots" | "active"> {
  const { lay, slots, active } = readMultiChartState(account);
  if (layoutChartCount(lay) === 1) return { slots: [], active: 1 };
  return { slots: slots.map(({ symbol, tf }) => ({ symbol, timeframe: tf })), active: active + 1 };
}

export function captureViewState(account: string | undefined): ViewState {
  const symbol = chosenSymbol.get();
  // An address of #/pasar/x gives the screen pasar, and one without a screen gives ringkasan.
  return {
    screen: location.hash.replace(/^#\/?/, "").split("/")[0] || "ringkasan",
    tab: panelOpen.get() ? panelTab.get() : "",
    symbol,
    tf: chosenTimeframe.get(),
    kind: chartKindOf(symbol).get(),
    ...chartsOf(account),
    pair: shownPair(),
    studies: new Map(
      visibleStudies().map((study) => [
        study.uid,
        { type: study.type, inputs: tellingInputs(study), ...computedOn(study) },
      ]),
    ),
    theme: settings.get()?.theme,
  };
}

/** The steps that build the market screen's charts as they were last seen. */
export function currentViewSteps(account: string | undefined): RoutineStep[] {
  const { slots, active } = chartsOf(account);
  // The charts come before the studies that go on them. Inputs are passed whole here, without the
  // trimming of tellingInputs.
  return [
    slots.length > 0
      ? { do: "layout", charts: slots.length, slots, active }
      : { do: "chart", symbol: chosenSymbol.get(), timeframe: chosenTimeframe.get() },
    ...visibleStudies().map(
      (study): RoutineStep => ({ do: "indicator", type: study.type, inputs: study.inputs, ...computedOn(study) }),
    ),
  ];
}
