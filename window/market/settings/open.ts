import { z } from "zod";
import { stored } from "../../state/stored.ts";

/** The dialog's tab that was shown last. */
export const settingsTab = stored("zuv.chart.settings.tab", z.string(), "simbol");
