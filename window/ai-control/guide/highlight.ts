/*
 * Points the user at one control for an AI, or takes the pointing away. The ref is resolved and
 * checked first, then the bar is shown and the control brought into view, and only then does the
 * shared guide state get its target. A countdown removes that target later, unless another comes
 * before.
 */
import { UI_FIELDS, type UiHighlightAnswer } from "../../../shared/ui-control.ts";
import { accessibleName } from "../map/accessible-name.ts";
import { resolveRef, screenPlace } from "../map/refs.ts";
import { roleOf, structuralRole } from "../map/roles.ts";
import { isShown } from "../map/shown.ts";
import { squeezeText } from "../map/squeeze.ts";
import { checkStillAsTold, meaningOf } from "../map/told.ts";
import { aiZoneOf } from "../map/zones.ts";
import { fieldsOf, type WindowRequest } from "../op.ts";
import { checkStillWanted, showGuide } from "./guide.ts";
import { ensureInView } from "./in-view.ts";
import { clearHighlight, clearHighlightAfter, pointAt } from "./pointer.ts";

const HIGHLIGHT_MS = 20_000;
const LONGEST_NOTE = 240;

const USERS_OWN = { zone: "deny", zone_note: "Only the user may use this control: they click it themselves." } as const;

/** Pointing changes nothing, so it reaches also what only the user may use. */
export async function uiHighlight(request: WindowRequest): Promise<UiHighlightAnswer> {
  const { ref = "", text, step, of, clear } = fieldsOf(request, UI_FIELDS.ui_highlight);
  if (clear) {
    clearHighlight();
    return { cleared: true, ...screenPlace() };
  }
  const element = resolveRef(ref);
  if (!isShown(element)) {
    throw new Error(
      `"${ref}" is not visible now (a closed panel, another tab). Open what holds it first, then map again.`,
    );
  }
  if (element.closest("[data-ai-overlay]")) throw new Error("that is the AI control bar itself");

  const { zone, hard } = aiZoneOf(element);
  const name = accessibleName(element);
  const note = squeezeText(text, LONGEST_NOTE);
  checkStillAsTold(request, element);
  // Read before the waits below: the note belongs to what the control acts on at this moment.
  const meant = meaningOf(element);
  showGuide(request, note || name);
  await ensureInView(element);
  // The step above waits 60 ms, or 120 if it scrolls, and the request may have lapsed by then.
  checkStillWanted(request);
  // The step is told only if it makes sense: 2 of 3 is passed on, while 4 of 3, or a step without
  // its total, adds nothing.
  pointAt(element, { text: note, meant, ...(step && of && step <= of && { step, of }) });
  // Must follow pointAt, which cancels the countdown of the target before.
  clearHighlightAfter(HIGHLIGHT_MS);
  return {
    shown: true,
    // What the map keeps from an AI isn't told here either.
    target: `${(!hard && name) || "(unnamed)"} (${roleOf(element) ?? structuralRole(element) ?? "element"})`,
    ...(zone === "deny" && USERS_OWN),
    stays: "until the next highlight_ui, the user's click on it, Esc, or 20 seconds",
    next: 'wait_for_ui with this ref and until "click" tells you when the user clicked it',
    ...screenPlace(),
  };
}
