import type { Study } from "../study.ts";

export const CLASSIC_TREND_STUDIES: readonly Study[] = [];
