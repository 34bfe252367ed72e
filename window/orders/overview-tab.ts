import { z } from "zod";
import { stored } from "../base/state/stored.ts";

const TABS = ["posisi", "pending", "kejadian"] as const;
export type OverviewTab = (typeof TABS)[number];

/** Which of the overview's lists is shown. Set it before leading there. */
export const overviewTab = stored("zuv.overview.tab", z.enum(TABS), "posisi");
