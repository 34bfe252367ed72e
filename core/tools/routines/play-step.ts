import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { ACTIVE_SYMBOL, type RoutineStep, type StepOf } from "../../../shared/routines.ts";
import type { AppRequest, Runtime } from "../../runtime.ts";
import type { Routine } from "../../store/routines.ts";
import { addTask } from "../agent/tasks.ts";
import { ownName } from "../symbol-text.ts";

/** A step is the very request that the tool for it makes, so an AI can do no more by a routine than without one. */

/** Stands for the chart's own candles where a study could be computed on another study. */
const OWN = "chart";

const studiesShown = z.object({
  on_chart: z.array(
    z.object({ type: z.string(), inputs: z.record(z.string(), z.unknown()), computed_on: z.string().default(OWN) }),
  ),
});

async function ask({ hooks: { app } }: Runtime, request: AppRequest): Promise<unknown> {
  if (!app) throw new Error("routines are played in the Zuvara desktop app: not available in this server");
  return app({ ...request, routine: true });
}

/** `playedFor` takes the place of every symbol that a step names. */
async function shown(rt: Runtime, step: { symbol?: string; timeframe?: string }, playedFor: string | undefined) {
  const own = step.symbol === ACTIVE_SYMBOL ? undefined : step.symbol;
  return { symbol: step.symbol && (playedFor ?? (await ownName(rt, own))), timeframe: step.timeframe };
}

async function showChart(rt: Runtime, step: StepOf<"chart">, playedFor: string | undefined): Promise<string> {
  const move = await shown(rt, step, playedFor);
  if (!move.symbol && !move.timeframe) return "kept the open symbol";
  await ask(rt, { op: "view_set", ...move });
  return "done";
}

const same = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

async function showStudy(rt: Runtime, { type, inputs, computed_on }: StepOf<"indicator">): Promise<string> {
  // If the chart can't be read because another screen is shown, open its own.
  const answer = await ask(rt, { op: "indicators" }).catch(async () => {
    await ask(rt, { op: "open_screen", screen: "pasar" });
    return ask(rt, { op: "indicators" });
  });
  const there = studiesShown
    .parse(answer)
    .on_chart.filter((study) => same(study.type, type) && same(study.computed_on, computed_on ?? OWN))
    .some((study) => Object.entries(inputs ?? {}).every(([key, value]) => String(study.inputs[key]) === String(value)));
  if (there) return "already on the chart";
  await ask(rt, { op: "indicator_add", type, inputs, computed_on });
  return "done";
}

async function requestOf(
  rt: Runtime,
  step: StepOf<"layout" | "style" | "screen" | "workspace" | "look">,
  playedFor: string | undefined,
): Promise<AppRequest> {
  switch (step.do) {
    case "layout": {
      const slots = step.slots && (await Promise.all(step.slots.map((slot) => shown(rt, slot, playedFor))));
      return { op: "layout_set", charts: step.charts, slots, active: step.active, sync: step.sync };
    }
    case "style": {
      const [kind, palette, background] = [step.kind, step.palette, step.background].map((id) => id?.toLowerCase());
      return { op: "style_set", kind, palette, background };
    }
    case "screen":
      return { op: "open_screen", screen: step.screen.toLowerCase(), tab: step.tab?.toLowerCase() };
    case "workspace":
      return { op: "workspace_open", name: step.name };
    case "look":
      return { op: "settings_set", patch: { theme: step.theme } };
  }
}

/** What came of a step, with the task that waits for an AI if it has handed on a request. */
interface Done {
  result: string;
  task?: number;
}

/** Answers what came of a step of this routine, and throws when it failed. */
export async function playStep(
  rt: Runtime,
  { name, prompt_by: by, prompt_client: client }: Routine,
  step: RoutineStep,
  playedFor: string | undefined,
): Promise<Done> {
  if (step.do === "chart") return { result: await showChart(rt, step, playedFor) };
  if (step.do === "indicator") return { result: await showStudy(rt, step) };
  if (step.do === "ask_ai") {
    // No AI would get it, and the routine must not count as played.
    const pause = rt.aiPause();
    if (pause) throw refuse("ai_paused", pause);
    // What an AI wrote stays its words, whoever plays them.
    const maker = by === "user" ? undefined : { by, client: client ?? undefined };
    const { id } = await addTask(rt, { prompt: step.prompt, from_routine: name }, { repeat: "once" }, maker);
    return { result: `handed to the AI in the terminal as task ${id}`, task: id };
  }
  await ask(rt, await requestOf(rt, step, playedFor));
  return { result: "done" };
}
