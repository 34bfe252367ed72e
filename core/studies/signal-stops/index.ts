import type { Study } from "../study.ts";

export const SIGNAL_STOPS: readonly Study[] = [];
