/*
 * Gathers the operations by which an AI works the window's controls, and holds the two short ones
 * itself; a click runs through `performUiAction`.
 */
import { t } from "../../../shared/i18n/t.ts";
import { UI_FIELDS } from "../../../shared/ui-control.ts";
import { resolveRef } from "../map/refs.ts";
import { fieldsOf, type Ops, type WindowRequest } from "../op.ts";
import { uiKey } from "./key.ts";
import { dropWaiting } from "./outcome.ts";
import { performUiAction } from "./perform.ts";
import { uiSelect } from "./select.ts";
import { uiSet } from "./set.ts";
import { giveUp } from "./turns.ts";
import { actionText } from "./words.ts";

/**
 * The ref is resolved once, so the wording and the click concern the same element.
 */
function uiClick(request: WindowRequest) {
  const { ref } = fieldsOf(request, UI_FIELDS.ui_click);
  const el = resolveRef(ref);
  const texts = { line: actionText(el, t("Mengklik")), sentence: () => actionText(el, t("Klik")) };
  return performUiAction(request, { el, ref, action: "click", ...texts, run: () => void el.click() });
}

/** An AI operates a control as the user would. */
export const ACTING_OPS: Ops = {
  ui_click: uiClick,
  ui_set: uiSet,
  ui_select: uiSelect,
  ui_key: uiKey,
  // Both are needed: `dropWaiting` ends the outcomes still awaited under this `work`.
  ui_give_up: ({ work }) => {
    giveUp(work);
    dropWaiting(work);
  },
};
