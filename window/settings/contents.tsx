import { type RefObject, useEffect, useState } from "react";
import type { CategoryId } from "./categories.ts";
import { blocksOf, scrollArea, showPlace } from "./places.ts";
import "./contents.css";

/** A category with fewer sections gets no contents: those are taken in at a glance. */
const LONG = 7;
/** A section is being read once its top has come this near to the top of the page, in pixels. */
const READING_LINE = 120;

interface Entry {
  name: string;
  place: HTMLElement;
}

/** Every section by its heading, and what asks to be listed with `data-listed="its name"`. */
function entriesOf(blocks: HTMLElement): Entry[] {
  return [...blocks.querySelectorAll<HTMLElement>(":scope > *, [data-listed]")].flatMap((place) => {
    const name = place.dataset.listed ?? place.querySelector(":scope > h3")?.firstChild?.textContent;
    return name ? [{ name, place }] : [];
  });
}

/** The last sections can't be scrolled to the top: at the page's end, the chosen one still counts as being read. */
function beingRead(entries: Entry[], area: HTMLElement, before: HTMLElement | undefined): HTMLElement | undefined {
  const line = area.getBoundingClientRect().top + READING_LINE;
  const ahead = (place: HTMLElement) => place.getBoundingClientRect().top > line;
  const atEnd = area.scrollTop + area.clientHeight >= area.scrollHeight - 1;
  if (atEnd && before && ahead(before)) return before;
  return (entries.findLast(({ place }) => !ahead(place)) ?? entries.at(0))?.place;
}

/** The sections of a long category, under its name in the list; the one being read is marked. */
export function Contents({ boxes, category }: { boxes: RefObject<HTMLElement | null>; category: CategoryId }) {
  const [entries, setEntries] = useState<Entry[]>([]);
  const [read, setRead] = useState<HTMLElement>();
  useEffect(() => {
    const [blocks, area] = [blocksOf(boxes.current, category), scrollArea()];
    if (!blocks || !area) return;
    const look = () => {
      const found = entriesOf(blocks);
      const same = (one: Entry, i: number) => one.name === found[i].name && one.place === found[i].place;
      setEntries((before) => (before.length === found.length && before.every(same) ? before : found));
      setRead((before) => beingRead(found, area, before));
    };
    // Sections that come later change the height.
    const sizes = new ResizeObserver(look);
    sizes.observe(blocks);
    area.addEventListener("scroll", look, { passive: true });
    return () => {
      sizes.disconnect();
      area.removeEventListener("scroll", look);
    };
  }, [boxes, category]);
  if (entries.length < LONG) return null;

  const go = (place: HTMLElement) => {
    setRead(place);
    showPlace(place);
  };
  return (
    <ul className="settings-contents">
      {entries.map(({ name, place }) => (
        <li key={name}>
          <button type="button" aria-current={place === read ? "location" : undefined} onClick={() => go(place)}>
            {name}
          </button>
        </li>
      ))}
    </ul>
  );
}
