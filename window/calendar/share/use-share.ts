/*
 * Leads from the dialog's choices to the pages of the card, step by step: zone and offset give the
 * clock, the clock gives the range, the range the question to the calendar, and its answer the
 * releases on offer. Those make the card, which is cut into pages once the ruler is there. Each
 * step is memoized on what it rests on, and the user's changes enter through `choose`.
 */
import { useEffect, useMemo, useState } from "react";
import type { ClockZone } from "../../base/clocks.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { pageCards, type Ruler } from "../card/layout.ts";
import { contextOf, loadCardFonts } from "../card/render.ts";
import type { Impact } from "../choices.ts";
import { type Release, releaseKey, withInstants } from "../releases.ts";
import { useServerOffset } from "../use-offset.ts";
import { listCard, listFileName, oneCard, oneFileName } from "./cards.ts";
import { imageClock, passing, rangeQuestion, type ShareChoices, sharePrefs, shareRange } from "./choices.ts";

/** What the calendar showed when the dialog was opened. */
export interface ShareStart {
  start: Release | "list";
  zone: ClockZone;
  impact: Impact;
  currencies: readonly string[];
  offset: number | null;
}

/**
 * The zone of the calendar goes before the remembered one, except "server", which isn't a zone to
 * choose for a picture. Content, title and ticks start afresh each time.
 */
function firstChoices({ zone, impact, currencies }: ShareStart): ShareChoices {
  const kept = { ...sharePrefs.get(), ...(zone !== "server" && { zone }) };
  return { ...kept, content: "today", impact, currencies, title: "", ticked: [], now: Date.now() };
}

/** None until the cards' font is there. */
function useRuler(): Ruler | undefined {
  const [ruler, setRuler] = useState<Ruler>();
  // Text measured in a fallback font would have other widths, and the pages would be laid out by
  // them.
  useEffect(() => {
    void loadCardFonts().then(() => setRuler(contextOf(document.createElement("canvas"))));
  }, []);
  return ruler;
}

/** From the choices of the dialog to the pages of its card. */
export function useShare(opened: ShareStart) {
  const { start } = opened;
  // `opened` only gives the first values here; later changes to its filters or zone don't reach an
  // open dialog.
  const [choices, setChoices] = useState(() => firstChoices(opened));
  const [index, turnTo] = useState(0);
  const { size, theme, zone, fx, content, now } = choices;
  useEffect(() => void sharePrefs.set({ size, theme, zone, fx }), [size, theme, zone, fx]);

  // What is asked depends on the offset, and the answer may correct the offset.
  const [offset, setOffset] = useState(opened.offset);
  const clock = useMemo(() => imageClock(zone, offset), [zone, offset]);
  const range = useMemo(() => shareRange(content, now, clock), [content, now, clock]);
  const { data, error, stale } = useTool("get_economic_calendar", rangeQuestion(range, now), 0, start === "list");
  const answered = useServerOffset(data);
  // Setting state during a render makes React render again at once. The comparison ends that after
  // one round, and a null answer keeps the offset known so far.
  if (answered !== null && answered !== offset) setOffset(answered);

  // A stale answer counts as none, so that releases from an earlier question don't end up on a
  // card for the new range.
  const events = stale ? undefined : data?.events;
  const offered = useMemo(
    () => events && passing(withInstants(events, clock.offset), range, choices),
    [events, clock, range, choices],
  );
  // A single release needs no answer from the calendar, so its card is there at once.
  const made = useMemo(() => {
    if (start !== "list") return { card: oneCard(start, choices, clock), name: oneFileName(start, clock), count: 1 };
    if (!offered) return undefined;
    const shared =
      choices.content === "pick" ? offered.filter((one) => choices.ticked.includes(releaseKey(one))) : offered;
    return {
      card: listCard(shared, choices, range, clock),
      name: listFileName(shared, choices, range, clock),
      count: shared.length,
    };
  }, [start, offered, choices, range, clock]);

  const ruler = useRuler();
  const pages = useMemo(() => (ruler && made ? pageCards(ruler, made.card, size) : []), [ruler, made, size]);

  // Builds on the choices of this render, so changes that belong together must come in one call.
  function choose(changed: Partial<ShareChoices>): void {
    setChoices({ ...choices, ...changed, now: Date.now() });
    // Colors don't move page breaks, so a new theme keeps the page. Other changes go back to the
    // first.
    if (!changed.theme) turnTo(0);
  }

  // With 3 pages an index of 4 gives the third. With none, at(-1) of an empty array is undefined.
  const page = pages.at(Math.min(index, pages.length - 1));
  return { choices, choose, clock, range, offered, error, made, pages, page, turnTo };
}
export type Share = ReturnType<typeof useShare>;
