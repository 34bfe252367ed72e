import type { ChartScript } from "../../studies/scripts/script-study.ts";
import { screenStore } from "../screen-store.ts";

export const catalogueOpen = screenStore(false);
/** The button on which the manager hangs, while it is open. */
export const managerAnchor = screenStore<Element | null>(null);
/** The uid of the study whose settings are open. */
export const settingsOf = screenStore<string | null>(null);
/** The script in the editor. */
export const editedScript = screenStore<ChartScript | "new" | null>(null);
