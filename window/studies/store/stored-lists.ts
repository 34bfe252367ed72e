import { z } from "zod";
import { stored, storedBy } from "../../base/state/stored.ts";
import { type StudyInstance, studyListSchema } from "../instance.ts";

/** A list belongs to one pair, or with "" to all. */
const studiesKey = (pair: string) => (pair ? (`zuv.studies:${pair}` as const) : "zuv.studies");

export const storedStudies = storedBy(studiesKey, studyListSchema);
const storedText = storedBy(studiesKey, z.string(), "");

/** Newest first; one list for the whole window. */
export const removedStudies = stored("zuv.ind.removed", studyListSchema);

/** A pair that has no list yet begins with that of all pairs; one whose list is empty stays empty. */
export const loadPairStudies = (pair: string): readonly StudyInstance[] =>
  storedStudies(storedText(pair).get() === "" ? "" : pair).get();

/** The same as a hook that follows it. */
export function usePairStudies(pair: string): readonly StudyInstance[] {
  storedStudies(pair).use();
  storedStudies("").use();
  return loadPairStudies(pair);
}
