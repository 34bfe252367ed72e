import type { Study } from "../study.ts";

export const CLASSIC_MOMENTUM_STUDIES: readonly Study[] = [];
