import { asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { registerScriptStudy } from "../definitions.ts";
import type { ScriptRunResult } from "./protocol.ts";
import { runErrorText } from "./run-script.ts";
import { type ChartScript, scriptStudyDefinition } from "./script-study.ts";

/** By the script's id. It holds for one version only: new code clears the stored status. */
const lastSent = new Map<number, { version: string; status: string }>();

/** Makes known what a run showed: its inputs and plots to the settings, and how it went to AI callers. */
export function reportRun(script: ChartScript, result: ScriptRunResult): void {
  if (result.ok) registerScriptStudy(scriptStudyDefinition(script, result.out));

  const { id, updated_at: version } = script;
  const status = result.ok ? "ok" : runErrorText(result);
  const sent = lastSent.get(id);
  if (status === (sent?.version === version ? sent.status : script.status)) return;
  lastSent.set(id, { version, status });
  // One that didn't arrive is sent again after the next run.
  const forget = () => lastSent.delete(id);
  // This report is the window's own, whoever used the window last.
  asActor(undefined, () => callTool("save_chart_script", { id, status })).then(
    (answer) => answer.ok || forget(),
    forget,
  );
}
