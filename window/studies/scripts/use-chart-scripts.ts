import { useMemo } from "react";
import { failed } from "../../../shared/result.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { registerScriptStudy } from "../definitions.ts";
import { type ChartScript, scriptStudyDefinition } from "./script-study.ts";

const LIST_EVERY_MS = 5000;

/** The user's scripts, none until first read; each can be found as a study from then on. All who ask share one poll. */
export function useChartScripts(enabled: boolean): readonly ChartScript[] | undefined {
  const scripts = useTool("list_chart_scripts", undefined, LIST_EVERY_MS, enabled).data?.scripts;
  return useMemo(() => {
    for (const script of scripts ?? []) registerScriptStudy(scriptStudyDefinition(script));
    return scripts;
  }, [scripts]);
}

/** Without an id it is a new script. */
export const saveScript = (id: number | undefined, name: string, code: string) =>
  callTool("save_chart_script", { id, name, code }).catch(failed);

export const deleteScript = (id: number) => callTool("delete_chart_script", { id }).catch(failed);
