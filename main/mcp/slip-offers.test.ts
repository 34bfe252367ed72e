/*
 * Checks which offers of orders SlipOffers still holds for the window and what it pushes there. An
 * offer comes in through show() or a preview of the window itself, is listed by waiting, and
 * leaves when it expires, is used or is put away. The later tests cover a page that goes while its
 * orders are being sent: these come back marked as sent, with their answer once it is known.
 * Clock, open tokens and queue are plain variables that the tests change between calls.
 */
import { beforeEach, expect, test } from "vitest";
import type { TradePreview } from "../../shared/orders.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { Push } from "../page/push.ts";
import { SlipOffers } from "./slip-offers.ts";

/**
 * Holds just the two fields that these tests need, with 300 s to live.
 */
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
let queued: Set<string>;
let pushed: unknown[][];
let offers: SlipOffers;

beforeEach(() => {
  now = 1000;
  open = new Set(["a", "b"]);
  queued = new Set();
  pushed = [];
  offers = new SlipOffers({
    push: ((...values: unknown[]) => void pushed.push(values)) as Push,
    // These functions read the variables at each call, so a test can use up a token or end a wait
    // without a new SlipOffers.
    isOpen: (token) => open.has(token),
    awaitsTurn: (token) => queued.has(token),
    now: () => now,
  });
  offers.show({ tool: "preview_order", preview: preview("a") });
});

test("a page that is loaded anew gets the offer with the time that is left", () => {
  // Of 300 s, 100.5 are gone. The 199.5 left are rounded down to 199, so the page never shows more
  // time than there is, and the time of the offer stays 1000.
  now += 100_500;
  expect(offers.waiting).toEqual([
    { tool: "preview_order", at: 1000, preview: { confirm_token: "a", expires_in_s: 199 } },
  ]);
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
  // Drops what showing "a" has pushed before the test.
  pushed = [];
  offers.called({ ...confirmation, tool: "get_positions" });
  offers.show({ tool: "preview_order", preview: preview("b") });
  // Removes the push for showing "b", so that what the calls of the tools push is left.
  pushed.pop();
  offers.called({ ...confirmation, text: '{"executed":true}' });
  // Refused while "a" is still open: the offer goes on waiting in the window, so nothing is
  // pushed.
  offers.called({ ...confirmation, ok: false, text: "not yours to send", fate: "refused" });
  // With the token used up, the same kind of failure is final for the offer and is told, here with
  // an unknown fate.
  open.delete("a");
  offers.called({ ...confirmation, ok: false, text: "no answer", fate: "unknown" });
  expect(pushed).toEqual([
    ["onSlipAnswered", "a", { ok: true, data: { executed: true } }],
    ["onSlipAnswered", "a", { ok: false, error: "no answer", fate: "unknown" }],
  ]);
});

test("a page that was loaded anew tells what the one before it has sent, until its user has put that away", async () => {
  // Keeps each order's resolver by its token, so the test can answer them in an order of its own.
  const answers = new Map<string, (answer: IpcResult) => void>();
  const send = (confirm_token: string) =>
    offers.ofWindow("confirm_trade", { confirm_token }, new Promise((answer) => answers.set(confirm_token, answer)));
  for (const token of ["own", "early"]) {
    open.add(token);
    // A preview that the window asked for itself makes its token known too, without show().
    await offers.ofWindow("preview_order", {}, Promise.resolve({ ok: true, data: preview(token) }));
  }
  const early = send("early");
  // Answered while its page is still there, so it must not turn up after pageGone().
  answers.get("early")!({ ok: true });
  await early;
  const [first, own] = [send("a"), send("own")];
  open.clear();
  // The tokens are used and the page knows what it has sent, so nothing is listed until that page
  // goes.
  expect(offers.waiting).toEqual([]);
  offers.pageGone();
  const sent = { at: now };
  expect(offers.waiting).toMatchObject([
    { preview: { confirm_token: "a" }, sent },
    { preview: { confirm_token: "own" }, sent },
  ]);

  const [unsure, known] = [{ ok: false, error: "no answer", fate: "unknown" } as const, { ok: true } as const];
  answers.get("a")!(known);
  answers.get("own")!(unsure);
  await Promise.all([first, own]);
  // Answers that come after the page has gone are pushed as well, for the new page to hear.
  expect(pushed.slice(-2)).toEqual([
    ["onSlipAnswered", "a", known],
    ["onSlipAnswered", "own", unsure],
  ]);
  offers.closed("a");
  offers.answered("own", known);
  // A later "already used" says nothing about how the order went, so the known answer must stay.
  offers.answered("own", { ok: false, error: "already used", spent: true });
  expect(offers.waiting).toMatchObject([{ preview: { confirm_token: "own" }, sent: { ...sent, answer: known } }]);
});

test("what waits for its turn when its page goes isn't offered once more, and says that it waits until its turn has come", () => {
  // Never answered, like an order that is still waiting to be sent.
  void offers.ofWindow("confirm_trade", { confirm_token: "a" }, new Promise(() => {}));
  queued.add("a");
  offers.pageGone();
  // Its token is still open, but it comes back as sent. Offered afresh, the same order could be
  // confirmed a second time.
  expect(offers.waiting).toMatchObject([{ preview: { confirm_token: "a" }, sent: { at: now, waits: true } }]);
  queued.clear();
  expect(offers.waiting).toMatchObject([{ sent: { at: now } }]);
  // The field is left out once the turn has come, not set to false.
  expect(offers.waiting[0].sent).not.toHaveProperty("waits");
});
