import type { RoutineStep, StepOf } from "../../shared/routines.ts";
import { ROUTINE_PANEL_TABS, ROUTINE_SCREENS } from "./steps.ts";

/** One look at the window. */
export interface ViewState {
  screen: string;
  /** Of the market screen's side panel; empty while that is closed. */
  tab: string;
  symbol: string;
  tf: string;
  kind: string;
  /** None while there is one chart only. */
  slots: { symbol: string; timeframe: string }[];
  /** The chart that the studies, the chart's kind and the order buttons belong to, from 1. */
  active: number;
  /** The symbol whose studies are listed, where each symbol has its own. */
  pair: string;
  /** By uid. */
  studies: ReadonlyMap<string, Omit<StepOf<"indicator">, "do">>;
  /** None until the settings are read. */
  theme: StepOf<"look">["theme"] | undefined;
}

/** The step that recorded a study, by the study's uid. */
export type StudyMemory = Map<string, RoutineStep>;

const differ = (a: unknown, b: unknown) => JSON.stringify(a) !== JSON.stringify(b);
const opensMarket = (step: RoutineStep | undefined): step is StepOf<"screen"> =>
  step?.do === "screen" && step.screen === "pasar";

/** A step on the chart opens the market screen by itself. */
function pushOnChart(steps: RoutineStep[], step: RoutineStep): void {
  const last = steps.at(-1);
  if (opensMarket(last) && !last.tab) steps.pop();
  steps.push(step);
}

function followStudies(previous: ViewState, next: ViewState, steps: RoutineStep[], memory: StudyMemory): void {
  const placeOf = (uid: string) => {
    const step = memory.get(uid);
    return step ? steps.indexOf(step) : -1;
  };
  for (const [uid, study] of next.studies) {
    if (!differ(study, previous.studies.get(uid))) continue;
    const step: RoutineStep = { do: "indicator", ...study };
    const at = placeOf(uid);
    if (at < 0) pushOnChart(steps, step);
    else steps[at] = step;
    memory.set(uid, step);
  }
  for (const uid of previous.studies.keys()) {
    if (next.studies.has(uid)) continue;
    const at = placeOf(uid);
    if (at >= 0) steps.splice(at, 1);
    memory.delete(uid);
  }
}

/**
 * The steps after the change from one look to the next. A change that continues the last step is merged into it, so that
 * trying things out leaves what a person would have written down. Steps that stay are the same records.
 */
export function diffViewIntoSteps(
  previous: ViewState,
  next: ViewState,
  recorded: readonly RoutineStep[],
  memory: StudyMemory,
): RoutineStep[] {
  const steps = [...recorded];
  const changed = (field: keyof ViewState) => differ(previous[field], next[field]);
  const replacing = (step: RoutineStep, continues = steps.at(-1)?.do === step.do) => {
    if (continues) steps.pop();
    return step;
  };
  const { theme, screen, slots, active, symbol, tf, kind, tab } = next;

  if (theme && previous.theme && changed("theme")) steps.push(replacing({ do: "look", theme }));
  if (changed("screen") && ROUTINE_SCREENS.includes(screen)) steps.push(replacing({ do: "screen", screen }));
  if (changed("slots") || changed("active")) {
    const layout = slots.length > 0 ? { charts: slots.length, slots, active } : { charts: 1 };
    pushOnChart(steps, replacing({ do: "layout", ...layout }));
  }
  // When the user goes from several charts to one, the step says what that one shows.
  const isLeft = slots.length === 0 && changed("slots");
  if (slots.length === 0 && (isLeft || changed("symbol") || changed("tf"))) {
    const last = steps.at(-1);
    const begun = last?.do === "chart" ? last : undefined;
    const step: RoutineStep = {
      do: "chart",
      ...((isLeft || changed("symbol") || begun?.symbol) && { symbol }),
      ...((isLeft || changed("tf") || begun?.timeframe) && { timeframe: tf }),
    };
    pushOnChart(steps, replacing(step));
  }
  // A change of symbol brings that symbol's kind of chart, and may bring its studies: the user set neither just now.
  if (changed("kind") && !changed("symbol")) pushOnChart(steps, replacing({ do: "style", kind }));
  if (!changed("pair")) followStudies(previous, next, steps, memory);
  if (screen === "pasar" && changed("tab") && ROUTINE_PANEL_TABS.includes(tab)) {
    steps.push(replacing({ do: "screen", screen, tab }, opensMarket(steps.at(-1))));
  }
  return steps;
}
