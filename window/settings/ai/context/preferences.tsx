/*
 * Shows one stored preference with its edit and confirm actions, and the form that adds a new one.
 * Editing, confirming and adding all end in a set_preference call and differ in the key: the first
 * two send the key the preference has, the last makes one from the text and the keys already
 * taken. The calls run through useAttempt, and what was typed is cleared only after data has come
 * back. Typed text lives in module-level stores, by preference id for edits and by account for the
 * new one.
 */
import { type FormEvent, useState } from "react";
import { z } from "zod";
import { t } from "../../../../shared/i18n/t.ts";
import { preferenceKey } from "../../../../shared/preference-key.ts";
import { useAsShown } from "../../../account/hidden-numbers.ts";
import { callTool } from "../../../base/data/call-tool.ts";
import { UnsentEdits, useEdits } from "../../../base/state/edits.ts";
import { unlessHeld } from "../../../base/state/held-presses.ts";
import { Unsent, useUnsent } from "../../../base/state/unsent.ts";
import { Button } from "../../../base/widgets/button.tsx";
import { LimitedInput } from "../../../base/widgets/limited-text.tsx";
import { Select } from "../../../base/widgets/select.tsx";
import { SINGLE_PRESS } from "../../../base/widgets/single-press.ts";
import { useArmed } from "../../../base/widgets/use-armed.ts";
import { useAttempt } from "./attempt.ts";
import { authorText, factsLine, momentText } from "./facts.ts";
import { EditableItem, EditForm, type Editing, ReadAgain } from "./parts.tsx";
import type { Preference } from "./records.ts";

/**
 * Shared by the edit form and the new one, so a text that could be added can also be edited at its
 * full length.
 */
const MAX_TEXT = 600;

export function PreferenceItem({ preference, ...editing }: { preference: Preference } & Editing) {
  const asShown = useAsShown();
  const { id, text, applies_to, created_by, updated_at } = preference;
  const own = created_by === "user";
  // Starts as the text shown at mount and moves only when the user says they have read the new
  // one. If an AI rewrites "A" to "B", `text` is "B" while `read` is still "A", so ReadAgain takes
  // the place of the confirm button.
  const [read, setRead] = useState(text);
  // The user's own preference needs no confirming, so it counts as read whatever its text has
  // become.
  const isRead = own || text === read;
  const place = applies_to === "all" ? t("semua akun") : t("akun ini saja");
  const form = <PreferenceForm preference={preference} onClose={() => editing.onOpen(false)} />;
  // ReadAgain sits under a key made of the text: a second rewrite mounts it anew, and its button
  // has to arm again.
  return (
    <EditableItem
      what="preference"
      id={id}
      form={form}
      first={!own && isRead && <ConfirmButton preference={preference} />}
      {...editing}
    >
      <div>
        <p>{asShown(text)}</p>
        <p className="context-facts">
          {factsLine(place, authorText(created_by), !own && t("belum Anda sahkan"), momentText(updated_at))}
        </p>
      </div>
      {!isRead && (
        <div key={text} className="settings-actions">
          <ReadAgain onRead={() => setRead(text)} />
        </div>
      )}
    </EditableItem>
  );
}

/**
 * Sends the key, text and scope that are on the screen, so a press confirms what the user saw.
 * unlessHeld gets callTool inside a function, because a promise would mean that the call had
 * already started.
 */
function ConfirmButton({ preference: { key, text, applies_to } }: { preference: Preference }) {
  const armed = useArmed("by itself");
  const attempt = useAttempt();
  // Where an AI has deleted the one above, the next one comes under that hand.
  const confirm = () => void attempt(unlessHeld(() => callTool("set_preference", { key, text, applies_to })));
  return (
    <Button small disabled={!armed} onClick={confirm} {...SINGLE_PRESS}>
      {t("Ini keinginan saya")}
    </Button>
  );
}

const unsentText = new UnsentEdits("preference-text", z.object({ text: z.string() }).partial());

function PreferenceForm({ preference, onClose }: { preference: Preference; onClose(): void }) {
  const attempt = useAttempt();
  const { id, key, applies_to } = preference;
  // What an AI writes meanwhile never comes under its user's hand.
  const [stored] = useState({ text: preference.text });
  // The id keeps the edits of one preference apart from those of another.
  const edits = useEdits(unsentText, stored, String(id));
  const { text } = edits.form;
  // The key and scope stay as they are and only the text comes from the form. A failed call yields
  // undefined, which keeps EditForm open.
  const save = () => attempt(callTool("set_preference", { key, text, applies_to }));
  return (
    <EditForm save={save} onClose={onClose} edits={edits}>
      <LimitedInput
        aria-label={t("Isi preferensi")}
        most={MAX_TEXT}
        value={text}
        onChange={({ target }) => edits.change({ text: target.value })}
      />
    </EditForm>
  );
}

/** The names are read anew: the list on the screen may lack the one that was added a moment ago. */
async function addPreference(text: string, applies_to: Preference["applies_to"], of: string | undefined) {
  // Both calls below carry the account only for a preference of that account; for "all" it stays
  // undefined.
  const account = applies_to === "account" ? of : undefined;
  const listed = await callTool("get_preferences", { account });
  // Without the taken keys the new one could equal an old one. So a failed read ends here, and its
  // error reaches the user through attempt.
  if (!listed.ok) return listed;
  const taken = listed.data.preferences.map(({ key }) => key);
  return callTool("set_preference", { account, key: preferenceKey(text, taken), text, applies_to });
}

const preferenceDraft = z.object({ text: z.string(), place: z.enum(["all", "account"]) });
const unsentPreference = new Unsent("preference", preferenceDraft);
const EMPTY: z.infer<typeof preferenceDraft> = { text: "", place: "all" };

/** Made anew for each account: what is typed on one is meant for that one. */
export function NewPreference({ connected, account }: { connected: boolean; account: string | undefined }) {
  const attempt = useAttempt();
  const [{ text, place }, setDraft] = useUnsent(unsentPreference, () => EMPTY, account);
  const [adding, setAdding] = useState(false);
  // While one is being added a second submit is refused, since both could read the same list and
  // arrive at the same key.
  const ready = text.trim() !== "" && !adding;
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (!ready) return;
    setAdding(true);
    const added = await attempt(addPreference(text.trim(), place, account));
    // Empties the field only if it still holds what was submitted. If "no SL" was sent and the
    // field says "no SL or TP" when the answer comes, the longer text stays. The chosen place
    // stays too, for the next preference.
    if (added) setDraft((typed) => (typed.text === text ? { ...typed, text: "" } : typed));
    // Reached after a failure as well, because attempt turns a rejected call into an answer;
    // otherwise the button would stay disabled.
    setAdding(false);
  };
  return (
    <form className="context-new" onSubmit={(event) => void submit(event)}>
      <LimitedInput
        aria-label={t("Preferensi baru")}
        placeholder={t("Tulis satu preferensi, misalnya cara order yang Anda mau")}
        most={MAX_TEXT}
        value={text}
        onChange={({ target }) => setDraft({ text: target.value, place })}
      />
      <Select
        label={t("Berlaku untuk")}
        value={place}
        options={[
          { value: "all", label: t("Semua akun") },
          { value: "account", label: t("Akun ini saja"), disabled: !connected },
        ]}
        onChange={(place) => setDraft({ text, place })}
      />
      <Button type="submit" disabled={!ready}>
        {t("Tambah")}
      </Button>
    </form>
  );
}
