import type { ScreenPlace } from "../../../shared/ui-control.ts";
import { stopGuide } from "../guide/guide.ts";
import { dialogTitle, mapRoot, openDialogs } from "./dialogs.ts";
import { isShown } from "./shown.ts";

/** A ref names one element until the screen changes, and is never given to another. */

const NO_ACCOUNT = "-";

const elements = new Map<string, WeakRef<HTMLElement>>();
let refs = new WeakMap<Element, string>();
let refCount = 0;
let generation = 1;
let generationKey = "";
let activeAccount = NO_ACCOUNT;

const route = () => location.hash.replace(/^#\/?/, "");

/** Moves on when the route, the open dialogs or the account are no longer those of the last call. */
export function uiGeneration(): number {
  const key = `${route()}|${openDialogs().map(dialogTitle).join(",")}|${activeAccount}`;
  if (key !== generationKey) {
    if (generationKey) generation++;
    generationKey = key;
    elements.clear();
    refs = new WeakMap();
  }
  return generation;
}

export function screenPlace(): ScreenPlace {
  return { screen: route().split("/")[0] || "ringkasan", dialog: mapRoot().dialog, generation: uiGeneration() };
}

export function refOf(element: HTMLElement): string {
  const known = refs.get(element);
  if (known) return known;
  const ref = `e${++refCount}`;
  refs.set(element, ref);
  elements.set(ref, new WeakRef(element));
  return ref;
}

function openTerminal(): HTMLElement {
  const area = [...document.querySelectorAll<HTMLElement>(".tm-body")].find(isShown);
  if (!area) throw new Error("the Terminal panel is not open; open it first (the Terminal button in the rail)");
  return area;
}

export function resolveRef(ref: string): HTMLElement {
  const now = uiGeneration();
  if (ref === "terminal") return openTerminal();
  const held = elements.get(ref);
  if (!held) {
    throw new Error(
      `no element "${ref}" in the current map: the screen changed since that map (now generation ${now}). Call get_ui_tree or find_ui again.`,
    );
  }
  const element = held.deref();
  if (!element?.isConnected) throw new Error(`"${ref}" is no longer on screen. Call get_ui_tree or find_ui again.`);
  return element;
}

/** What an AI began on one account doesn't go on with another. */
export function noteActiveAccount(key = NO_ACCOUNT): void {
  if (activeAccount !== NO_ACCOUNT && key !== activeAccount) stopGuide(false, "goes on");
  activeAccount = key;
}
