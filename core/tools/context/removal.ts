/*
 * Removes one note, preference, strategy or attachment by its id. An AI is refused first if the
 * item counts as the user's; then the item's name is read for the answer, and only then is it
 * removed. The table of store methods and the two lookups branch on the same four kinds, so a new
 * kind needs a place in each.
 */
import { z } from "zod";
import { oneLine } from "../../../shared/one-line.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { byAi } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { defineTool } from "../tool.ts";
import { noteReadOf } from "./parts.ts";

/**
 * The literal types let the tool call the right store method by kind. The keys must match the
 * values that its input accepts.
 */
const REMOVALS = {
  note: "removeNote",
  preference: "removePreference",
  strategy: "removeStrategy",
  attachment: "removeAttachment",
} as const;

/**
 * Undefined if there is no such item. Preferences are searched in the list by id.
 */
function nameOf({ context }: Runtime, what: keyof typeof REMOVALS, id: number): string | undefined {
  if (what === "note") return context.getNote(id)?.goal;
  if (what === "strategy") return context.getStrategy(id)?.name;
  if (what === "attachment") return context.attachment(id)?.name;
  return context.preferences().find((one) => one.id === id)?.text;
}

/** Whether the user wrote, corrected or approved it, be it in an earlier version: then it is theirs to remove. */
function isUsers({ context }: Runtime, what: keyof typeof REMOVALS, id: number): boolean {
  const approved = (strategy: number) => context.getStrategy(strategy)?.approved_version ?? 0;
  if (what === "note") return context.getNote(id)?.edited_by_user === true;
  if (what === "strategy") return approved(id) > 0;
  // With version 3 approved, a file added under version 2 is kept from an AI, while one added
  // under version 4 is not.
  if (what === "attachment") {
    const file = context.attachment(id);
    return file !== undefined && file.version <= approved(file.strategy_id);
  }
  return context.preferences().some((one) => one.id === id && one.created_by === "user");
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
      // Must come before the removal: afterwards there is nothing left to read the name from.
      const which = oneLine(nameOf(rt, what, id) ?? "", 200);
      if (!rt.context[REMOVALS[what]](id)) throw refuse("not_on_account", { what, number: id });
      // Attachments are not among the things whose reading is tracked.
      if (what !== "attachment") noteReadOf(rt, what, [{ id }]);
      return { removed: true, what, id, which };
    },
  }),
];
