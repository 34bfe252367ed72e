import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { listen } from "../../base/state/events.ts";
import { stored } from "../../base/state/stored.ts";
import { accessibleName } from "../map/accessible-name.ts";
import { aiZoneOf } from "../map/zones.ts";

/**
 * What the user has typed into the fields of forms and not sent, by account and name of the field. It outlasts the field,
 * as the forms' own drafts do.
 */
const typedTexts = stored("zuv.typed", z.record(z.string(), z.string()), {});

const keyOf = (field: Element) => `${currentAccountKey() ?? ""} ${accessibleName(field)}`;

/** Elsewhere a figure or a symbol is soon typed again, and an AI is often asked to change it. */
const isText = (value: string) => /\S\s+\S/.test(value);

/** Money hangs on each figure there, and its user would send the AI's for their own. */
const isForOrders = (element: Element) => ["order", "position"].includes(aiZoneOf(element).kind ?? "");

/** In the order form that was previewed last. They stay their user's until a slip has sent them. */
let previewed: readonly string[] = [];

function forget(keys: readonly string[]): void {
  const gone = new Set(keys);
  typedTexts.set(Object.fromEntries(Object.entries(typedTexts.get()).filter(([key]) => !gone.has(key))));
}

/** Fields outside a form mostly save as they are typed into. Where no AI may write, nothing is kept: it may be a secret. */
export function noteTyped(field: Element): void {
  const canBeTypedIn = field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement;
  if (!canBeTypedIn || !field.form || field.type === "password" || aiZoneOf(field).zone === "deny") return;
  typedTexts.set({ ...typedTexts.get(), [keyOf(field)]: field.value });
}

/** The form was sent. */
export function forgetTyped(form: HTMLFormElement): void {
  const keys = [...form.elements].map(keyOf);
  if (isForOrders(form)) previewed = keys;
  else forget(keys);
}

listen("zuv:own-order-sent", () => forget(previewed));

/** What stands in the field from now on is an AI's. */
export const forgetField = (field: Element): void => forget([keyOf(field)]);

/** Throws where an AI's value would replace what its user has typed: nothing brings that back. */
export function checkNotTyped(field: HTMLInputElement | HTMLTextAreaElement): void {
  const counts = isText(field.value) || (field.value !== "" && isForOrders(field));
  if (field.form && counts && typedTexts.get()[keyOf(field)] === field.value) throw refuse("user_typed_there");
}

/** Throws where an AI's press would send a form with what its user has typed: a journal note would count as that AI's word. */
export function checkNotSent(control: Element): void {
  if (!(control instanceof HTMLButtonElement) || control.type !== "submit") return;
  for (const field of control.form?.elements ?? []) {
    if (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement) checkNotTyped(field);
  }
}
