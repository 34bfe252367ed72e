import type { Study } from "../study.ts";

export const CLASSIC_VOLATILITY_STUDIES: readonly Study[] = [];
