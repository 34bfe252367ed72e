import { isRecord, recordOf } from "../../../shared/is-record.ts";

/**
 * What an AI may do with an element. Every screen tells it in its own markup (see `widgets/ai-marks.ts`); what nobody
 * has marked is the user's alone.
 */

export interface ZoneMark {
  zone: "allow" | "confirm" | "deny";
  /** The permission that a confirm zone asks for. */
  kind?: string;
  /** False where deny is only the default. */
  marked: boolean;
  /** Not even its name is told. */
  hard?: true;
}

/** What the elements inherit; it holds for one call. */
export type ZoneMemo = Map<Element, ZoneMark>;

const HARD_DENY_SELECTORS = [
  "input[type=password]",
  "input[type=file]",
  "a[target=_blank]",
  "a[href^='mailto:']",
  "a[href^=http]",
  ":is([role=alertdialog], [data-ai-overlay], [data-ai-hard])",
  ":is([role=alertdialog], [data-ai-overlay], [data-ai-hard]) *",
].join(",");

const UNMARKED: ZoneMark = { zone: "deny", marked: false };
const HARD: ZoneMark = { zone: "deny", marked: true, hard: true };

export const isHardDeny = (element: Element): boolean => element.matches(HARD_DENY_SELECTORS);

function zoneMark(element: Element): ZoneMark | undefined {
  const zone = element.getAttribute("data-ai");
  if (zone !== "allow" && zone !== "confirm" && zone !== "deny") return undefined;
  const kind = element.getAttribute("data-ai-kind");
  return kind ? { zone, kind, marked: true } : { zone, marked: true };
}

/** The nearest mark decides, and nothing overrides a deny area around it. */
function inheritedZone(element: Element | null, memo: ZoneMemo): ZoneMark {
  if (!element || element === document.documentElement) return UNMARKED;
  const known = memo.get(element);
  if (known) return known;
  const around = inheritedZone(element.parentElement, memo);
  const mark = around.zone === "deny" && around.marked ? around : (zoneMark(element) ?? around);
  memo.set(element, mark);
  return mark;
}

export function aiZoneOf(element: Element, memo: ZoneMemo = new Map()): ZoneMark {
  return isHardDeny(element) ? HARD : inheritedZone(element, memo);
}

/** The permission that an action on the element takes, if any. */
export function actionKindOf(element: Element, mark: ZoneMark = aiZoneOf(element)): string | undefined {
  if (mark.kind) return mark.kind;
  const area = element.closest("[data-ai-area], [data-export]");
  return area ? (area.getAttribute("data-ai-area") ?? "export") : undefined;
}

/**
 * Whether an action of that kind is done at once, asked about, or refused, as anything else is. The main process has
 * decided for each kind, and sends that along with each request of an AI as `perms`. Without a kind no permission covers
 * the control, so in a confirm zone the user is asked. `trades`: what it trades, by `aiTrades`.
 */
export function permissionFor(
  kind: string | undefined,
  { zone }: Pick<ZoneMark, "zone">,
  perms: unknown,
  trades?: string,
): unknown {
  if (!kind || !isRecord(perms)) return zone === "confirm" ? "ask" : "auto";
  const { risky, isShown } = recordOf(JSON.parse(trades ?? "{}"));
  return perms[kind === "order" && risky && !isShown ? "opens" : kind];
}
