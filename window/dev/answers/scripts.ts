/*
 * Keeps the chart scripts of a developer's page in memory and answers the tools that list, save
 * and delete them. Each change puts a new array in `scripts`, which the next list reads.
 */
import { SCRIPT_EXAMPLE } from "../../../shared/i18n/passages.ts";
import type { ChartScript } from "../../studies/scripts/script-study.ts";
import type { ToolAnswers } from "../fake-api.ts";

const made = (id: number, name: string, code: string, status: string | null = null): ChartScript => {
  const now = new Date().toISOString();
  return { id, name, code, status, created_at: now, updated_at: now };
};

let scripts = [
  made(1, "Tren EMA", SCRIPT_EXAMPLE, "ok"),
  made(2, "Jarak harga", 'pane();\nplot("Jarak", jarak);', "Baris 2: jarak is not defined"),
];
let lastId = scripts.length;

export const tools: ToolAnswers = {
  list_chart_scripts: () => ({ count: scripts.length, scripts }),
  // The default takes a new number only when no id is given: the first new script gets 3.
  save_chart_script: ({ id = ++lastId, name = "", code, status = null }) => {
    const known = scripts.find((script) => script.id === id);
    // A save without code only sets the status of a known script; its text and times stay.
    const saved = known && code === undefined ? { ...known, status } : made(id, name, code ?? "");
    scripts = known ? scripts.map((script) => (script === known ? saved : script)) : [...scripts, saved];
    return saved;
  },
  delete_chart_script: ({ id }) => {
    scripts = scripts.filter((script) => script.id !== id);
    return { removed: true };
  },
};
