import type { ComponentProps } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import type { HistoryDeal } from "../account/closed-profit.ts";
import { ClosedResultText, closedFirst, SlipClosedAgain, withoutEarlier, withoutLater } from "./closed-result.tsx";

type Closing = Omit<ComponentProps<typeof ClosedResultText>, "account" | "currency">;

const NOW = Date.parse("2026-03-02T10:00:00Z");
const BROKER_AHEAD = 3 * 3_600_000;

vi.mock("../base/state/account-key.ts", () => ({ useAccountKey: () => "Demo:1" }));
vi.mock("../account/use-trade-profit.ts", async (original) => ({
  ...(await original<typeof import("../account/use-trade-profit.ts")>()),
  useTradeProfit: () => undefined,
}));
vi.mock("../base/app-context.ts", () => ({ useAccount: () => ({}) }));
vi.mock("../base/data/use-tool.ts", () => ({
  useTool(name: string, { account }: { account?: string }, _: number, enabled: boolean) {
    if (!enabled || account !== "Real:2") return {};
    const time = new Date(NOW + BROKER_AHEAD).toISOString();
    const deals = [7, 8, 10, 10].map((position_id, i) => {
      return { ticket: i, position_id, volume: 0.1, entry: "OUT", time, net: -15.4 };
    });
    return { data: name === "get_trade_history" ? { deals } : { server_time: time, positions: [{ ticket: 8 }] } };
  },
}));

test("what a close on another account than the active one has brought is told, by that broker's clock", () => {
  vi.useFakeTimers({ now: NOW });
  const text = (account: string, ticket = 7, part = {}) => {
    const preview = { about: { action: "close", ticket }, ...part };
    const closing = { preview, answer: { result: {} }, since: NOW - 1000, until: NOW + 1000 };
    return renderToStaticMarkup(
      <ClosedResultText {...(closing as never as Closing)} account={account} currency="USD" />,
    );
  };
  expect([text("Real:2"), text("Demo:1")]).toEqual([" Hasil ditutup: −15,40 USD.", ""]);
  // Another close has taken the rest.
  const half = { volume: 0.1, order: "CLOSE 0.1 of BUY 0.2 XAUUSD (ticket 10)" };
  expect(text("Real:2", 10, half)).toBe(" Hasil ditutup: −15,40 USD.");
  vi.useRealTimers();
});

test("the position of a new order that has closed since is told with its result, and none of which only a part has", () => {
  const text = (order: number) =>
    renderToStaticMarkup(
      <SlipClosedAgain
        answer={{ mode: "LIVE", executed: true, result: { order } }}
        units={{ currency: "USD", digits: 2, unlimitedLeverage: false }}
        account="Real:2"
      />,
    );
  expect([text(7), text(8), text(9)]).toEqual([expect.stringContaining("−15,40 USD"), "", ""]);
});

const time = (second: number) => new Date(second * 1000).toISOString();
const deal = (ticket: number, position_id: number, volume: number, at: number) =>
  ({ ticket, position_id, volume, time: time(at) }) as HistoryDeal;

test("of a position that closed in part, only the lots that this closed are counted", () => {
  const [before, first, other, second, later] = [
    deal(1, 7, 0.01, 5),
    deal(2, 7, 0.02, 10),
    deal(3, 8, 0.04, 10),
    deal(4, 7, 0.01, 11),
    deal(5, 7, 0.03, 12),
  ];
  expect(withoutLater([later, second, other, first, before], 10_000, new Map([[7, 0.03]]))).toEqual([
    first,
    other,
    second,
  ]);
});

test("of a position that closed whole, a part that others had closed right before isn't counted", () => {
  const [before, first, other, second] = [
    deal(1, 7, 0.03, 9),
    deal(2, 7, 0.01, 10),
    deal(3, 8, 0.04, 10),
    deal(4, 7, 0.01, 10),
  ];
  expect(withoutEarlier([before, first, other, second], new Map([[7, 0.02]]))).toEqual([second, other, first]);
});

test("of positions that had gone before the close came, those count that their stop or the expert has closed", () => {
  const closed = (position_id: number, reason: string, comment = "") =>
    ({ ...deal(position_id, position_id, 0.01, 10), entry: "OUT", reason, comment }) as HistoryDeal;
  const [stopped, atTarget, byHand, own] = [
    closed(1, "SL", "[sl 4760]"),
    closed(2, "EXPERT"),
    closed(3, "CLIENT"),
    closed(4, "EXPERT"),
  ];
  expect(closedFirst([stopped, atTarget, byHand, own], [1, 2, 3])).toEqual({
    byBroker: [stopped],
    byExpert: [atTarget],
  });
});
