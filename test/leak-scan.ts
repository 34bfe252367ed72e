import type { Page } from "playwright-core";
import { CORE_TABLES } from "../core/text/en/index.ts";
import { TABLES } from "../shared/i18n/en/index.ts";
import { LANGUAGES } from "../shared/i18n/t.ts";

/**
 * The texts of an English page in which Indonesian shows: on the screen, in tooltips, in names for screen readers. Words
 * give them away, so a text that no table holds is found as well. Texts drawn on a canvas are out of its reach.
 */
export async function indonesianOn(page: Page): Promise<string[]> {
  const texts = await page.evaluate<string[]>(VISIBLE_TEXTS);
  return texts.filter((text) => words(text).some((word) => INDONESIAN.has(word)));
}

const VISIBLE_TEXTS = `(() => {
  const texts = new Set([document.title]);
  for (const element of document.body.querySelectorAll(":not(script, style, noscript)")) {
    if (!element.checkVisibility()) continue;
    for (const node of element.childNodes) if (node.nodeType === Node.TEXT_NODE) texts.add(node.nodeValue.trim());
    for (const name of ["aria-label", "aria-description", "title", "placeholder", "alt"]) {
      if (element.hasAttribute(name)) texts.add(element.getAttribute(name));
    }
  }
  return [...texts];
})()`;

function words(text: string): string[] {
  return (
    text
      .replace(/\{@?\w+\}/g, " ")
      .toLowerCase()
      .match(/\p{L}{3,}/gu) ?? []
  );
}

function countWords(texts: string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const word of texts.flatMap(words)) counts.set(word, (counts.get(word) ?? 0) + 1);
  return counts;
}

const entries: [string, string][] = [...TABLES, ...CORE_TABLES].flatMap((table) => Object.entries(table));
const inEnglish = countWords([...entries.map((entry) => entry[1]), ...LANGUAGES.map((choice) => choice.label)]);
/** English words too, and a screen's name. */
const SHARED = new Set(["analisa", "jam", "keyboard", "minimal", "parameter", "sideways", "strip", "withdraw"]);
/** Words of the Indonesian texts that the English ones never use, or hardly: "semua" stands in one as an example. */
const INDONESIAN = new Set(
  [...countWords(entries.map((entry) => entry[0]))]
    .filter(([word]) => !SHARED.has(word))
    .filter(([word, count]) => count > 10 * (inEnglish.get(word) ?? 0) && !inEnglish.has(`${word}s`))
    .map(([word]) => word),
);
