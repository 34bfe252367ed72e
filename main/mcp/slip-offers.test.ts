import { beforeEach, expect, test } from "vitest";
import type { TradePreview } from "../../shared/orders.ts";
import type { Push } from "../page/push.ts";
import { SlipOffers } from "./slip-offers.ts";

const preview = (confirm_token: string) => ({ confirm_token, expires_in_s: 300 }) as TradePreview;
const confirmation = {
  source: "mcp",
  tool: "confirm_trade",
  args: { confirm_token: "a" },
  ok: true,
  text: "{}",
} as const;

let now: number;
let open: Set<string>;
let pushed: unknown[][];
let offers: SlipOffers;

beforeEach(() => {
  now = 1000;
  open = new Set(["a", "b"]);
  pushed = [];
  offers = new SlipOffers({
    push: ((...values: unknown[]) => void pushed.push(values)) as Push,
    isOpen: (token) => open.has(token),
    now: () => now,
  });
  offers.show({ tool: "preview_order", preview: preview("a") });
});

test("a page that is loaded anew gets the offer with the time that is left", () => {
  now += 100_500;
  expect(offers.waiting).toEqual([{ tool: "preview_order", preview: { confirm_token: "a", expires_in_s: 199 } }]);
});

test("what its user has put aside still waits, and says so", () => {
  offers.putAside("a");
  expect(offers.waiting).toMatchObject([{ preview: { confirm_token: "a" }, aside: true }]);
});

test.each([
  ["it has run out", () => (now += 300_000)],
  ["its token was used", () => open.delete("a")],
  ["its user put it away", () => offers.closed("a")],
])("nothing waits once %s", (_, end) => {
  end();
  expect(offers.waiting).toEqual([]);
});

test("each offer stays until it is put away itself", () => {
  offers.show({ tool: "preview_order", preview: preview("b") });
  const tokens = () => offers.waiting.map((offer) => offer.preview.confirm_token);
  expect(tokens()).toEqual(["a", "b"]);
  offers.closed("a");
  expect(tokens()).toEqual(["b"]);
});

test("what its AI has sent meanwhile is told with the offer, also to a page that is loaded anew", () => {
  const orders = [{ entry: "c", about: { action: "open", symbol: "XAUUSD" }, order: "BUY MARKET 0.04 XAUUSD" }];
  offers.alsoSent("a", orders);
  expect(pushed.at(-1)).toEqual(["onSlipAlsoSent", "a", orders]);
  expect(offers.waiting).toMatchObject([{ alsoSent: orders }]);
});

test("the window is told what an AI's own confirmation of the offer came to, unless it still waits", () => {
  pushed = [];
  offers.called({ ...confirmation, tool: "get_positions" });
  offers.show({ tool: "preview_order", preview: preview("b") });
  pushed.pop();
  offers.called({ ...confirmation, text: '{"executed":true}' });
  offers.called({ ...confirmation, ok: false, text: "not yours to send", fate: "refused" });
  open.delete("a");
  offers.called({ ...confirmation, ok: false, text: "no answer", fate: "unknown" });
  expect(pushed).toEqual([
    ["onSlipAnswered", "a", { ok: true, data: { executed: true } }],
    ["onSlipAnswered", "a", { ok: false, error: "no answer", fate: "unknown" }],
  ]);
});
