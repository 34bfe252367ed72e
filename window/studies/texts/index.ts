import { basicTexts } from "./basic.ts";
import { levelTexts } from "./levels.ts";
import { momentumTexts } from "./momentum.ts";
import { signalTexts } from "./signals.ts";
import { structureTexts } from "./structure.ts";
import { trendTexts } from "./trend.ts";
import { volumeTexts } from "./volume.ts";
import type { StudyTexts } from "./words.ts";

/** One entry for each offered study, by its id, in the window's language. */
export const studyTexts = (): StudyTexts => ({
  ...basicTexts(),
  ...trendTexts(),
  ...momentumTexts(),
  ...levelTexts(),
  ...volumeTexts(),
  ...signalTexts(),
  ...structureTexts(),
});
