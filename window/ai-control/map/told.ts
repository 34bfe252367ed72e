import { refuse } from "../../../shared/refusals/refusals.ts";
import { inTerminal } from "../act/terminal.ts";
import { USER_IDLE_MS, userIsIdle } from "../guide/user-idle.ts";
import type { WindowRequest } from "../op.ts";

/**
 * An AI takes seconds from its look at the screen to its press, and the user goes on meanwhile. What always holds: a press
 * acts on what that AI was told, or on what it has made of that itself, and never on what has come there since.
 */

const ABOUT = "[data-ai-about]";

/** One talk with an AI doesn't know what another has looked at, also where both have the same name. */
const whoLooks = ({ talk }: WindowRequest): string => (typeof talk === "string" ? talk : "");

/** By the element that says what a press acts on, and by talk. */
const told = new WeakMap<Element, Map<string, string>>();

/** What a press on the control acts on, in the user's words. */
export const aboutOf = (control: Element): string | undefined =>
  control.closest(ABOUT)?.getAttribute("data-ai-about") ?? undefined;

export const tradesOf = (control: Element): string | undefined =>
  control.closest("[data-ai-trades]")?.getAttribute("data-ai-trades") ?? undefined;

/** The order that a press on the control sends at once, by `aiSends`. */
export const sentBy = (control: Element): string | undefined =>
  control.closest("[data-ai-sends]")?.getAttribute("data-ai-sends") ?? undefined;

const marks = () => [...document.querySelectorAll(ABOUT)];
const exactly = (mark: Element) => mark.getAttribute("data-ai-exactly") ?? mark.getAttribute("data-ai-about") ?? "";

/** Tells two things apart on which a press on the control may act. */
export const meaningOf = (control: Element): string | undefined => {
  const mark = control.closest(ABOUT);
  return mark ? exactly(mark) : undefined;
};

const isKnown = (who: string, mark: Element) => told.get(mark)?.get(who) === exactly(mark);

function note(who: string, mark: Element): void {
  told.set(mark, (told.get(mark) ?? new Map()).set(who, exactly(mark)));
}

/** Answers what the AI is told of the control. */
export function tellAbout(request: WindowRequest, control: Element): string | undefined {
  const mark = control.closest(ABOUT);
  if (mark) note(whoLooks(request), mark);
  return aboutOf(control);
}

/** Throws if the control acts on something that the AI doesn't know of. */
export function checkAsTold(request: WindowRequest, control: Element): void {
  const [who, mark] = [whoLooks(request), control.closest(ABOUT)];
  if (!mark || isKnown(who, mark)) return;
  if (inTerminal(control)) {
    // No map shows its sessions: an AI learns which one is there from its first step in it, and from this refusal.
    const isFirst = !told.get(mark)?.has(who);
    note(who, mark);
    if (isFirst) return;
  }
  throw refuse("control_means_other", { now: aboutOf(control) ?? "" });
}

/** Throws if the control acts on something else by now than the AI was told: it would point its user at that. */
export function checkStillAsTold(request: WindowRequest, control: Element): void {
  const mark = control.closest(ABOUT);
  const before = mark && told.get(mark)?.get(whoLooks(request));
  if (!mark || before === undefined || before === exactly(mark) || inTerminal(control)) return;
  throw refuse("control_means_other", { now: aboutOf(control) ?? "" });
}

/** Where an AI's own action has brought the keyboard. */
let broughtTo: { who: string; element: Element | null } | undefined;

/** Throws if the key of an AI that names no control would meet one to which somebody else has brought the keyboard. */
export function checkKeyboard(request: WindowRequest): void {
  const isOwn = broughtTo?.who === whoLooks(request) && broughtTo.element === document.activeElement;
  if (!isOwn) throw refuse("keyboard_moved");
}

/**
 * Does what changes the window for an AI, which then knows what has become of the controls that it knew, and what has opened.
 * If the user's hand was at work at that time, the change may be theirs.
 */
export async function asItsDoing<T>(request: WindowRequest, act: () => T): Promise<Awaited<T>> {
  const who = whoLooks(request);
  const begun = Date.now();
  const unknown = new Set(marks().filter((mark) => !isKnown(who, mark)));
  const before = document.activeElement;
  const answer = await act();
  if (userIsIdle(Date.now() - begun + USER_IDLE_MS)) {
    for (const mark of marks()) if (!unknown.has(mark)) note(who, mark);
    const { activeElement: element } = document;
    if (element !== before) broughtTo = { who, element };
  }
  return answer;
}
