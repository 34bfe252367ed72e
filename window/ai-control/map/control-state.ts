/*
 * Gathers the state of a control from its ARIA attributes and native properties, leaving out what
 * doesn't apply. The zone mark decides whether the value may be included, so a caller that already
 * has the mark should pass it.
 */
import type { ControlState } from "../../../shared/ui-control.ts";
import { squeezeText } from "./squeeze.ts";
import { aiZoneOf, type ZoneMark } from "./zones.ts";

const WITHOUT_VALUE = ["checkbox", "radio", "button", "submit", "reset", "password", "file"];

function shownValue(element: Element): string | undefined {
  if (element instanceof HTMLSelectElement) return squeezeText(element.selectedOptions[0]?.text, 60);
  if (element instanceof HTMLTextAreaElement) return squeezeText(element.value);
  if (element instanceof HTMLInputElement && !WITHOUT_VALUE.includes(element.type)) return squeezeText(element.value);
  return undefined;
}

/** Only the fields that apply. The value of a control that is the user's alone is never told. */
export function controlState(element: Element, mark: ZoneMark = aiZoneOf(element)): ControlState {
  const state: ControlState = {};
  if (element.matches(":disabled, [aria-disabled=true]")) state.disabled = true;
  for (const flag of ["checked", "selected", "pressed", "expanded"] as const) {
    const told = element.getAttribute(`aria-${flag}`);
    // Anything but "true" is told as false, "mixed" included.
    if (told) state[flag] = told === "true";
  }
  if (element instanceof HTMLInputElement && ["checkbox", "radio"].includes(element.type)) {
    // Runs after the ARIA flags so that the native state overrides `aria-checked`.
    state.checked = element.checked;
  }
  const current = element.getAttribute("aria-current");
  if (current && current !== "false") state.current = true;
  const value = mark.zone === "deny" ? undefined : shownValue(element);
  // Compared with undefined, so an empty string is still told as a value.
  if (value !== undefined) state.value = value;
  return state;
}
