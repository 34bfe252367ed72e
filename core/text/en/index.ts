import { report } from "./report.ts";

/** What the core itself writes to the user, with its English. A text stands in one table only. */
export const CORE_TABLES = [report] as const;

export type CorePhrase = PhraseOf<(typeof CORE_TABLES)[number]>;
type PhraseOf<Table> = Table extends unknown ? keyof Table : never;
