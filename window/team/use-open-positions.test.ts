import { expect, test, vi } from "vitest";
import { useOpenPositions } from "./use-open-positions.ts";

const shown = vi.hoisted(() => ({ ref: { current: undefined }, tickets: [] as number[] }));
vi.mock("react", async (original) => ({ ...(await original<typeof import("react")>()), useRef: () => shown.ref }));
vi.mock("../base/data/use-tool.ts", () => ({
  useTool: () => ({ data: { positions: shown.tickets.map((ticket) => ({ ticket })) } }),
}));

test("a list that is older than a case's entry doesn't tell that its positions have closed", () => {
  const read = (id: number, tickets: number[]) => {
    shown.tickets = tickets;
    const execution = { tickets: [id * 10, id * 10 + 1] };
    return useOpenPositions({ id, status: "active", execution } as never)?.length;
  };
  expect([read(1, []), read(1, [5]), read(1, [5, 11]), read(1, [5]), read(2, [5])]).toEqual([
    undefined,
    undefined,
    2,
    1,
    undefined,
  ]);
});
