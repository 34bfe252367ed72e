import type { Study } from "../study.ts";

export const SIGNAL_OSCILLATORS: readonly Study[] = [];
