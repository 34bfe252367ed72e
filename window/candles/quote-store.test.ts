/*
 * Checks when the quote store tells its subscribers, using a bare `EventTarget` as the page so
 * that hiding and showing can be played without a browser.
 */
import { expect, test, vi } from "vitest";
import { createQuoteStore } from "./quote-store.ts";

const quote = (bid: number) => ({ symbol: "XAUUSDm", bid, ask: bid + 0.2, spread: 20 });

function watched() {
  const page = Object.assign(new EventTarget(), { hidden: false });
  const store = createQuoteStore(page);
  const told = vi.fn();
  store.subscribe(told);
  const hide = (hidden: boolean) => {
    page.hidden = hidden;
    page.dispatchEvent(new Event("visibilitychange"));
  };
  return { store, told, hide };
}

test("only a change is told, and an equal quote keeps its record", () => {
  const { store, told } = watched();
  const first = quote(2400);
  // Clearing a key that holds nothing is no change, so it isn't among the calls counted below.
  store.set("XAUUSD", null);
  store.set("XAUUSD", first);
  store.set("XAUUSD", quote(2400));
  expect(store.get("XAUUSD")).toBe(first);
  expect(told).toHaveBeenCalledTimes(1);
  store.set("XAUUSD", null);
  expect(store.get("XAUUSD")).toBeNull();
  expect(told).toHaveBeenCalledTimes(2);
});

test("a hidden window hears nothing, and catches up once", () => {
  const { store, told, hide } = watched();
  hide(true);
  for (let bid = 1; bid <= 10; bid++) store.set("XAUUSD", quote(bid));
  expect(told).not.toHaveBeenCalled();
  hide(false);
  // Hiding and showing again without a new quote tells nothing, so the ten bids still add up to
  // one call, with the last bid in the store.
  hide(true);
  hide(false);
  expect(told).toHaveBeenCalledTimes(1);
  expect(store.get("XAUUSD")?.bid).toBe(10);
});
