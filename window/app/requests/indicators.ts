/*
 * Lists, adds, changes and removes the indicators of the active chart for an AI. Each operation
 * gets the market screen through `reading` or `changing`, checks the request's fields, and calls
 * the screen's own study methods. Answers are built from the screen's list after the change, so
 * they tell what is really placed. In them null is spelled out: no timeframe list is "all", and no
 * computing timeframe is "chart".
 */
import { z } from "zod";
import type { StudyInput } from "../../../core/studies/records.ts";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { fieldsOf, type Ops, type WindowRequest } from "../../ai-control/op.ts";
import { parseTimeframe } from "../../base/chart/timeframes.ts";
import type { MarketScreenHandle } from "../../market/handles/market-screen.ts";
import { changing, orThrow, reading } from "../../market/handles/reach.ts";
import { findStudy, isScriptStudy, offeredStudies, type StudyDefinition } from "../../studies/definitions.ts";
import {
  MAX_STUDIES,
  type StudyChanges,
  type StudyInstance,
  studyDefaults,
  studyLabel,
} from "../../studies/instance.ts";
import { checkComputedOn, checkIndicatorInputs } from "./indicator-inputs.ts";

/**
 * Shared by adding and updating. `computed_on` may be null as well as missing: an update takes
 * null as a return to the chart's candles, and a missing one as no change.
 */
const SETTINGS = {
  inputs: z.record(z.string(), z.union([z.number(), z.string()])).optional(),
  computed_on: z.string().nullish(),
};

/**
 * The study's own inputs are laid over the defaults, so the answer is complete even where few were
 * set. If the definition isn't found, the type stands in for the name and `own_pane` is null.
 */
function indicatorAnswer({ uid, type, inputs, hidden, tfs, tf }: StudyInstance) {
  const study = findStudy(type);
  return {
    id: uid,
    type,
    name: study ? studyLabel(study, inputs) : type,
    own_pane: study?.pane ?? null,
    inputs: { ...(study && studyDefaults(study).inputs), ...inputs },
    hidden,
    timeframes: tfs ?? "all",
    computed_on: tf ?? "chart",
  };
}

/** The default first, as in "14 (int from 1 to 500)". */
function inputText({ type, def, min, max, options }: StudyInput): string {
  if (options) return `${def} (${options.join(", ")})`;
  // A bound is left out only when undefined, so a minimum of 0 still reads "from 0". With a
  // default of 2 and only a maximum of 5, the text is "2 (int to 5)".
  const range = [min !== undefined && `from ${min}`, max !== undefined && `to ${max}`].filter(Boolean);
  return `${def} (${[type, ...range].join(" ")})`;
}

const catalogueEntry = ({ id, name, pane, inputs, events }: StudyDefinition) => ({
  type: id,
  name,
  own_pane: pane,
  inputs: Object.fromEntries(inputs.map((input) => [input.key, inputText(input)])),
  ...(events.length > 0 && { events: events.map(({ key }) => key) }),
});

/**
 * Ids are looked up in the present list each time, because the user may have removed the study
 * since the AI read its id.
 */
function placed(screen: MarketScreenHandle, id: string, advice?: string): StudyInstance {
  const study = screen.studies().find(({ uid }) => uid === id);
  if (!study) throw refuse("indicator_gone", { id, advice });
  return study;
}

async function add(screen: MarketScreenHandle, request: WindowRequest) {
  const { type, inputs, computed_on } = fieldsOf(request, { type: z.string(), ...SETTINGS });
  // A script tells its inputs only by running; until it has, they are taken as they come.
  const untold = isScriptStudy(type) && !findStudy(type)?.inputs.length;
  // The checked inputs hold only what was given; the untold ones of a script go on unchanged, also
  // when undefined.
  const checked = untold ? inputs : checkIndicatorInputs(type, inputs);
  const tf = checkComputedOn(type, computed_on);
  orThrow(await screen.addStudy(type, { inputs: checked, tf }));
  // Relies on `addStudy` putting the new study at the end of the list, and on the `await` above:
  // read earlier, the last one would be another study.
  return { added: indicatorAnswer(screen.studies().at(-1)!), on_chart: screen.studies().length };
}

/** A timeframe that no chart can have is refused: it would hide the study for good. */
function timeframeId(text: string): string {
  // Returns the parsed id and not the text as given, so what is stored is the form that
  // `parseTimeframe` knows.
  const id = parseTimeframe(text)?.id;
  if (!id) throw unfit(`unknown timeframe "${text}"; use for example M15, H1, H4, D1`);
  return id;
}

function update(screen: MarketScreenHandle, request: WindowRequest) {
  const { id, inputs, computed_on, hidden, timeframes } = fieldsOf(request, {
    ...SETTINGS,
    id: z.string(),
    hidden: z.boolean().optional(),
    timeframes: z.union([z.literal("all"), z.array(z.string())]).nullish(),
  });
  const study = placed(screen, id, "; list_chart_indicators gives the ids");
  // Only fields that were given become keys, so the others stay as they are. `hidden: false` is a
  // change, and null for `timeframes` or `computed_on` clears the setting. New inputs go over the
  // present ones: `{ a: 1, b: 2 }` with `{ b: 5 }` given becomes `{ a: 1, b: 5 }`.
  const changes: StudyChanges = {
    ...(inputs && { inputs: { ...study.inputs, ...checkIndicatorInputs(study.type, inputs) } }),
    ...(hidden !== undefined && { hidden }),
    ...(computed_on !== undefined && { tf: checkComputedOn(study.type, computed_on) }),
    ...(timeframes !== undefined && { tfs: Array.isArray(timeframes) ? timeframes.map(timeframeId) : null }),
  };
  // Checked before `patchStudy`, so an AI that sent only an id learns that nothing happened.
  if (Object.keys(changes).length === 0)
    throw unfit("nothing to change: give inputs, hidden, timeframes or computed_on");
  screen.patchStudy(id, changes);
  // Looked up again, so that the answer shows the study as it is after the patch.
  return { updated: indicatorAnswer(placed(screen, id)) };
}

function remove(screen: MarketScreenHandle, request: WindowRequest) {
  const { id } = fieldsOf(request, { id: z.string() });
  const before = screen.studies().length;
  // "all" goes to the screen as it is. Any other id must be placed, or it is refused before
  // anything is removed.
  screen.removeStudy(id === "all" ? id : placed(screen, id).uid);
  const left = screen.studies().length;
  // Counted from the list and not assumed: with 3 before and 0 after "all", `removed` is 3.
  return { removed: before - left, on_chart: left };
}

/** The studies of the active chart. */
export const INDICATOR_OPS: Ops = {
  indicators: reading((screen) => ({
    on_chart: screen.studies().map(indicatorAnswer),
    max_on_chart: MAX_STUDIES,
    catalogue: offeredStudies().map(catalogueEntry),
    note: "Script indicators (type script:{id}) come from list_chart_scripts.",
  })),
  indicator_add: changing(add),
  indicator_update: changing(update),
  indicator_remove: changing(remove),
};
