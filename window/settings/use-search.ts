import { replaceEqualDeep } from "@tanstack/react-query";
import { type RefObject, useLayoutEffect, useState } from "react";
import type { CategoryId } from "./categories.ts";

/** How many blocks of each category hold the text. */
type Matches = Partial<Record<CategoryId, number>>;

/** The words that find a block: its text, its keywords, and its controls' names, some of which stand nowhere else. */
const wordsOf = (block: HTMLElement): string =>
  [
    block.textContent,
    block.dataset.keywords,
    ...[...block.querySelectorAll("[aria-label]")].map((named) => named.ariaLabel),
  ]
    .join("\n")
    .toLowerCase();

/**
 * Leaves only those blocks on the page that hold the text, also while sections are still loading. A block is a child of
 * an element with `data-set-cat`.
 */
export function useSearch(boxes: RefObject<HTMLElement | null>, query: string): Matches {
  const [matches, setMatches] = useState<Matches>({});
  useLayoutEffect(() => {
    const column = boxes.current;
    if (!column) return;
    const search = () => {
      const found: Matches = {};
      for (const box of column.querySelectorAll<HTMLElement>("[data-set-cat]")) {
        const blocks = [...box.children] as HTMLElement[];
        for (const block of blocks) block.hidden = !wordsOf(block).includes(query);
        found[box.dataset.setCat as CategoryId] = blocks.filter((block) => !block.hidden).length;
      }
      setMatches((before) => replaceEqualDeep(before, found));
    };
    search();
    if (query === "") return;
    const watcher = new MutationObserver(search);
    watcher.observe(column, { childList: true, characterData: true, subtree: true });
    return () => watcher.disconnect();
  }, [boxes, query]);
  return matches;
}
