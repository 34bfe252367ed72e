/*
 * Enters a value into a text-like field or types it into the terminal. `uiSet` refuses unsuitable
 * targets before it queues anything, and hands the rest to `performUiAction`, which calls `run`
 * once the turn and the permission are there. `enterValue` is also what a choice in a native list
 * goes through.
 */
import { t } from "../../../shared/i18n/t.ts";
import { UI_FIELDS } from "../../../shared/ui-control.ts";
import { checkNotTyped, forgetField } from "../guide/typed-texts.ts";
import { resolveRef } from "../map/refs.ts";
import { roleOf } from "../map/roles.ts";
import { fieldsOf, type WindowRequest } from "../op.ts";
import { performUiAction } from "./perform.ts";
import { demandOf } from "./permission.ts";
import { inTerminal, typeIntoTerminal } from "./terminal.ts";
import { actionText, shownName, withValue } from "./words.ts";

/**
 * Input types outside this set, such as checkbox, file or password, are turned away with an error.
 */
const TEXT_FIELD_TYPES = new Set([
  ...["text", "number", "search", "email", "url", "tel", "range", "color"],
  ...["date", "time", "datetime-local", "month", "week"],
]);

const isTextField = (element: Element): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && TEXT_FIELD_TYPES.has(element.type));

/** Uses the prototype's setter: through the one that React puts on the element, React would not notice the change. */
export function enterValue(field: HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement, value: string): void {
  // The last argument is the `this` of the setter, so the prototype's setter writes to this field.
  // Taking the prototype from the field itself suits all three element types.
  Reflect.set(Object.getPrototypeOf(field), "value", value, field);
  // Setting a value by script fires no events, so both are sent by hand, and they bubble to reach
  // listeners on ancestors.
  for (const name of ["input", "change"]) field.dispatchEvent(new Event(name, { bubbles: true }));
}

export function uiSet(request: WindowRequest) {
  // A missing value becomes an empty text, which clears the field.
  const { ref, value } = fieldsOf(request, { ...UI_FIELDS.ui_set, value: UI_FIELDS.ui_set.value.default("") });
  const el = resolveRef(ref);
  const setting = { el, ref, action: "set_value" } as const;
  demandOf(el);
  // Comes before the field check, which would refuse a terminal element that is no text field.
  if (inTerminal(el)) {
    return performUiAction(request, {
      ...setting,
      line: withValue(t("Mengetik ke Terminal"), value),
      sentence: () => withValue(t("Ketik ke Terminal"), value),
      run() {
        typeIntoTerminal(el, value);
        return { typed: true, next: 'ui_key Enter with ref "terminal" sends it' };
      },
    });
  }
  if (!isTextField(el)) {
    const role = roleOf(el) ?? el.localName;
    throw new Error(`"${ref}" is not a text or number field (it is a ${role}); use ui_click or ui_select`);
  }
  if (el.readOnly) throw new Error("that field is read-only");
  return performUiAction(request, {
    ...setting,
    line: withValue(actionText(el, t("Mengisi")), value),
    // With the name inside the text: "Isi" alone is translated as a heading of the help.
    sentence: () => withValue(t("Isi {name}", { name: shownName(el) }), value),
    // Runs when the call comes in and again right before `run`, as waiting for a turn or an answer
    // lies between.
    check: () => checkNotTyped(el),
    run() {
      el.focus();
      enterValue(el, value);
      forgetField(el);
      // A number or date field drops what it can't read, and then counts as empty and valid.
      const dropped = el.value === "" && value.trim() !== "";
      if (el.validity.valid && !dropped) return undefined;
      return { invalid: el.validationMessage || "the field does not accept this value" };
    },
  });
}
