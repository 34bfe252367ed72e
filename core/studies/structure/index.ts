import type { Study } from "../study.ts";

export const STRUCTURE_STUDIES: readonly Study[] = [];
