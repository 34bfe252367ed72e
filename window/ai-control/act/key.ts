import { t } from "../../../shared/i18n/t.ts";
import { UI_FIELDS, UI_KEYS } from "../../../shared/ui-control.ts";
import { openDialogs } from "../map/dialogs.ts";
import { resolveRef } from "../map/refs.ts";
import { roleOf } from "../map/roles.ts";
import { aiZoneOf } from "../map/zones.ts";
import { fieldsOf, type WindowRequest } from "../op.ts";
import { type OwnFields, performUiAction } from "./perform.ts";
import { inTerminal, typeIntoTerminal } from "./terminal.ts";
import { shownName } from "./words.ts";

type UiKey = (typeof UI_KEYS)[number];

const TERMINAL_KEY_SEQUENCES: Record<UiKey, string> = {
  Enter: "\r",
  Escape: "\x1b",
  ArrowUp: "\x1b[A",
  ArrowDown: "\x1b[B",
  ArrowRight: "\x1b[C",
  ArrowLeft: "\x1b[D",
};
const PRESSED_BY_ENTER = new Set(["button", "link", "tab", "menuitem", "menuitemradio", "menuitemcheckbox"]);

const isPressed = (target: Element) => PRESSED_BY_ENTER.has(roleOf(target) ?? "");
const formOf = (target: Element) => (target instanceof HTMLInputElement ? target.form : null);
const submitButtonOf = (form: HTMLFormElement) =>
  [...form.elements].find((one): one is HTMLButtonElement => one instanceof HTMLButtonElement && one.type === "submit");

function focused(): HTMLElement {
  const { activeElement } = document;
  const target =
    activeElement instanceof HTMLElement && activeElement !== document.body
      ? activeElement
      : (openDialogs().at(-1) ?? document.getElementById("content"));
  if (!target) throw new Error("nothing has the focus; give the ref of the control the key is for");
  // A dialog that an AI has opened keeps the focus from its first control, for the user's sake alone.
  const first = target === activeElement && target.matches("[role=dialog]") && target.querySelector("[data-autofocus]");
  return first instanceof HTMLElement ? first : target;
}

/** The controls that the key may operate from its target. The zone of each must allow it, as it must for a click. */
function operatedBy(key: UiKey, target: HTMLElement): Element[] {
  if (key === "Escape") return [target];
  if (key === "Enter") {
    if (isPressed(target)) return [target];
    const marked = document.getElementById(target.getAttribute("aria-activedescendant") ?? "");
    const form = formOf(target);
    return [target, marked, form && (submitButtonOf(form) ?? form)].filter((one) => one !== null);
  }
  // In a row of tabs an arrow chooses, and goes round at the ends.
  const tabs = [...(target.closest("[role=tablist]")?.querySelectorAll("[role=tab]") ?? [])];
  const chosen = Math.max(
    0,
    tabs.findIndex((tab) => tab.ariaSelected === "true"),
  );
  const next = tabs.at((chosen + (key === "ArrowRight" || key === "ArrowDown" ? 1 : -1)) % tabs.length);
  return next ? [target, next] : [target];
}

/** Answers false when the page has handled the key itself, so that the browser's own effect must not follow. */
function dispatchKey(target: HTMLElement, key: UiKey): boolean {
  // The window's shortcuts belong to no control, so no zone can allow them to an AI: they are the user's.
  const keepFromShortcuts = (event: Event) => event.stopPropagation();
  const init = { key, code: key, bubbles: true, cancelable: true };
  document.addEventListener("keydown", keepFromShortcuts);
  const unclaimed = target.dispatchEvent(new KeyboardEvent("keydown", init));
  document.removeEventListener("keydown", keepFromShortcuts);
  target.dispatchEvent(new KeyboardEvent("keyup", init));
  return unclaimed;
}

function press(target: HTMLElement, key: UiKey): OwnFields {
  if (inTerminal(target)) {
    typeIntoTerminal(target, { key: TERMINAL_KEY_SEQUENCES[key] });
    return { key, to: "terminal" };
  }
  target.focus();
  if (key === "Enter" && isPressed(target)) target.click();
  else if (dispatchKey(target, key) && key === "Enter") {
    // As the user's Enter: through the form's button, so that one which is switched off sends nothing.
    const form = formOf(target);
    const button = form && submitButtonOf(form);
    if (button) button.click();
    else form?.requestSubmit();
  }
  return { key };
}

export function uiKey(request: WindowRequest) {
  const key = UI_KEYS.find((one) => one === request.key);
  if (!key) throw new Error(`only these keys: ${UI_KEYS.join(", ")}`);
  const { ref } = fieldsOf(request, { ref: UI_FIELDS.ui_key.ref });
  const el = ref ? resolveRef(ref) : focused();
  // Escape may close even a layer that is the user's alone, unless the focus is on one of its controls.
  const onlyCloses = key === "Escape" && !ref && !roleOf(el) && aiZoneOf(el).zone === "deny";
  return performUiAction(request, {
    el,
    ref: ref ?? "the focused control",
    action: "key",
    line: `${t("Menekan")} ${key}`,
    sentence: () => `${t("Tekan")} ${key}: ${shownName(el)}`,
    operates: () => (onlyCloses ? [] : operatedBy(key, el)),
    unnamed: !ref,
    onlyLeaves: key === "Escape",
    run: () => press(el, key),
  });
}
