import type { PhraseOf } from "../../../shared/i18n/translator.ts";
import { analysis } from "./analysis.ts";
import { report } from "./report.ts";
import { team } from "./team.ts";
import { watch } from "./watch.ts";

/** What the core itself writes to the user, with its English. A text stands in one table only. */
export const CORE_TABLES = [analysis, report, team, watch] as const;

export type CorePhrase = PhraseOf<(typeof CORE_TABLES)[number]>;
