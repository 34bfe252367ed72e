import { wording } from "./wording.ts";

/** What the AI desks refuse: the team's cases, and the watches. */
export const DESK_REASONS = {
  /** `why` is made for the user already, as it stands on a finding that the watch sends by itself. */
  finding_refused: wording<{ why: string }>({ ai: "{why}", id: "{why}", en: "{why}" }),
};
