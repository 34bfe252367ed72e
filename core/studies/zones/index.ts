import type { Study } from "../study.ts";

export const ZONE_STUDIES: readonly Study[] = [];
