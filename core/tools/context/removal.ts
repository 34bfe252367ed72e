import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { defineTool } from "../tool.ts";

const REMOVALS = {
  note: "removeNote",
  preference: "removePreference",
  strategy: "removeStrategy",
  attachment: "removeAttachment",
} as const;

export const contextRemovalTools = [
  defineTool({
    name: "delete_context_item",
    title: "Remove a note, a preference, a strategy or an attachment",
    description:
      "Removes one item for good; a strategy goes with its versions and attachments. Only when the user asked for it: to stop using a strategy, set its status to retired instead.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    grave: true,
    repeatable: true,
    input: { what: z.enum(["note", "preference", "strategy", "attachment"]), id: z.int().positive() },
    run({ what, id }, rt) {
      if (!rt.context[REMOVALS[what]](id)) throw refuse("not_on_account", { what, number: id });
      return { removed: true, what, id };
    },
  }),
];
