import { z } from "zod";
import { APP_SCREENS, isAppScreen, isMarketTab, MARKET_TABS } from "./app-screens.ts";
import { MAX_CHARTS } from "./chart-layouts.ts";
import { chartSync } from "./chart-view.ts";
import { THEMES } from "./settings.ts";

/** What a routine is made of. There is no step for an order, a risk setting or a form, so no routine can hold one. */

export const MAX_ROUTINES = 50;
export const MAX_ROUTINE_STEPS = 30;
export const MAX_ROUTINE_NAME = 40;
export const MAX_RULES = 500;
export const MAX_PROMPT = 1000;

/** As a step's symbol: whichever is open when the routine is played. */
export const ACTIVE_SYMBOL = "$active";

const word = (max: number) => z.string().min(1).max(max);
const shortText = z.string().max(30).optional();
const chartNumber = z.int().min(1).max(MAX_CHARTS).optional();
const SHOWN = { symbol: word(40).optional(), timeframe: word(8).optional() };

/** A field that is left out leaves its setting alone. */
export const routineStep = z.discriminatedUnion("do", [
  z.strictObject({ do: z.literal("chart"), ...SHOWN }),
  z.strictObject({
    do: z.literal("layout"),
    charts: chartNumber,
    slots: z.array(z.strictObject(SHOWN)).max(MAX_CHARTS).optional(),
    active: chartNumber,
    sync: chartSync.optional(),
  }),
  z.strictObject({ do: z.literal("style"), kind: shortText, palette: shortText, background: shortText }),
  z.strictObject({
    do: z.literal("indicator"),
    type: word(60),
    inputs: z.record(z.string(), z.union([z.number(), z.string()])).optional(),
    /** The timeframe that it is worked out on, where that isn't the chart's own. */
    computed_on: word(8).optional(),
  }),
  z.strictObject({ do: z.literal("screen"), screen: word(30), tab: shortText }),
  z.strictObject({ do: z.literal("workspace"), name: word(40) }),
  z.strictObject({ do: z.literal("look"), theme: z.enum(THEMES) }),
  z.strictObject({ do: z.literal("ask_ai"), prompt: z.string().trim().min(5).max(MAX_PROMPT) }),
]);

export const routineSteps = z.array(routineStep).min(1).max(MAX_ROUTINE_STEPS);

export type RoutineStep = z.output<typeof routineStep>;
export type StepOf<Kind extends RoutineStep["do"]> = Extract<RoutineStep, { do: Kind }>;

/** Told to the window before each step, when one fails or is stopped, and after the last. */
export type RoutineProgress = {
  op: "routine_progress";
  name: string;
  /** The step's number, from 1; 0 where its failure is no step's. */
  at: number;
  of: number;
  step?: RoutineStep;
  failed?: string;
  done?: true;
};

/** The window's answer to that: whether its user pressed stop, or is doing what the next step would disturb. */
export const routineProgressAnswer = z.object({ stop: z.boolean(), busy: z.boolean().optional() });

const inCapitals = <Shown extends { timeframe?: string }>(shown: Shown): Shown =>
  shown.timeframe === undefined ? shown : { ...shown, timeframe: shown.timeframe.toUpperCase() };

/** The step as it is stored. */
export function tidy(step: RoutineStep): RoutineStep {
  if (step.do === "chart") return inCapitals(step);
  if (step.do === "layout" && step.slots) return { ...step, slots: step.slots.map(inCapitals) };
  if (step.do === "ask_ai") return { ...step, prompt: step.prompt.replace(/\s+/g, " ").trim() };
  return step;
}

/** Why these steps can't be stored. */
export function stepsProblem(steps: readonly RoutineStep[]): string | undefined {
  if (steps.slice(0, -1).some((step) => step.do === "ask_ai")) return "ask_ai can only be the last step";
  const idle = steps.findIndex(({ do: _, ...fields }) => Object.values(fields).every((value) => value === undefined));
  if (idle >= 0) return `step ${idle + 1} (${steps[idle].do}) changes nothing`;
  return steps.map(unknownPlace).find((problem) => problem !== undefined);
}

/** Found out when it is played, it would stop the routine with nobody there. */
function unknownPlace(step: RoutineStep, at: number): string | undefined {
  if (step.do !== "screen") return undefined;
  const { screen, tab } = step;
  if (!isAppScreen(screen)) {
    return `step ${at + 1}: unknown screen "${screen}"; the screens are ${APP_SCREENS.join(", ")}`;
  }
  if (screen.toLowerCase() !== "pasar" || !tab || isMarketTab(tab)) return undefined;
  return `step ${at + 1}: unknown Market tab "${tab}"; the tabs are ${MARKET_TABS.join(", ")}`;
}

/** As the store compares names: two that differ in the case of any other letter than A to Z are two routines. */
export const routineNameKey = (name: string): string =>
  name
    .trim()
    .replace(/\s+/g, " ")
    .replace(/[A-Z]/g, (letter) => letter.toLowerCase());

/** What it hands on to the AI in the terminal, if anything. */
export const promptIn = (steps: readonly RoutineStep[] = []): string | undefined =>
  steps.find((step) => step.do === "ask_ai")?.prompt;

/** Each once, in the order in which the steps name them. */
export function namedSymbols(steps: readonly RoutineStep[]): string[] {
  const charts = steps.flatMap((step) => (step.do === "chart" ? [step] : (step.do === "layout" && step.slots) || []));
  return [...new Set(charts.flatMap(({ symbol }) => (symbol && symbol !== ACTIVE_SYMBOL ? [symbol] : [])))];
}

const joined = (between: string, ...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(between);

/** One line of English for a step. */
export function stepText(step: RoutineStep): string {
  switch (step.do) {
    case "chart":
      return `chart ${joined(" ", step.symbol === ACTIVE_SYMBOL ? "(the open symbol)" : step.symbol, step.timeframe)}`;
    case "layout": {
      const slots = (step.slots ?? []).map(({ symbol, timeframe }, at) => joined(" ", `#${at + 1}`, symbol, timeframe));
      return `layout ${joined(", ", step.charts ? `${step.charts} chart(s)` : undefined, ...slots)}`;
    }
    case "style":
      return `style ${joined(", ", step.kind, step.palette, step.background)}`;
    case "indicator": {
      const inputs = Object.entries(step.inputs ?? {}).map(([key, value]) => `${key} ${value}`);
      return joined(" ", `indicator ${step.type}`, inputs.length > 0 && `(${inputs.join(", ")})`, step.computed_on);
    }
    case "screen":
      return `screen ${step.screen}${step.tab ? `, tab ${step.tab}` : ""}`;
    case "workspace":
      return `workspace ${step.name}`;
    case "look":
      return `theme ${step.theme}`;
    case "ask_ai":
      return `ask the AI in the terminal: ${step.prompt}`;
  }
}
