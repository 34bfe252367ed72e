import type { Study } from "../study.ts";

export const CLASSIC_LEVEL_STUDIES: readonly Study[] = [];
