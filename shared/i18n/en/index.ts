import type { PhraseOf } from "../translator.ts";
import { analysis } from "./analysis.ts";
import { chart } from "./chart.ts";
import { chartStudies } from "./chart-studies.ts";
import { common } from "./common.ts";
import { grid } from "./grid.ts";
import { help } from "./help.ts";
import { main } from "./main.ts";
import { mainAi } from "./main-ai.ts";
import { marketChart } from "./market-chart.ts";
import { marketTrading } from "./market-trading.ts";
import { pin } from "./pin.ts";
import { screensFigures } from "./screens-figures.ts";
import { screensFrame } from "./screens-frame.ts";
import { screensSetup } from "./screens-setup.ts";
import { team } from "./team.ts";
import { watch } from "./watch.ts";

/** Every text of the window and the main process with its English, one table an area. A text stands in one table only. */
export const TABLES = [
  common,
  chart,
  chartStudies,
  marketTrading,
  marketChart,
  screensFigures,
  screensFrame,
  screensSetup,
  main,
  mainAi,
  help,
  team,
  watch,
  analysis,
  grid,
  pin,
] as const;

export type Phrase = PhraseOf<(typeof TABLES)[number]>;
