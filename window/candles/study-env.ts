import type { StudyEnv } from "../../core/studies/records.ts";
import { store } from "../base/state/store.ts";

/** What every study is told of the broker's clock; empty until its offset is known. */
export const studyEnv = store<StudyEnv>({});

/** Setting the same offset again does nothing, so that no study is computed anew. */
export function setServerEnv(env: StudyEnv): void {
  if (env.serverOffsetHours !== studyEnv.get().serverOffsetHours) studyEnv.set(env);
}

const QUARTER_HOUR = 900_000;

export const envOfOffset = (offsetMs: number | undefined): StudyEnv =>
  offsetMs === undefined ? {} : { serverOffsetHours: Math.round(offsetMs / QUARTER_HOUR) / 4 };
