import { chartSettings } from "../../base/chart-settings.ts";
import type { StudyInstance } from "../../studies/instance.ts";
import { loadPairStudies } from "../../studies/store/stored-lists.ts";
import { chosenSymbol } from "../state.ts";

/** Whose list of studies the chart draws; "" is the one of all symbols. */
export const shownPair = (): string => (chartSettings.get().studiesPerSymbol ? chosenSymbol.get() : "");

/** The main chart's, also while its screen isn't shown. */
export const shownStudies = (): readonly StudyInstance[] => loadPairStudies(shownPair());
