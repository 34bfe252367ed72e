import { z } from "zod";
import { stored } from "../base/state/stored.ts";

/** The case that the team's screen shows; set it before leading there, or clear it to show the newest that runs. */
export const selectedCase = stored("zuv.team.sel", z.int().positive().optional(), undefined, { session: true });
