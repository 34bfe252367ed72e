import { z } from "zod";
import { ANALYSIS_DENSITIES, ANALYSIS_LAYERS, DEFAULT_LAYERS } from "../../../core/analysis/chart-analysis.ts";
import { fields, listOf } from "../../base/state/schemas.ts";
import { stored } from "../../base/state/stored.ts";

/** What the user last chose to have drawn. */
export const structureOptions = stored(
  "zuv.struktur.opts",
  fields({
    layers: listOf(z.enum(ANALYSIS_LAYERS))
      .refine((layers) => layers.length > 0)
      .catch([...DEFAULT_LAYERS]),
    density: z.enum(ANALYSIS_DENSITIES).catch("compact"),
    /** The terminal's AI is asked to explain the set, in this language. */
    ask: z.boolean().catch(false),
    lang: z.enum(["id", "en"]).catch("id"),
  }),
);
