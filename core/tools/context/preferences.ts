/*
 * Saves and lists standing preferences, and decides whose word a saved text counts as. A text
 * counts as the user's only if each of its sentences stands in the last thing said; otherwise it
 * is stored under the name of whoever writes. When an AI passes on the user's words and they would
 * replace a different wish of that user, they are saved beside it under another key. The answer
 * then tells the client what to pass on to the user.
 */
import { z } from "zod";
import { preferenceKey } from "../../../shared/preference-key.ts";
import { heldByWords } from "../../automation/blocked.ts";
import { byAi, theCall, writer } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import type { Preference } from "../../store/context/records.ts";
import { defineTool } from "../tool.ts";
import { waitForYes } from "../wait-for-yes.ts";
import { areWordsOf } from "./own-words.ts";
import { noteRead, noteReadOf, preferenceBrief, whosePreferences } from "./parts.ts";

const UNCONFIRMED =
  'Not in force yet: tell the user that it counts once they confirm it in the app, under Settings > AI > "Konteks AI" (English "AI context").';

interface NewPreference {
  key: string;
  text: string;
  applies_to?: Preference["applies_to"];
}

/**
 * What its user has wished before that an AI would replace by their new words. It may say more than those: only its user
 * takes it back.
 */
function earlierWish(rt: Runtime, preference: NewPreference): Preference | undefined {
  // A wish is returned only if replacing it would lose something. With "Answer briefly. Use a
  // stop." stored, the new text "Answer briefly." leaves out a sentence, so the old wish is kept;
  // a new text with both sentences may replace it.
  const named = rt.context.preferenceNamed(preference);
  return named?.created_by === "user" && !areWordsOf(preference.text, named.text) ? named : undefined;
}

/** Under a name of its own. The same words said again have theirs already. */
function besideWish(rt: Runtime, { text }: NewPreference, { applies_to }: Preference): NewPreference {
  // A preference with the same text is left out, so its key doesn't count as taken when those
  // words are saved again.
  const others = rt.context.preferences().filter((one) => one.text !== text.trim());
  const taken = others.map(({ key }) => key);
  // The scope comes from the earlier wish, not from the call.
  return { key: preferenceKey(text, taken), text, applies_to };
}

const bothHold = ({ text }: Preference): string =>
  `This was saved beside what the user had wished before, which STAYS in force: "${text}". Tell them that both hold now. If they no longer want the earlier one, or a part of it, only they can change or delete it, in the app under Settings > AI > "Konteks AI" (English "AI context").`;

export const preferenceTools = [
  defineTool({
    name: "set_preference",
    title: "Record a standing preference of the user",
    description:
      'Saves a wish of the user that holds for every later session, such as "orders without SL/TP unless I ask for them", "answer briefly" or "never trade during news". Only what the user said themselves, in their own words; one preference per key (the same key replaces the text, but never one that the user wrote). It counts as the user\'s wish once they confirm it in the app under Settings > AI > "Konteks AI" (English "AI context"); until then later sessions read it as an AI\'s note. A preference never loosens the risk guard.',
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    essential: true,
    repeatable: true,
    // True if the preference isn't tied to one account. A given applies_to decides; without it,
    // the scope already stored under that key does.
    sparesAccount: ({ key, applies_to }, { context }) =>
      !(applies_to ? applies_to === "account" : context.isOfOneAccount(key)),
    input: {
      key: z.string().min(1).max(60).describe("A short name, e.g. default-sl-tp"),
      text: z.string().min(1).max(600),
      applies_to: z.enum(["all", "account"]).optional().describe("Every account, or only this one"),
    },
    run(preference, rt) {
      // Only the last entry counts: words from an earlier message don't make a text the user's.
      const asked = theCall().said?.at(-1) ?? "";
      const by = areWordsOf(asked, preference.text) ? "user" : writer();
      // Being the user's words isn't enough: the steps below are for an AI that passes them on.
      const isSaid = by === "user" && byAi();
      const earlier = isSaid ? earlierWish(rt, preference) : undefined;
      const added = earlier ? besideWish(rt, preference, earlier) : preference;
      const saved = preferenceBrief(rt.context.setPreference(added, by));
      // The client knows what it has just saved, so this counts as read.
      noteReadOf(rt, "preference", [saved]);
      const held = isSaid ? heldByWords(rt) : [];
      const next = [
        by !== "user" && UNCONFIRMED,
        earlier && bothHold(earlier),
        held.length > 0 && waitForYes(held),
      ].filter(Boolean);
      return { ...saved, ...(earlier && { beside: earlier.key }), ...(next.length > 0 && { next: next.join(" ") }) };
    },
  }),

  defineTool({
    name: "get_preferences",
    title: "Read the user's standing preferences",
    description:
      "The standing preferences, oldest first: those for every account and those for this one. One with a caution was written by an AI and is not the user's word.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    run(_, rt) {
      noteRead(rt, "preference");
      return { ...whosePreferences(rt), preferences: rt.context.preferences().map(preferenceBrief) };
    },
  }),
];
