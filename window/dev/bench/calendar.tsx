/*
 * Mounts the calendar with 2000 releases and offers three things to measure or drive from outside:
 * moving the clock, counting page changes while hidden, and timing a share card. `Date.now` is
 * replaced after mounting, so from then on the page's time stands still until `tick` moves it.
 */
import { pageCards } from "../../calendar/card/layout.ts";
import { cardPng, contextOf, loadCardFonts } from "../../calendar/card/render.ts";
import { NextReleaseStrip } from "../../calendar/next-release.tsx";
import { HOUR, MINUTE, type Release } from "../../calendar/releases.ts";
import { listCard } from "../../calendar/share/cards.ts";
import { imageClock, sharePrefs, shareRange } from "../../calendar/share/choices.ts";
import { CalendarTable } from "../../calendar/table.tsx";
import { mount } from "./mount.ts";

const START = Date.now();
const clock = imageClock("wib", 2 * HOUR);

/** Five minutes apart, over a week. */
const releases = Array.from({ length: 2000 }, (_, id): Release => {
  const figures = { actual: null, forecast: id / 10, previous: id, minutes_from_now: 0 };
  // Every third release, from id 0 on, is of high importance.
  const importance = id % 3 ? "moderate" : "high";
  // Releases 0 to 3 are already past, number 4 is due at START and the others follow.
  return {
    id,
    time: "",
    at: START + (id - 4) * 5 * MINUTE,
    currency: "USD",
    event: `Price Index ${id} m/m`,
    importance,
    ...figures,
  };
});

const shown = { releases, clock, onShare() {} };
mount(
  <main id="content" style={{ height: "100%", overflow: "auto" }}>
    <NextReleaseStrip {...shown} />
    <CalendarTable {...shown} />
  </main>,
);

let now = START;
Date.now = () => now;

/** Moves the clock on, and has the calendar look at it. */
export function tick(ms: number): void {
  now += ms;
  document.dispatchEvent(new Event("visibilitychange"));
}

/** How often the page changes in two seconds of being hidden, while the clock runs. */
export async function changesWhileHidden(): Promise<number> {
  // This shadows the browser's own property and can't be undone, so the page counts as hidden
  // until it is reloaded.
  Object.defineProperty(document, "hidden", { value: true });
  let changes = 0;
  const watcher = new MutationObserver((records) => {
    changes += records.length;
  });
  watcher.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
  // The watcher is already in place, so what the page does at this jump counts as well.
  tick(MINUTE);
  await new Promise((resolve) => setTimeout(resolve, 2000));
  return changes;
}

/** Milliseconds from the releases to the PNG of a full page. */
export async function storyCard(): Promise<number> {
  // Fonts are loaded before the timing begins, so their loading isn't part of the result.
  await loadCardFonts();
  // `performance.now` goes on running while the replaced `Date.now` stands still.
  const began = performance.now();
  const choices = {
    ...sharePrefs.get(),
    content: "week",
    impact: "low",
    currencies: [],
    title: "",
    ticked: [],
    now,
  } as const;
  const card = listCard(releases.slice(0, 100), choices, shareRange("week", now, clock), clock);
  const [page] = pageCards(contextOf(document.createElement("canvas")), card, "story");
  cardPng(page, "story", "dark");
  return performance.now() - began;
}
