import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { useListedOrders } from "./use-listed-positions.ts";

const refresh = vi.fn();

vi.mock("react", async (original) => ({
  ...(await original<typeof import("react")>()),
  useEffect: (run: () => void) => run(),
}));
vi.mock("../base/data/use-tool.ts", () => ({ useTool: () => ({ data: { orders: [{ ticket: 2 }] }, refresh }) }));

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
