import type { Study } from "../study.ts";

export const VOLUME_STUDIES: readonly Study[] = [];
