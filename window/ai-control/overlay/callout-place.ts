import { collectControls } from "../map/collect-controls.ts";
import { mapRoot } from "../map/dialogs.ts";
import { aiZoneOf, type ZoneMemo } from "../map/zones.ts";
import { aiCalloutPlacement, type Box } from "./geometry.ts";

/** One press on them changes nothing. */
const HARMLESS: ReadonlySet<string> = new Set([
  "link",
  "textbox",
  "searchbox",
  "spinbutton",
  "combobox",
  "date",
  "time",
  "color",
]);

/**
 * Where the AI's note stands: it hides no button that its user alone may press, or is asked about. A question that waits for
 * their answer it leaves in sight as a whole. None where it finds no such place.
 */
export function calloutPlace(target: Box, height: number): ReturnType<typeof aiCalloutPlacement> {
  const { root } = mapRoot();
  if (root !== document.body && aiZoneOf(root).zone !== "allow") {
    const question = root.getBoundingClientRect();
    return aiCalloutPlacement({ ...target, x: question.x, w: question.width }, height, [question]);
  }
  const zones: ZoneMemo = new Map();
  const guarded = collectControls(root).filter(
    ({ element, role, offscreen }) => !offscreen && !HARMLESS.has(role) && aiZoneOf(element, zones).zone !== "allow",
  );
  const boxes = guarded.map(({ element }) => element.getBoundingClientRect());
  return aiCalloutPlacement(target, height, boxes);
}
