/*
 * Renders the card to static markup and looks for the exact words of its target row, its count of
 * filled orders and its cancel button.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { groupGrids } from "../../core/risk/bundles/group-grids.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { RunningGridCard } from "./running-grid-card.tsx";

// The source phrases are Indonesian, so the language must be set before a card is rendered.
setLang("en");

const ORDER = { ticket: 2, symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.1, price_open: 1998, sl: 0, tp: 0 } as const;
const [grid] = groupGrids([], [{ ...ORDER, time_setup: "", magic: 7, comment: "ZUV grid 5" }], 7);

/**
 * The target of 190 is what becomes "+190.00 USD" in each expected text.
 */
const figures = { symbolName: "XAUUSD", digits: 2, currency: "USD", target: 190, closed: undefined, dropped: 0 };
const state = { lacksTarget: false, watching: true, can: false, typed: undefined, onType() {}, onAction() {} };

// The last three rows fix which state wins: a lost connection hides a block, and both hide the
// exceptions.
test.each([
  [{}, "+190.00 USD, watched by the EA as long as MT5 runs on this account"],
  [{ notWatched: [8, 9] }, "+190.00 USD, watched by the EA as long as MT5 runs on this account, except #8, #9"],
  [{ lacksTarget: true }, "+190.00 USD, not yet watched by the EA for all orders"],
  [{ blocked: true, notWatched: [8] }, "+190.00 USD, not watched while MT5 blocks trading"],
  [{ watching: false, blocked: true }, "+190.00 USD, not watched until MT5 is connected again"],
  [{ watching: false, notWatched: [8] }, "+190.00 USD, not watched until MT5 is connected again"],
])("with %j the total target reads %s", (more, text) => {
  expect(renderToStaticMarkup(<RunningGridCard grid={grid} {...figures} {...state} {...more} />)).toContain(
    `<dd>${text}</dd>`,
  );
});

test("an order that has filled in part is one of its grid, though its rest still waits", () => {
  const filled = { ...ORDER, type: "BUY", volume: 0.04, profit: 0, swap: 0, time: "", magic: 7 } as const;
  // Ticket 2 is both a position and a waiting order here. Distinct tickets make the total 2, while
  // both waiting orders can still be cancelled.
  const rest = [2, 3].map((ticket) => ({ ...ORDER, ticket, time_setup: "", magic: 7, comment: "ZUV grid 5" }));
  const [inPart] = groupGrids([{ ...filled, comment: "ZUV grid 5" }], rest, 7);
  const card = renderToStaticMarkup(<RunningGridCard grid={inPart} {...figures} {...state} can />);
  for (const text of ["1 of 2 (0.04 lot)", "Cancel 2 waiting orders"]) expect(card).toContain(text);
});
