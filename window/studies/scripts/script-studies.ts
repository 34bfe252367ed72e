import type { StudyDefinition } from "../definitions.ts";

/** The user's scripts as studies, by their type. Apart from the built-in ones, which are too many to open the window with. */
export const scriptStudies = new Map<string, StudyDefinition>();
