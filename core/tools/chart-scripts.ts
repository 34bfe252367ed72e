/*
 * Lets an AI list, save and delete the indicator scripts that the user's chart runs. The scripts
 * live in the runtime's store, and nothing here executes them; the status of a run comes back
 * through the save tool. Before a write, the tool works out which permissions it needs and what
 * the user is shown about it, both from the stored script. Changing or deleting one then passes a
 * check against alerts on its lines before the store is touched.
 */
import { z } from "zod";
import { unfit } from "../../shared/refusals/refusals.ts";
import type { UiPermissionKind } from "../../shared/settings.ts";
import type { Runtime } from "../runtime.ts";
import { SCRIPT_API } from "../store/scripts.ts";
import { alertTriggers, requireNoTrigger } from "./chart/alert-triggers.ts";
import { FROM_WINDOW } from "./listing.ts";
import { defineTool, type Subject } from "./tool.ts";

const id = z.int().positive();

/** An alert on a script's line fires by what its code says. It is asked about first, as for drawings. */
const neededFor = async (rt: Runtime, id: number): Promise<UiPermissionKind[]> =>
  (await alertTriggers(rt, "scripts")).has(id) ? ["alert", "chart"] : ["chart"];

/** Which of the user's scripts it is, and how it is to be called. */
function aboutScript(id: number | undefined, rt: Runtime, newName?: string): Subject | undefined {
  // A new script and an unknown id both give no subject, since there is nothing stored to show.
  const script = id === undefined ? undefined : rt.scripts.get(id);
  if (!script) return undefined;
  const { name, code: exactly } = script;
  // Renaming "RSI" to "RSI 2" shows "RSI → RSI 2"; without a new name, or with the same one, it is
  // just "RSI". `exactly` is the code as stored, before any change.
  return { prompt: newName && newName !== name ? `${name} → ${newName}` : name, exactly };
}

/** The user's own indicators. They are only kept here: the window runs them. */
export const chartScriptTools = [
  defineTool({
    name: "list_chart_scripts",
    title: "Chart indicator scripts",
    description:
      'The saved indicator scripts of the app\'s chart, with their code and the status of their last run in the app: "ok", an error with its line, or null when the app has not run it yet (it runs a script while it is on the chart). Read the status after saving a script to see whether it works.',
    does: "reads",
    accounts: "one",
    unasked: "always",
    whileNoneActive: true,
    run(_input, rt) {
      const scripts = rt.scripts.list();
      return { count: scripts.length, scripts };
    },
  }),

  defineTool({
    name: "save_chart_script",
    title: "Write or change a chart indicator script",
    description: `Save an indicator script for the app's chart; with id, change one. The user adds it to the chart from the indicator dialog under "Script saya". It never trades.\n${SCRIPT_API}`,
    does: "writes",
    accounts: "one",
    permission: "chart",
    undo: "scripts",
    unasked: "never",
    sparesAccount: () => true,
    input: {
      id: id.optional().describe("Change this script"),
      name: z.string().min(1).optional().describe("Needed for a new script; its first 60 characters are kept"),
      code: z.string().min(1).max(20_000).optional().describe("Needed for a new script"),
      status: z.string().max(500).optional().meta(FROM_WINDOW),
    },
    // Only new code for an existing script can change when its alert fires, so a new script, a
    // rename or a status needs no look at the alerts.
    needs: ({ id, code }, rt) => (id === undefined || code === undefined ? ["chart"] : neededFor(rt, id)),
    about: ({ id, name }, rt) => aboutScript(id, rt, name),
    async run({ id, name, code, status }, rt) {
      const { scripts } = rt;
      if (id === undefined) {
        if (name === undefined || code === undefined) throw unfit("a new script needs name and code");
        return scripts.add(name, code);
      }
      // Only a status on its own passes this branch, so the window can report a run without the
      // alert check. Anything with a name or code is a change to the script.
      if (status === undefined || name !== undefined || code !== undefined) {
        // Awaited before the update: if it throws, the script stays as it was.
        await requireNoTrigger(rt, "scripts", [id]);
        return scripts.update(id, { name, code });
      }
      scripts.setStatus(id, status);
      // Setting a status doesn't tell whether the script exists; an id that isn't in the store is
      // answered with null.
      return scripts.get(id) ?? null;
    },
  }),

  defineTool({
    name: "delete_chart_script",
    title: "Delete a chart indicator script",
    description: "Delete a saved indicator script by its id. Indicators on the chart that use it disappear.",
    does: "writes",
    accounts: "one",
    permission: "chart",
    undo: "scripts",
    unasked: "never",
    sparesAccount: () => true,
    grave: true,
    repeatable: true,
    input: { id },
    // No script tells who wrote it.
    needs: async ({ id }, rt) => [...(await neededFor(rt, id)), ...(rt.scripts.get(id) ? (["made"] as const) : [])],
    about: ({ id }, rt) => aboutScript(id, rt),
    async run({ id }, rt) {
      await requireNoTrigger(rt, "scripts", [id]);
      // Looked up before the removal, since the name can't be read afterwards. For an unknown id
      // `which` is left out.
      const found = rt.scripts.get(id);
      return { removed: rt.scripts.remove(id), ...(found && { which: found.name }) };
    },
  }),
];
