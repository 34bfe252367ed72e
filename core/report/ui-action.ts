import { z } from "zod";

/** A change that an AI made, or tried to make, in the window. */
export const uiActionRecord = z.object({
  at: z.string(),
  /** The AI, or "user" for the undo. */
  source: z.string(),
  /** What an outside client calls itself. */
  client: z.string().optional(),
  op: z.string(),
  what: z.string(),
  ok: z.boolean(),
  detail: z.string(),
  /** Done for a scheduled task. */
  scheduled: z.boolean(),
  /** The one that the window showed; an older version didn't note it. */
  account: z.string().optional(),
});
export type UiActionRecord = z.infer<typeof uiActionRecord>;
