import type { UiMapAnswer } from "../../../shared/ui-control.ts";
import type { WindowRequest } from "../op.ts";
import { accessibleName, labelsById } from "./accessible-name.ts";
import { type CollectedItem, collectControls } from "./collect-controls.ts";
import { dialogTitle, mapRoot } from "./dialogs.ts";
import { elementRecords, limitWithin, MAP_NOTE } from "./element-records.ts";
import { screenPlace } from "./refs.ts";
import { squeezeText } from "./squeeze.ts";
import { isHardDeny } from "./zones.ts";

const NOTHING_FOUND =
  "Nothing on this screen has that text. It may be on another screen (open_screen), behind a tab, or worded differently: get_ui_tree lists what is here.";

/** The screen behind an open slip or dialog is neither searched nor usable. */
const onlyDialog = (dialog: Element) =>
  `Only the open dialog "${dialogTitle(dialog)}" was searched: it lies over the screen, which can't be used until it is closed. Its text isn't in the dialog; the screen behind may have it.`;

/** Lower is better: the very name, then controls before headings, what is in sight, and the shorter name. */
function scoreOf({ structural, offscreen }: CollectedItem, name: string, words: readonly string[]): number {
  const fit = name === words.join(" ") ? 0 : name.startsWith(words[0]) ? 1 : 2;
  return fit + (structural ? 0.5 : 0) + (offscreen ? 0.25 : 0) + name.length / 1000;
}

/** The controls, headings and dialogs whose name or tip holds all the words, in sight or not. */
export function uiFind(request: WindowRequest): UiMapAnswer {
  const { query, role, limit } = request;
  const text = squeezeText(String(query ?? ""), 120).toLowerCase();
  if (!text) throw new Error('give the text to look for, e.g. "ekspor PDF" or "Watchlist"');
  const words = text.split(" ");
  const place = screenPlace();
  const labels = labelsById();
  const { root } = mapRoot();
  const matches = collectControls(root, true).flatMap((item) => {
    if (role && item.role !== role) return [];
    // The window's own words about an AI's work hold the very words that the AI looks for.
    const name = item.element.closest("[data-ai-echo]") ? "" : accessibleName(item.element, labels).toLowerCase();
    const haystack = `${name} ${item.element.title.toLowerCase()}`;
    if (!words.every((word) => haystack.includes(word)) || isHardDeny(item.element)) return [];
    return { item, score: scoreOf(item, name, words) };
  });
  const best = matches.sort((a, b) => a.score - b.score).slice(0, limitWithin(limit, 1, 10));
  return {
    ...place,
    query: text,
    found: matches.length,
    note: MAP_NOTE,
    elements: elementRecords(
      best.map(({ item }) => item),
      request,
    ),
    ...(matches.length === 0 && { hint: root === document.body ? NOTHING_FOUND : onlyDialog(root) }),
  };
}
