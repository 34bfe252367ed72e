/*
 * Lists the controls under the body with their role, name, zone and a short selector-like path.
 * The label map and zone memo are built once per call and shared by all lines.
 */
import { accessibleName, labelsById } from "./accessible-name.ts";
import { collectControls } from "./collect-controls.ts";
import { aiZoneOf, type ZoneMark, type ZoneMemo } from "./zones.ts";

interface AuditLine extends Omit<ZoneMark, "hard"> {
  role: string;
  name: string;
  hard: boolean;
  path: string;
}

const PATH_LENGTH = 5;

function pathOf(element: Element): string {
  const steps: string[] = [];
  // Climbs from the element and stops below the body or at five steps, so a deep path keeps its
  // innermost part, outermost step first.
  for (let at: Element | null = element; at && at !== document.body; at = at.parentElement) {
    const classes = [...at.classList].slice(0, 2).map((name) => `.${name}`);
    if (steps.unshift(`${at.localName}${at.id && `#${at.id}`}${classes.join("")}`) === PATH_LENGTH) break;
  }
  return steps.join(" > ");
}

/** For developers: every control of the window with its zone, whatever dialog is open. */
export function uiAudit(): AuditLine[] {
  const zones: ZoneMemo = new Map();
  const labels = labelsById();
  return collectControls(document.body).map(({ element, role }) => {
    const { zone, kind, marked, hard = false } = aiZoneOf(element, zones);
    return { role, name: accessibleName(element, labels), zone, kind, marked, hard, path: pathOf(element) };
  });
}
