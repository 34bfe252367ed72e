/*
 * Picks one option by its text, either in a native select element or among the tabs, radio buttons
 * and similar controls of a group. `uiSelect` resolves the ref and runs `demandOf` before it looks
 * at any option, so a control that is closed to AIs throws without its choices being listed. Both
 * helpers only find the target and return a partial action. Nothing changes until
 * `performUiAction` calls its `run`, after the turn, the permission and a second check.
 */
import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { UI_FIELDS } from "../../../shared/ui-control.ts";
import { accessibleName } from "../map/accessible-name.ts";
import { collectControls } from "../map/collect-controls.ts";
import { resolveRef } from "../map/refs.ts";
import { squeezeText } from "../map/squeeze.ts";
import { isHardDeny } from "../map/zones.ts";
import { fieldsOf, type WindowRequest } from "../op.ts";
import { performUiAction, type UiAction } from "./perform.ts";
import { demandOf } from "./permission.ts";
import { enterValue } from "./set.ts";
import { actionText, withValue } from "./words.ts";

const CHOICE_ROLES = new Set(["radio", "tab", "option", "menuitem", "menuitemradio", "button", "checkbox", "switch"]);
const MOST_LISTED = 30;
const LISTED_LENGTH = 30;

type Choosing = Omit<UiAction, "ref" | "action">;

const plain = (text: string) => squeezeText(text).toLowerCase();
const listed = (texts: string[]) => texts.slice(0, MOST_LISTED).join(", ");

function inList(list: HTMLSelectElement, option: string): Choosing {
  const [options, wanted] = [[...list.options], plain(option)];
  // An exact match anywhere in the list wins over a partial one: for "limit", the options "Stop
  // limit" and "Limit" give the second, while "lim" gives the first.
  const chosen =
    options.find(({ text, value }) => plain(text) === wanted || value.toLowerCase() === wanted) ??
    options.find(({ text }) => plain(text).includes(wanted));
  if (!chosen) {
    const texts = options.map(({ text }) => squeezeText(text, LISTED_LENGTH));
    throw new Error(`no option "${option}"; the options are ${listed(texts)}`);
  }
  // This also holds for an option inside a disabled optgroup, which has no disabled attribute of
  // its own.
  if (chosen.matches(":disabled")) throw new Error(`the option "${squeezeText(chosen.text)}" is disabled`);
  return {
    el: list,
    line: withValue(actionText(list, t("Memilih")), chosen.text),
    sentence: () => withValue(actionText(list, t("Pilih")), chosen.text),
    // Both are examined, so an option with a stricter zone than its list still decides.
    operates: () => [list, chosen],
    run: () => void enterValue(list, chosen.value),
  };
}

function inGroup(group: HTMLElement, ref: string, option: string): Choosing {
  // A lone button resolves to itself as the group; leaving it out makes the list empty, and the
  // error below explains what to give.
  const choices = collectControls(group)
    .filter(({ element, role }) => element !== group && CHOICE_ROLES.has(role) && !isHardDeny(element))
    .map(({ element }) => ({ element, name: accessibleName(element) }));
  if (choices.length === 0) {
    throw new Error(
      `"${ref}" holds no choices; give the ref of the list, the group of buttons or the tab list (or ui_click the choice itself)`,
    );
  }
  const wanted = plain(option);
  const el = (
    choices.find(({ name }) => plain(name) === wanted) ?? choices.find(({ name }) => plain(name).includes(wanted))
  )?.element;
  if (!el) {
    const names = choices.map(({ name }) => name).filter(Boolean);
    throw new Error(`no choice "${option}" in it; the choices are ${listed(names)}`);
  }
  // `el` is the choice and not the group, so zone, permission and cursor all follow the choice.
  return {
    el,
    line: actionText(el, t("Memilih")),
    sentence: () => actionText(el, t("Pilih")),
    run: () => void el.click(),
  };
}

/** The map gives refs to controls only, so a tab or a radio button stands for the group that it is in. */
const groupOf = (element: HTMLElement): HTMLElement =>
  (element.matches("[role=tab], [role=radio], [type=radio]") &&
    element.closest<HTMLElement>("[role=tablist], [role=radiogroup], fieldset")) ||
  element;

export function uiSelect(request: WindowRequest) {
  const { ref, option } = fieldsOf(request, { ...UI_FIELDS.ui_select, option: z.string().catch("") });
  const element = resolveRef(ref);
  demandOf(element);
  // Every text includes an empty string, so without this the partial match would take the first
  // option.
  if (!plain(option)) throw new Error("give the option to choose, by its text");
  const choosing =
    element instanceof HTMLSelectElement ? inList(element, option) : inGroup(groupOf(element), ref, option);
  return performUiAction(request, { ...choosing, ref, action: "select" });
}
