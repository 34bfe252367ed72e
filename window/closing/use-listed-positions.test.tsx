import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { quoteStore } from "../candles/quote-store.ts";
import { useListedOrders, useListedPositions } from "./use-listed-positions.ts";

const refresh = vi.fn();

vi.mock("react", async (original) => ({
  ...(await original<typeof import("react")>()),
  useEffect: (run: () => void) => run(),
}));
const held = { ticket: 1, symbol: "XAUUSD.m", type: "BUY", price_current: 2000, profit: 5, swap: 0 };
vi.mock("../base/data/use-tool.ts", () => ({
  useTool: () => ({ data: { orders: [{ ticket: 2 }], positions: [held] }, refresh }),
}));

const Orders = ({ position }: { position: number }) =>
  useListedOrders([{ ticket: position } as never], 5000).data?.orders.length;

test.each([
  ["has filled", 2, 1],
  ["still waits", 1, 0],
])("when one of the waiting orders %s as position #%i, they are read again %i times at once", (_, ticket, times) => {
  refresh.mockClear();
  renderToStaticMarkup(<Orders position={ticket} />);
  expect(refresh).toHaveBeenCalledTimes(times);
});

const Positions = () => useListedPositions().positions?.length;

test("the results are read again at once when the price on the screen has jumped, and only once", () => {
  refresh.mockClear();
  renderToStaticMarkup(<Positions />);
  const at = (bid: number) => quoteStore.set("XAUUSD", { symbol: "XAUUSD.m", bid, ask: bid + 0.2, spread: 20 });
  at(1999.5);
  expect(refresh).not.toHaveBeenCalled();
  at(1996);
  at(1990);
  expect(refresh).toHaveBeenCalledTimes(1);
});
