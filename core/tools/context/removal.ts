import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { byAi } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { defineTool } from "../tool.ts";

const REMOVALS = {
  note: "removeNote",
  preference: "removePreference",
  strategy: "removeStrategy",
  attachment: "removeAttachment",
} as const;

/** Whether the user wrote, corrected or approved it: then it is theirs to remove. */
function isUsers({ context }: Runtime, what: keyof typeof REMOVALS, id: number): boolean {
  if (what === "note") return context.getNote(id)?.edited_by_user === true;
  if (what === "strategy") return context.getStrategy(id)?.approved_by === "user";
  return what === "preference" && context.preferences().some((one) => one.id === id && one.created_by === "user");
}

export const contextRemovalTools = [
  defineTool({
    name: "delete_context_item",
    title: "Remove a note, a preference, a strategy or an attachment",
    description:
      "Removes one item for good; a strategy goes with its versions and attachments. Only when the user asked for it: to stop using a strategy, set its status to retired instead. What the user wrote, corrected or approved they remove themselves, in the app.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    grave: true,
    repeatable: true,
    input: { what: z.enum(["note", "preference", "strategy", "attachment"]), id: z.int().positive() },
    run({ what, id }, rt) {
      if (byAi() && isUsers(rt, what, id)) throw refuse("kept_by_user", { what });
      if (!rt.context[REMOVALS[what]](id)) throw refuse("not_on_account", { what, number: id });
      return { removed: true, what, id };
    },
  }),
];
