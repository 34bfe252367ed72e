import { z } from "zod";
import { listOf } from "../../base/state/schemas.ts";
import { stored } from "../../base/state/stored.ts";

const MOST = 5;

const draft = z.object({
  /** The version of the script that is being changed; "" for a new one. */
  of: z.string(),
  name: z.string(),
  code: z.string(),
});

type ScriptDraft = z.infer<typeof draft>;

/** What was written in the editor and not saved, newest first: a key, or a run that ends the page, may close it. */
const drafts = stored("zuv.scripts.drafts", listOf(draft));

const scriptIn = (version: string) => version.split(" ")[0];

/** Also one that was begun on an older version of the script: an AI may have saved another since. */
export const draftOf = (version: string): ScriptDraft | undefined =>
  drafts.get().find(({ of }) => scriptIn(of) === scriptIn(version));

export const keepDraft = (one: ScriptDraft): void =>
  void drafts.update((list) => [one, ...list.filter(({ of }) => of !== one.of)].slice(0, MOST));

export const dropDraft = (of: string): void => void drafts.update((list) => list.filter((one) => one.of !== of));
