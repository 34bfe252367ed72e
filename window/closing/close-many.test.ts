/*
 * Checks how positions are closed, singly, one by one, together in one request and through the
 * desk behind the buttons, against a broker that exists only as variables in memory. A close goes
 * through as a preview, which hands out a confirm token, and then a `confirm_trade` with that
 * token; `outside` answers both from `open`, `refuse`, `result` and `live`, and writes each call
 * into `asked`. The tests set these variables, run a close, and then compare the outcome, the
 * calls made and the receipts in the shared store. Waiting moves the variable `time` instead of
 * taking real time, and `onLook` changes the list at the moment it is read. `beforeEach` puts the
 * variables back, so what a test sets has to be set inside it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { because, refuse as refuseFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { followChoice } from "../account/choice.ts";
import { DEFAULT_ALERT_NOTIFY } from "../alerts/records.ts";
import { priceAlerts } from "../alerts/store.ts";
import { alertWith } from "../alerts/testing.ts";
import { typedCalls } from "../base/data/tools.ts";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { listen } from "../base/state/events.ts";
import { setExecutionMode } from "../base/state/execution-mode.ts";
import type { CloseAsk } from "./close-ask.ts";
import { CloseDesk } from "./close-desk.ts";
import { type CloseProgress, type CloseRun, closeManyTogether, closeOneByOne } from "./close-many.ts";
import {
  type CloseOutside,
  closeOneForReceipt,
  closePositionNow,
  closeWithReceipt,
  closingNow,
  LATE_MS,
} from "./close-one.ts";
import { type ListedPosition, withSwap } from "./position-rules.ts";
import { closeReceipts, dismissCloseReceipt, pushCloseReceipt } from "./receipts.ts";

// The rest of the module stays real; only the offset is pinned to 0, so that no expected time
// depends on an offset measured elsewhere.
vi.mock(import("../account/server-clock.ts"), async (original) => ({
  ...(await original()),
  lastClockOffset: () => 0,
}));

/**
 * The fake broker compares with this very object (`why === LOST`) to answer with the fate
 * "unknown". An equal reason built anew would count as "refused", so tests of a lost answer must
 * use this constant.
 */
const LOST = because("order_unsure", { why: [because("ea_disconnected")] });

/**
 * Defaults that the expected numbers build on: 0.1 lot BUY with a profit of 10 and no swap. `sl:
 * 0` stands for no stop loss, which the hedge test reads back as "tanpa SL".
 */
const position = (ticket: number, profit = 10): ListedPosition => ({
  ticket,
  symbol: "XAUUSD",
  type: "BUY",
  volume: 0.1,
  price_open: 2350,
  price_current: 2351,
  sl: 0,
  tp: 0,
  profit,
  swap: 0,
  magic: 0,
  comment: "",
  time: "2024-06-03T10:00:00.000Z",
});

/** An account whose answers each test sets. Time passes only while a close waits. */
let time = 1_000_000;
/**
 * What the broker holds. Tests replace the array to open, change or close positions behind the
 * back of the code under test.
 */
let open: ListedPosition[];
/**
 * Tool and arguments of the calls in the order they came, refused ones included.
 */
let asked: [string, Record<string, unknown>][];
/**
 * Keyed by the tool's name: as long as a tool has an entry here, its calls fail with that reason.
 * One entry can therefore let the preview through and stop only the confirm.
 */
let refuse: Record<string, Reason>;
/**
 * Goes out as the `result` of a confirm, whether it was for one position or for several. It isn't
 * derived from `open`, so a test has to keep the two in line itself.
 */
let result: Record<string, unknown>;
/**
 * False makes the broker answer as DRY_RUN: `executed` is false and the list stays as it is after
 * a confirm.
 */
let live = true;
/** What a position holds by now, where the list doesn't know it yet. */
let left: number | undefined;
/** The runs that go one by one and haven't ended. */
let noted: [press: string, tickets: readonly number[]][];
/** The answers to the close of the first position, and to one of several together, wait for these. */
let late1: Promise<void> | undefined;
let lateMany: Promise<void> | undefined;
/** What the history has of them. */
let deals: object[];
/** Runs at every look at the list. */
let onLook: () => void;
/** The orders that wait at the broker. */
let pending: object[];
/** Tells what became of a close whose answer was lost. */
let tellKnown: Parameters<CloseOutside["onKnown"]>[0];

const outside: CloseOutside = {
  now: () => time,
  // A wait ends at once and only moves the clock, so a limit of 30 s is reached without real
  // waiting, and a test can measure a wait as the difference between two values of `time`.
  sleep: (ms) => {
    // Nothing wakes up to look for a late answer where none is late.
    if (ms === LATE_MS && !lateMany && refuse.confirm_trade !== LOST) return new Promise(() => {});
    time += ms;
    return Promise.resolve();
  },
  underWay: (_, press, tickets) => void noted.push([press, tickets]),
  onKnown(listener) {
    // Only the latest listener is kept, and the function handed back ends nothing. `tellKnown`
    // therefore reaches whoever registered last, and a test calls it to play the moment when the
    // fate of a lost close comes out.
    tellKnown = listener;
    return () => {};
  },
  call: typedCalls(async (tool, args): Promise<IpcResult> => {
    // Noted before the refusal is looked up, so counts of `confirm_trade` in the tests are counts
    // of attempts, not of successes.
    asked.push([tool, args]);
    const why = refuse[tool];
    if (why) return { ok: false, error: toAi(why), why: [why], fate: why === LOST ? "unknown" : "refused" };
    const mode = live ? "LIVE" : "DRY_RUN";
    if (tool === "get_positions") {
      // Has to run before the list is copied, so that what a test changes here is already in this
      // answer. Looks are the only steps many tests count by.
      onLook();
      return { ok: true, data: { positions: [...open] } };
    }
    if (tool === "get_trade_history") return { ok: true, data: { deals } };
    if (tool === "get_pending_orders") return { ok: true, data: { orders: pending } };
    if (tool === "list_automations") {
      // One conditional order on XAUUSD, armed on account A. It is the "order bersyarat 1" in the
      // notes about what may still open a position.
      const conditional_orders = [{ symbol: "XAUUSD" }];
      return { ok: true, data: { conditional_orders, armed: [{ account: "A", conditional_orders: 1 }] } };
    }
    if (tool !== "confirm_trade") {
      // The two previews share this branch: the one for a single position sends `ticket`, the one
      // for several sends `tickets`. A list with a single ticket also counts as one, so its token
      // is that ticket and not "many".
      const { ticket, tickets = [ticket] } = args as { ticket?: number; tickets?: number[] };
      const one = tickets.length === 1 ? tickets[0] : undefined;
      const asked = open.filter(({ ticket }) => tickets.includes(ticket));
      const held = asked.map(({ ticket, type: side, volume }) => ({ ticket, side, volume: left ?? volume }));
      // For position 1 as it stands by default this reads "CLOSE 0.1 of BUY 0.1 XAUUSD (ticket
      // 1)". Side and volume come from the list at the time of the preview. For several tickets,
      // or one that is no longer listed, there is no order text.
      const order =
        one && held[0] && `CLOSE ${held[0].volume} of ${held[0].side} ${held[0].volume} XAUUSD (ticket ${one})`;
      // Of the first position asked for, swap included: a profit of -1 with a swap of 5 gives 4.
      const estimated_result = asked[0] && asked[0].profit + asked[0].swap;
      const preview = { mode, confirm_token: String(one ?? "many"), order, estimated_result };
      // The single preview tells a volume only where a test has set `left`; the one for several
      // lists side and volume of those that are still held. A ticket that has gone is simply
      // absent from `held`.
      const data = { ...preview, ...(ticket ? { volume: left } : { held }) };
      return { ok: true, data };
    }
    // Tokens decide who waits: "many" for `lateMany`, "1" for `late1`. While one of them hangs,
    // closes with other tokens are answered, which is how the tests show that a late answer blocks
    // nobody else.
    if (args.confirm_token === "many") await lateMany;
    if (args.confirm_token === "1") await late1;
    // Takes away the position whose ticket is the token. With "many" no ticket matches and the
    // list stays whole, so tests that close several together have to empty it through `onLook`.
    if (live) open = open.filter(({ ticket }) => String(ticket) !== args.confirm_token);
    return { ok: true, data: { mode, executed: live, result } };
  }),
};

let progress: CloseProgress[];
let closed: number[];
let stopped: () => boolean;
const run: CloseRun = {
  account: "A",
  seen: [],
  factsOf: ({ symbol }) => ({ name: symbol, digits: 2 }),
  onProgress: (one) => progress.push(one),
  onClosed: (ticket) => closed.push(ticket),
  // Asks the variable anew each time, so a test can put in another `stopped` although `run` is
  // built only once.
  stopped: () => stopped(),
};

beforeEach(() => {
  setExecutionMode(undefined);
  // The store of receipts outlives a test. Without this, `closeReceipts.get().at(-1)` could find
  // the receipt of an earlier one.
  for (const { id } of closeReceipts.get()) dismissCloseReceipt(id);
  // Whatever an earlier test has paused is over.
  time += 100_000;
  live = true;
  left = undefined;
  noted = [];
  late1 = lateMany = undefined;
  open = [1, 2, 3, 4, 5].map((ticket) => position(ticket));
  // Two orders, of which one names XAUUSD and the other no symbol: 2 where all symbols count, 1
  // where only XAUUSD does.
  pending = [{ symbol: "XAUUSD" }, {}];
  asked = [];
  refuse = {};
  result = {};
  deals = [];
  progress = [];
  closed = [];
  stopped = () => false;
  onLook = () => {};
});

test("one position closes on the account that was named, at the price that the broker gave", async () => {
  result = { fill_price: 2352.5 };
  expect(await closePositionNow(position(1), "B", outside)).toMatchObject({ ok: true, executed: true, price: 2352.5 });
  expect(asked).toEqual([
    ["preview_close_position", { ticket: 1, account: "B" }],
    ["confirm_trade", { confirm_token: "1" }],
  ]);
  // Where the answer has both, `price` goes before `fill_price`: 2353 and not 2352.5.
  result = { price: 2353, fill_price: 2352.5 };
  expect(await closePositionNow(position(1), "B", outside)).toMatchObject({ price: 2353 });
});

test("a close that was filled in part is on the receipt with what was closed", async () => {
  // A quarter of the lot was filled, so the row gets a quarter of the profit: 200 × 0.25 / 1 = 50.
  // The position doesn't count as closed.
  result = { fill_price: 2352.5, filled_volume: 0.25 };
  const position = { ticket: 1, symbol: "XAUUSD", type: "BUY", volume: 1, price_open: 2350, profit: 200 };
  const outcome = await closeOneForReceipt(position as ListedPosition, () => ({ name: "", digits: 2 }), "B", outside);
  expect(outcome).toMatchObject({
    closed: false,
    rows: [{ volume: 0.25, profit: 50 }],
    notes: ["Posisi #1 hanya ditutup 0,25 dari 1,00 lot."],
  });
  // The preview now tells that only 0.25 lot was left, so the same fill of 0.25 closes all there
  // is. The profit still goes by the volume first seen, 1 lot, and is 50 again, but the note about
  // a part is gone.
  left = 0.25;
  const rest = await closeOneForReceipt(position as ListedPosition, () => ({ name: "", digits: 2 }), "B", outside);
  expect(rest).toMatchObject({ closed: true, rows: [{ volume: 0.25, profit: 50 }], notes: [] });
});

test.each([
  [
    "a refused preview",
    { preview_close_position: because("position_gone", { ticket: 1 }) },
    "Sudah tertutup sebelumnya: #1.",
  ],
  [
    "a refused order",
    { confirm_trade: because("broker_refused", { retcode: 10018, comment: "Market closed" }) },
    "Posisi #1 gagal ditutup. Order ditolak broker (kode 10018): pasar sedang tutup",
  ],
  [
    "a lost answer",
    { confirm_trade: LOST },
    "MT5 tidak menjawab. Posisi #1 MUNGKIN sudah ditutup: periksa daftar posisi.",
  ],
])("%s is told as what it is", async (_, refusals, text) => {
  // The reasons hit different steps. A position that is missing at the preview is told as closed
  // before; a refusal at the confirm as a failure; a lost answer as neither, because the order may
  // have gone through.
  refuse = refusals;
  expect(await closePositionNow(position(1), "A", outside)).toMatchObject({ ok: false, text });
});

test("a close whose answer was lost is told as closed once its position is gone", async () => {
  refuse = { confirm_trade: LOST };
  onLook = () => {
    // The position vanishes only when more than 4 s have passed on the fake clock. The close thus
    // has to go on looking at the list after the lost answer, as a single look right away would
    // still find it open.
    open = time > begun + 4000 ? [] : open;
  };
  const begun = time;
  expect(await closePositionNow(position(1), "A", outside)).toMatchObject({ ok: true, executed: true });
});

const PROFITLESS = "Posisi #1 masih terbuka: sudah tidak untung. Tekan TUTUP kalau tetap mau ditutup.";
/**
 * A confirm that arrived but closed nothing, since the profit was gone by then.
 */
const UNTAKEN = { sent: [], skipped: [{ ticket: 1, reason: "not_profit" }] };
const IN_PART = because("closed_in_part", { ticket: 1, filled: 0.05, volume: 0.1 });
const sentWith = (result: Record<string, unknown>) =>
  ({ ok: true, data: { mode: "LIVE", executed: true, result } }) as const;

test.each([
  ["closed", sentWith({}), "Posisi #1 ditutup.", []],
  [
    "closed in part",
    sentWith({ why: [IN_PART] }),
    "Posisi #1 baru ditutup 0,05 dari 0,1 lot. Sisanya masih terbuka.",
    [1],
  ],
  ["left open, its profit gone", sentWith(UNTAKEN), PROFITLESS, [1]],
  ["still open", failed(refuseFor("as_it_came", { words: "It is still open." })), "It is still open.", [1]],
])(
  "the receipt of a close whose answer was lost tells that it is %s once that is known",
  async (_, known, text, left) => {
    refuse = { confirm_trade: LOST };
    await closeWithReceipt(position(1), run.factsOf, "A", false, outside);
    const notes = () => closeReceipts.get().at(-1)?.notes;
    // The first argument is the confirm token, and here that is the ticket as text. News for "2"
    // must leave the receipt of position 1 as it was; news for "1" replaces the unsure note and
    // settles what is listed as open.
    tellKnown("2", known);
    expect(notes()).toEqual([expect.stringContaining("MUNGKIN")]);
    tellKnown("1", known);
    expect(notes()).toEqual([text]);
    expect(closeReceipts.get().at(-1)?.open).toEqual(left);
  },
);

test.each([
  ["all", {}, "2 posisi ditutup."],
  ["one", { sent: [{ ticket: 1 }], skipped: [{ ticket: 2, reason: "open" }] }, "1 dari 2 berhasil."],
])("so does that of several, of which %s had closed", async (_, result, text) => {
  refuse = { confirm_trade: LOST };
  // `closeManyTogether` only returns its outcome, so the receipt is pushed by hand before the news
  // for the token "many" can change it. A result that names no ticket stands for both closed; one
  // with 1 sent and 2 skipped gives "1 dari 2".
  const outcome = (await closeManyTogether([position(1), position(2)], false, run, outside))!;
  pushCloseReceipt({ kind: "TUTUP SEMUA", account: "A", begun: time, asked: 2, ...outcome });
  tellKnown("many", { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result } });
  expect(closeReceipts.get().at(-1)?.notes).toEqual([text]);
});

test("what was turned round since it was seen stays open and keeps no other open, what has grown closes whole", async () => {
  const seen = [1, 2, 3].map((ticket) => position(ticket));
  const turned = expect.stringContaining("Posisi #1 tadi BUY, sekarang SELL. Penutupan ini tidak berlaku lagi.");
  // Against `seen`, position 1 has changed its side, 2 has grown from 0.1 to 0.5 lot, and 3 is the
  // same. Only the changed side makes the close void: 2 goes with its present 0.5 lot, and that is
  // the volume on its row.
  open = [{ ...position(1), type: "SELL" }, { ...position(2), volume: 0.5 }, position(3)];
  expect(await closePositionNow(seen[0], "A", outside)).toMatchObject({ ok: false, text: turned });
  expect((await closeOneByOne([1], "all", { ...run, seen }, outside)).notes).toEqual([turned]);
  // The turned position has to be caught before the confirm, both in the single close and in the
  // run one by one.
  expect(asked.some(([tool]) => tool === "confirm_trade")).toBe(false);

  result = { sent: [{ ticket: 2 }, { ticket: 3 }] };
  onLook = () => {
    // Leaves position 1, the first in the list, and takes 2 and 3 away, as the token "many"
    // removes nothing by itself.
    open = open.slice(0, 1);
  };
  expect(await closeManyTogether(seen, false, run, outside)).toMatchObject({
    rows: [
      { ticket: 2, volume: 0.5 },
      { ticket: 3, volume: 0.1 },
    ],
    notes: [turned],
    open: [1],
    refused: [1],
  });
});

test("a position that was turned round or added to right after its preview is looked at again", async () => {
  const grown = because("position_grown", { ticket: 1, held: 0.1, now: 0.5 });
  const turned = because("position_turned", { ticket: 1, before: "BUY", now: "SELL" });
  const call = outside.call;
  for (const [why, type, ok] of [
    [grown, "BUY", true],
    [turned, "SELL", false],
  ] as const) {
    refuse = { confirm_trade: why };
    const changing: CloseOutside = {
      ...outside,
      call: (async (tool: "confirm_trade", args: { confirm_token: string }) => {
        // The order matters: the answer is fetched while the refusal still stands, and only then
        // is the refusal lifted. The first confirm thus fails and a second one goes through.
        const answer = await call(tool, args);
        if (tool === "confirm_trade") refuse = {};
        // The list changes only after the refused confirm, so the first preview still saw the old
        // position. With the side unchanged the second try closes it; with SELL in place of BUY it
        // must end without closing.
        if (tool === "confirm_trade" && !answer.ok) open = [{ ...position(1), type }];
        return answer;
      }) as CloseOutside["call"],
    };
    open = [position(1)];
    expect(await closePositionNow(position(1), "A", changing)).toMatchObject({ ok });
  }
});

test("the receipt of several counts only the lots that they still held", async () => {
  // Seen with 0.4 lot, while the list has only 0.1 left. The profit of 10 belonged to 0.4 lot, so
  // the row gets 10 × 0.1 / 0.4 = 2.5. Position 2 is unchanged and keeps its 10.
  const seen = [{ ...position(1), volume: 0.4 }, position(2)];
  result = { sent: [{ ticket: 1 }, { ticket: 2 }] };
  onLook = () => {
    open = [];
  };
  const outcome = await closeManyTogether(seen, false, run, outside);
  expect(outcome?.rows).toMatchObject([
    { volume: 0.1, profit: 2.5 },
    { volume: 0.1, profit: 10 },
  ]);
});

test("positions that close together are told as they go, with what was left out", async () => {
  result = {
    sent: [1, 2, 3].map((ticket) => ({ ticket, profit: ticket, price: 2352 })),
    skipped: [
      { ticket: 4, reason: "gone" },
      { ticket: 5, reason: "open" },
    ],
  };
  onLook = () => {
    // One position fewer at each look, from the front: 1, 2 and 3 go, while 4 and 5 were skipped
    // by the answer.
    open = open.slice(1);
  };
  const outcome = await closeManyTogether([...open], false, run, outside);
  expect(outcome?.rows.map(({ ticket, profit, close }) => [ticket, profit, close])).toEqual([
    [1, 1, 2352],
    [2, 2, 2352],
    [3, 3, 2352],
  ]);
  expect(outcome?.notes).toEqual([
    "1 dilewati: sudah tertutup.",
    "1 belum tertutup: broker belum menjawab atau menolak. Lihat tab Posisi.",
  ]);
  // The count starts at 2, as many as were skipped, with nothing earned. Then the profits 1, 2 and
  // 3 come in one after the other, which makes the sums 1, 3 and 6.
  expect(progress.map(({ done, total, sum, together }) => [done, total, sum, together])).toEqual([
    [2, 5, 0, true],
    [3, 5, 1, true],
    [4, 5, 3, true],
    [5, 5, 6, true],
  ]);
  expect(closed).toEqual([1, 2, 3]);
});

test("one of several of which only a part closed is on the receipt with that part, and stays open", async () => {
  const [first, second] = open;
  // Position 1 is still listed after its part of 0.04 lot, position 2 is gone. The answer says
  // nothing about price or profit of 2, and it still gets a row with its full volume.
  open = [first];
  result = { sent: [{ ticket: 1, profit: 4, price: 2352, filled_volume: 0.04 }, { ticket: 2 }], skipped: [] };
  expect(await closeManyTogether([first, second], false, run, outside)).toMatchObject({
    rows: [
      { ticket: 1, volume: 0.04, profit: 4 },
      { ticket: 2, volume: 0.1 },
    ],
    notes: ["Posisi #1 hanya ditutup 0,04 dari 0,10 lot."],
    open: [1],
  });
});

test("one whose order has filled further since is on the receipt as closed, with what is open again", async () => {
  const [first, second] = open;
  const why = [because("filled_again", { ticket: 1, volume: 0.03 })];
  const notes = ["Posisi #1 sudah ditutup, tetapi ordernya terisi lagi: 0,03 lot terbuka."];
  // The position closed whole, so its row has 0.1 lot, and 0.03 lot was opened afterwards by the
  // same order. That is told in a note only: the ticket is not counted among those left open.
  result = { sent: [{ ticket: 1, profit: 4, price: 2352, filled_again: 0.03 }], why };
  const { rows, ...told } = await closeOneForReceipt(first, run.factsOf, "A", outside, first, { onlyProfit: true });
  expect([rows, told]).toMatchObject([[{ ticket: 1, volume: 0.1 }], { notes, open: [] }]);
  // The confirm before this took position 1 off the list, as its token was "1". It is put back
  // here to be closed along with 2, and even though it stays listed the outcome has `open: []`.
  open = [first];
  result.sent = [...(result.sent as object[]), { ticket: 2 }];
  expect(await closeManyTogether([first, second], false, run, outside)).toMatchObject({
    rows: [
      { ticket: 1, volume: 0.1, profit: 4 },
      { ticket: 2, volume: 0.1 },
    ],
    notes,
    open: [],
  });
});

test("more positions than one request takes go in several at once", async () => {
  open = Array.from({ length: 1001 }, (_, i) => position(i + 1));
  const all = [...open];
  onLook = () => {
    open = [];
  };
  expect((await closeManyTogether(all, false, run, outside))?.rows).toHaveLength(1001);
  const sent = asked.filter(([tool]) => tool === "preview_close_positions");
  // A request takes 500 tickets at most, so 1001 become 500 + 500 + 1. Rows and progress must
  // still add up over all three, as if it had been one close.
  expect(sent.map(([, { tickets }]) => (tickets as number[]).length)).toEqual([500, 500, 1]);
  expect(progress.at(-1)).toMatchObject({ done: 1001, total: 1001, together: true });
});

test("the notes of a close together stand in a fixed order", async () => {
  // The reasons stand in another order here than in the notes expected below. Equal ones are
  // counted together, and "Requote", a reason without a wording of its own, is quoted for its
  // ticket at the end.
  result = {
    sent: [],
    skipped: [
      { ticket: 1, reason: "Requote" },
      { ticket: 2, reason: "foreign" },
      { ticket: 3, reason: "gone" },
      { ticket: 4, reason: "not_profit" },
      { ticket: 5, reason: "not_profit" },
    ],
  };
  expect((await closeManyTogether([...open], true, run, outside))?.notes).toEqual([
    "2 dilewati: sudah tidak untung.",
    "1 dilewati: sudah tertutup.",
    "1 dilewati: bukan milik asisten.",
    "Posisi #1 tidak ditutup. Requote",
  ]);
});

test("a position that had closed before the request is told as closed, not as somebody else's", async () => {
  const all = [...open];
  open = open.filter(({ ticket }) => ticket !== 2);
  live = false;
  // Of the five asked for, 2 and 5 are missing here. 2 isn't in the list either, so it had closed;
  // 5 is still listed, so it was passed over as not the assistant's. Only a comparison with the
  // list tells the two apart.
  result = { would_close: [1, 3, 4].map((ticket) => ({ ticket })) };
  expect((await closeManyTogether(all, true, run, outside))?.notes).toEqual([
    "1 dilewati: sudah tertutup.",
    "1 dilewati: bukan milik asisten.",
  ]);
});

test("what the broker doesn't trade now is told as refused, with its reason", async () => {
  const why = [because("broker_refused", { retcode: 10018, comment: "Market closed" })];
  const skipped = [{ ticket: 1, reason: "refused" }];
  result = { sent: [], skipped, why: [because("closes_refused", { tickets: [1], why })] };
  const text = "Posisi #1 tidak ditutup. Order ditolak broker (kode 10018): pasar sedang tutup.";
  const outcome = await closeManyTogether([position(1)], false, { ...run, ofAll: true }, outside);
  // The refusal in the answer decides: the position counts as open and refused, although the fake
  // has dropped it from its list at the confirm.
  expect(outcome).toMatchObject({ rows: [], notes: [text], open: [1], refused: [1] });
  expect(await closePositionNow(position(1), "A", outside, { onlyProfit: true })).toMatchObject({ ok: false, text });
});

test("in simulation nothing is waited for", async () => {
  live = false;
  result = { would_close: open };
  const started = time;
  expect(await closeManyTogether([...open], false, run, outside)).toEqual({
    rows: [],
    validated: 5,
    notes: [],
    open: [],
    refused: [],
  });
  // An equal clock proves that there was no wait at all: simulated closes never leave the list,
  // and waiting for that would run into the time limit.
  expect(time).toBe(started);
});

test.each([
  ["that stay are given up 6 s after the last one went", 1, 6000],
  ["that go one by one are given up after 30 s", 40, 30_000],
])("positions %s", async (_, going, waited) => {
  open = Array.from({ length: 100 }, (_, i) => position(i));
  let looks = 0;
  onLook = () => {
    // The first look takes one position and then each fifth one does, until `going` is used up; it
    // counts down only at those looks. With 1 nothing more moves after the first look, with 40
    // there is still movement when the 30 s are over.
    if (looks++ % 5 === 0 && going-- > 0) open = open.slice(1);
  };
  const all = [...open];
  const started = time;
  const outcome = await closeManyTogether(all, false, run, outside);
  // A precision of -3 allows a difference of less than 500 ms, so the test doesn't depend on how
  // far apart the looks are.
  expect(time - started).toBeCloseTo(waited, -3);
  expect(outcome?.notes).toEqual([
    `${100 - (outcome?.rows.length ?? 0)} belum tertutup: broker belum menjawab atau menolak. Lihat tab Posisi.`,
  ]);
});

test("closes whose answer is late are done once nothing is open", async () => {
  // Never settles, so the empty list at the third look is the only sign that the closes went
  // through.
  lateMany = new Promise(() => {});
  let looks = 0;
  onLook = () => {
    if (++looks === 3) open = [];
  };
  const outcome = await closeManyTogether([...open], false, run, outside);
  expect(outcome).toMatchObject({ rows: [{}, {}, {}, {}, {}], notes: [] });
});

test("where a part was left before all were gone, the answer tells what these closes have closed", async () => {
  let answer = () => {};
  lateMany = new Promise((done) => {
    answer = done;
  });
  open = open.slice(0, 2);
  const all = [...open];
  // The answer claims 0.05 of 0.1 lot for each position, with the deals 71 and 72.
  result = { sent: all.map(({ ticket }) => ({ ticket, profit: 5, filled_volume: 0.05, deal: 70 + ticket })) };
  let looks = 0;
  onLook = () => {
    // First look: half of each position is left. Second look: nothing is, and only now does the
    // answer arrive. The list alone would suggest that 0.1 lot each was closed here; the rows must
    // follow the answer with 0.05.
    open = ++looks === 1 ? open.map((one) => ({ ...one, volume: 0.05 })) : [];
    if (looks === 2) answer();
  };
  expect(await closeManyTogether(all, false, run, outside)).toMatchObject({
    rows: [
      { ticket: 1, volume: 0.05, profit: 5, deal: 71 },
      { ticket: 2, volume: 0.05, profit: 5, deal: 72 },
    ],
    open: [1, 2],
  });
});

test("of closes whose answer was lost, those that their stops have closed count with what that brought", async () => {
  refuse = { confirm_trade: LOST };
  onLook = () => {
    open = open.filter(({ ticket }) => ticket > 2);
    // With no answer the money comes from the history, matched by `position_id`. Two deals of -20
    // make the -40 in the progress, not the 10 each that the list last showed.
    deals = [1, 2].map((position_id) => ({ position_id, entry: "OUT", net: -20, time: new Date(time).toISOString() }));
  };
  const outcome = await closeManyTogether([...open], false, run, outside);
  expect(progress.at(-1)).toMatchObject({ done: 2, total: 5, sum: -40 });
  expect(outcome).toMatchObject({ rows: [{ ticket: 1 }, { ticket: 2 }], open: [3, 4, 5] });
});

// The last two columns are what is still open and what was refused. An unsure close keeps both
// tickets as open without calling them refused; positions that are gone are neither.
test.each([
  ["refused", "confirm_trade", because("account_read_only"), expect.any(String), [1, 2], [1, 2]],
  ["unsure", "confirm_trade", LOST, expect.stringContaining("MUNGKIN"), [1, 2], []],
  ["over", "preview_close_positions", because("positions_gone"), expect.any(String), [], []],
])("closes together that are %s say whether anything is still open", async (_, tool, why, note, open, refused) => {
  refuse = { [tool]: why };
  const outcome = await closeManyTogether([position(1), position(2)], false, run, outside);
  expect(outcome).toMatchObject({ rows: [], notes: [note], open, refused });
});

test("one account's old expert lets the positions of the next account still close together", async () => {
  refuse = { preview_close_positions: because("closing_many_needs_ea") };
  // No outcome at all means that closing together isn't possible here, which differs from an
  // outcome in which nothing closed.
  expect(await closeManyTogether([...open], false, run, outside)).toBeUndefined();
  refuse = { preview_close_positions: because("positions_gone") };
  expect((await closeManyTogether([...open], false, { ...run, account: "next" }, outside))?.notes).toHaveLength(1);
  // The reason that led to `undefined` is no longer set, yet account A gets it again, while the
  // other account was asked as usual. What was learned is remembered per account.
  expect(await closeManyTogether([position(1)], false, run, outside)).toBeUndefined();
});

test("closing what is in profit looks at each position again", async () => {
  // A profit of 0 is no profit, and position 3 isn't listed at all. Both end up in the same note,
  // whose 2 is a count and not a ticket.
  open = [position(1), position(2, 0), position(4)];
  const outcome = await closeOneByOne([1, 2, 3, 4], "win", run, outside);
  expect(closed).toEqual([1, 4]);
  expect(outcome.notes).toEqual(["2 dilewati: sudah tidak untung."]);
});

test("a stop leaves the rest open, and says so first", async () => {
  open = open.filter(({ ticket }) => ticket !== 2);
  // Stops after two reports: position 1 was closed for 10, and 2 turned out to be gone. That
  // leaves 3, 4 and 5, the "3 dibatalkan" that has to stand first.
  stopped = () => progress.length === 2;
  const outcome = await closeOneByOne([1, 2, 3, 4, 5], "all", run, outside);
  expect(outcome.notes).toEqual(["3 dibatalkan, masih terbuka.", "1 dilewati: sudah tertutup."]);
  expect(progress.at(-1)).toEqual({ done: 2, total: 5, sum: 10, together: false });
});

test.each([
  [true, [1], "Mode simulasi dinyalakan sementara itu."],
  [false, [], "Mode simulasi dimatikan setelah ini diminta."],
])(
  "what was begun in one mode (LIVE: %s) never goes on in the other, and says what stays open",
  async (was, gone, why) => {
    live = was;
    onLook = () => {
      // The comparison `<` binds tighter: the mode is `was` until the first report of progress and
      // the opposite from then on. So position 1 goes through in the mode asked for, and 2 meets
      // the other one.
      live = was === progress.length < 1;
    };
    const pressed = { ...run, mode: was ? "LIVE" : "DRY_RUN" } as const;
    const outcome = await closeOneByOne([1, 2, 3], "all", pressed, outside);
    expect(closed).toEqual(gone);
    const notes = ["2 dibatalkan, masih terbuka.", `Posisi #2 gagal ditutup. ${why}`];
    expect(outcome).toMatchObject({ notes, open: [2, 3] });
    expect(asked.filter(([tool]) => tool === "confirm_trade")).toHaveLength(1);

    // Nor does what MT5 was late to look at before the first close.
    setExecutionMode(pressed.mode);
    // The desk takes the mode from `setExecutionMode`, while the broker already answers in the
    // other. The number of confirms below stays at 1, so neither press got beyond its preview.
    live = !was;
    const { desk } = openDesk();
    await desk.run({ kind: "close", tickets: [2, 3], locked: 0 });
    await desk.run({ kind: "one", ticket: 2 });
    expect(closeReceipts.get()).toMatchObject([
      { rows: [], validated: 0, notes: [why], open: [2, 3], refused: [2, 3] },
      { rows: [], validated: 0, notes: [`Posisi #2 gagal ditutup. ${why}`], open: [2] },
    ]);
    expect(asked.filter(([tool]) => tool === "confirm_trade")).toHaveLength(1);
  },
);

function openDesk(page = outside) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const holds: boolean[] = [];
  const host = { ...run, follows: undefined, onChanged() {}, onHold: (held: boolean) => void holds.push(held) };
  // `open` is read anew whenever the desk asks for its host, so a test can change the list after
  // the desk was made. `holds` collects when reading the list was paused and released.
  return { holds, desk: new CloseDesk(() => ({ ...host, positions: open.map(withSwap) }), page) };
}

test("several are closed by one run at a time, beside single ones, and the list is not read meanwhile", async () => {
  open = [position(1), position(2)];
  const { desk, holds } = openDesk();
  desk.ask({ kind: "close", tickets: [1], locked: 0 }, true);
  expect(desk.state.get()).toMatchObject({ busy: true, ask: { kind: "close" }, progress: { total: 1 } });
  // Both presses come while the run for position 1 is going: one wants the position that is
  // already being closed, the other would be a second run of several. Neither has an effect, and
  // position 2 stays open.
  desk.ask({ kind: "one", ticket: 1 }, true);
  desk.ask({ kind: "all", tickets: [2] }, true);
  await vi.advanceTimersByTimeAsync(300);
  expect(open.map(({ ticket }) => ticket)).toEqual([2]);
  expect(desk.state.get()).toEqual({ busy: false, closing: new Set(), closed: new Set([1]) });
  expect(holds).toEqual([true, false]);
  expect(closeReceipts.get().at(-1)).toMatchObject({ kind: "TUTUP SEMUA", rows: [{ ticket: 1 }] });
  await vi.advanceTimersByTimeAsync(5000);
  // A closed ticket is remembered for a while after the run, and forgotten within these 5 s.
  expect(desk.state.get().closed.size).toBe(0);
});

test("whoever presses to close all while those in profit are being closed is told what stays open", async () => {
  open = [position(1), position(2, -5)];
  const { desk } = openDesk();
  desk.ask({ kind: "all", tickets: [1] }, true);
  desk.ask({ kind: "close", tickets: [1, 2], locked: 0 }, true);
  // Checked before any timer has moved: the second press is answered right away with a receipt. It
  // names only position 2, as the run under way is already closing 1.
  expect(closeReceipts.get().at(-1)).toMatchObject({ kind: "TUTUP SEMUA", rows: [], open: [2] });
  await vi.advanceTimersByTimeAsync(300);
  expect(open.map(({ ticket }) => ticket)).toEqual([2]);
});

test("what a press is to close is noted before anything is asked, until it is through", async () => {
  const { desk } = openDesk();
  for (const ask of [{ kind: "one", ticket: 1 } as const, { kind: "close", tickets: [2, 3], locked: 0 } as const]) {
    [noted, asked] = [[], []];
    const through = desk.run(ask);
    const { tickets = [1] } = ask as { tickets?: number[] };
    // `through` hasn't been awaited yet, so this sees what `run` does before it first gives way:
    // the tickets are noted, and just one call has gone out.
    expect([asked.length, noted]).toEqual([1, [[expect.any(String), tickets]]]);
    await vi.advanceTimersByTimeAsync(300);
    await through;
    // The same press noted again with no tickets marks its end. Until that comes, its tickets
    // count as still to be closed.
    expect(noted).toEqual([noted[0], [noted[0][0], []]]);
  }
});

test("what MT5 is late to answer holds up no other close", async () => {
  open = [position(1), position(2), position(3)];
  // Here waits have to hang on the fake timers, not end at once as in `outside`, so that the test
  // can stop shortly before and shortly after the moment when the desk stops waiting.
  const { desk } = openDesk({ ...outside, sleep: (ms) => new Promise((done) => setTimeout(done, ms)) });
  lateMany = new Promise(() => {});
  onTestFinished(() => {
    lateMany = undefined;
  });
  desk.ask({ kind: "all", tickets: [1, 2] }, true);
  desk.ask({ kind: "one", ticket: 3 }, true);
  await vi.advanceTimersByTimeAsync(2900);
  expect(open.map(({ ticket }) => ticket)).toEqual([1, 2]);
  expect(desk.state.get()).toMatchObject({ busy: true, closing: new Set([1, 2]) });
  await vi.advanceTimersByTimeAsync(200);
  // After 2900 ms the run without an answer still kept the desk busy. At 3100 ms another run of
  // several is accepted, though the first never got its answer.
  desk.ask({ kind: "close", tickets: [1, 2], locked: 0 }, true);
  expect(desk.state.get()).toMatchObject({ busy: true, ask: { kind: "close" } });
  desk.putAway();
  expect(desk.state.get()).toMatchObject({ busy: false, ask: undefined, progress: undefined });
});

test.each([
  ["all that is open", { tickets: [1, 2] }, true],
  ["all without a padlock", { tickets: [1], locked: 1 }, true],
  ["all, and more has opened since", { tickets: [1] }, true],
  ["what a filtered list shows", { tickets: [1, 2], isPart: true }, false],
  ["the losing ones", { tickets: [1, 2], only: "lose" }, false],
] as const)("only whoever closes all that can be closed ends what is still being sent: %s", async (_, ask, of_all) => {
  open = [position(1, -5), position(2, -5)];
  await openDesk().desk.run({ kind: "close", locked: 0, ...ask });
  // Matches either preview, the one for a single position or the one for several; the flag
  // `of_all` matters in both.
  const preview = asked.find(([tool]) => tool.startsWith("preview"));
  expect(preview?.[1].of_all).toBe(of_all);
});

test("whoever closes all is told what has opened since, and what still may; clicks on Buy that wait are dropped", async () => {
  const dropped = vi.fn();
  onTestFinished(listen("zuv:closing-all", dropped));
  open = [position(1), position(2)];
  const notify = { ...DEFAULT_ALERT_NOTIFY, team: "look for a setup" };
  // Only the first alert has a `team` task in its `notify`; the second just notifies. That is why
  // the note says "alert 1" with two alerts on the account.
  priceAlerts.set([alertWith({ account: "A", notify }), alertWith({ id: "b", account: "A" })]);
  onTestFinished(() => void priceAlerts.clear());
  const { desk } = openDesk();
  const notes = async (ticket: number, locked = 0) => {
    desk.ask({ kind: "close", tickets: [ticket], locked }, true);
    await vi.advanceTimersByTimeAsync(300);
    return closeReceipts.get().at(-1)?.notes;
  };
  const waiting =
    "Masih menunggu dan bisa membuka posisi: order pending 2, order bersyarat 1, alert 1. Order bersyarat dibatalkan di Otomasi.";
  // As where the list was filtered.
  expect(await notes(1)).toEqual(["1 posisi lain tetap terbuka.", waiting]);
  onLook = () => {
    // Opens position 3 as soon as the list has run empty, so it appears between the close and the
    // receipt. It must be told as opened meanwhile, not as one of those left open.
    if (open.length === 0) open = [position(3)];
  };
  expect(await notes(2)).toEqual(["1 posisi terbuka sementara itu.", waiting]);
  // One with a padlock stays open, too.
  open = [position(4), position(5)];
  expect(await notes(4, 1)).toEqual(["1 posisi bergembok tetap terbuka.", waiting]);
  expect(dropped.mock.calls).toEqual([["A"], ["A"], ["A"]]);
});

test("so is whoever closes all and gets no answer, once it is known that they have closed", async () => {
  refuse = { confirm_trade: LOST };
  open = [position(1), position(2)];
  const { desk } = openDesk();
  await desk.run({ kind: "close", tickets: [1, 2], locked: 0 });
  const notes = () => closeReceipts.get().at(-1)?.notes;
  expect(notes()).toEqual([expect.stringContaining("MUNGKIN")]);
  open = [position(3)];
  tellKnown("many", sentWith({}));
  const waiting = expect.stringContaining("Masih menunggu dan bisa membuka posisi: order pending 2");
  // The news is taken in at once, but the notes on what has opened and what waits need further
  // calls to the broker. The check is therefore repeated until they are there.
  await vi.waitFor(() => expect(notes()).toEqual(["2 posisi ditutup.", "1 posisi terbuka sementara itu.", waiting]));
});

test("whoever closes the last position of a symbol is told of the orders that wait there, and that these are not all", async () => {
  open = [position(1), position(2)];
  const { desk } = openDesk();
  const notes = async (ticket: number) => {
    await desk.run({ kind: "one", ticket });
    return closeReceipts.get().at(-1)?.notes;
  };
  expect(await notes(1)).toEqual([]);
  // Position 2 is now the last on XAUUSD but not the last of all. Its note names the symbol and
  // counts the 1 pending order there; after position 3 the order without a symbol counts too,
  // which makes 2.
  open.push({ ...position(3), symbol: "BTCUSD" });
  const waiting = (orders: number, where = "") => [
    `Masih menunggu ${where}dan bisa membuka posisi: order pending ${orders}, order bersyarat 1. Order bersyarat dibatalkan di Otomasi.`,
  ];
  expect(await notes(2)).toEqual(waiting(1, "di XAUUSD "));
  // Nothing is left: as after closing all, those of every symbol count.
  expect(await notes(3)).toEqual(waiting(2));
});

test.each<CloseAsk>([
  { kind: "one", ticket: 1 },
  { kind: "close", tickets: [1], locked: 0 },
])("whoever closes all that a team case has open reads that the team cancels its orders: %o", async (ask) => {
  // The case had the positions 1 and 2, of which only 1 is still open. Closing that one closes all
  // that is left of the case, so its two orders are told as cancelled by the team and not as
  // waiting.
  const team_case_tickets = [1, 2];
  pending = [1, 2].map((ticket) => ({ ticket, symbol: "XAUUSD", team_case_tickets }));
  open = [position(1)];
  const { desk } = openDesk();
  const done = desk.run(ask);
  await vi.advanceTimersByTimeAsync(300);
  await done;
  expect(closeReceipts.get().at(-1)?.notes).toEqual([
    expect.stringContaining("membatalkan order dari peluang yang sama yang masih menunggu (2)"),
    expect.not.stringContaining("order pending"),
  ]);
});

test.each<CloseAsk>([
  { kind: "one", ticket: 1 },
  { kind: "all", tickets: [1] },
])("whoever closes one side of a hedge reads on the receipt what now stands alone: %o", async (ask) => {
  open = [position(1), { ...position(2, -50), type: "SELL" }];
  const { desk } = openDesk();
  const done = desk.run(ask);
  await vi.advanceTimersByTimeAsync(300);
  await done;
  expect(closeReceipts.get().at(-1)?.notes).toEqual([
    "Tanpa BUY ini yang menahannya, SELL 0,1 lot XAUUSD terbuka sendirian, tanpa SL.",
  ]);
});

test.each<CloseAsk>([
  { kind: "one", ticket: 1 },
  { kind: "all", tickets: [1] },
  { kind: "close", tickets: [1], locked: 0 },
])("one press closes nothing on an account that the program has chosen by itself: %o", (ask) => {
  open = [position(1)];
  onTestFinished(() => followChoice({ activeAccount: "A", chosenAccount: "A" }));
  // The account in use is no longer the one that was chosen. The instant press then only puts up
  // its question: `ask` is set, nothing is busy and no call goes out. The cleanup above matters
  // because the choice is shared state.
  followChoice({ activeAccount: "B", chosenAccount: "A" });
  const { desk } = openDesk();
  desk.ask(ask, true);
  expect([desk.state.get(), asked]).toEqual([{ ask, busy: false, closing: new Set(), closed: new Set() }, []]);
});

test("a gain that is all swap is taken by itself: the expert would pass over it", async () => {
  // Position 3 is at -1 by price but at +4 with its swap. The other two go in one request, and 3
  // gets a single preview of its own, as the expected `[[1, 2], 3]` shows.
  open = [position(1), position(2), { ...position(3, -1), swap: 5 }];
  const { desk } = openDesk();
  onLook = () => {
    if (asked.some(([tool]) => tool === "confirm_trade")) open = open.filter(({ ticket }) => ticket > 2);
  };
  await desk.run({ kind: "all", tickets: [1, 2, 3] });
  const previews = asked.filter(([tool]) => tool.startsWith("preview"));
  expect(previews.map(([, { tickets, ticket }]) => tickets ?? ticket)).toEqual([[1, 2], 3]);
  expect(closeReceipts.get().at(-1)).toMatchObject({
    rows: [{ profit: 10 }, { profit: 10 }, { profit: 4 }],
    // Nothing is left open, and orders wait.
    notes: [expect.stringContaining("bisa membuka posisi: order pending 2")],
  });
});

test.each([
  ["win", 1, "1 dilewati: sudah tidak untung."],
  ["lose", 2, "1 dilewati: sudah tidak rugi."],
] as const)(
  "of a list that shows only the %s side, whatever has just left it stays open",
  async (only, turned, note) => {
    const sign = only === "win" ? 1 : -1;
    open = [position(1, 10 * sign), position(2, 10 * sign), position(3, 10 * sign)];
    const { desk } = openDesk();
    // The list is two seconds old, and the price has moved since.
    onLook = () => {
      // Turns the sign for one position at the fresh look, after the desk was handed the older
      // list.
      open = open.map((one) => (one.ticket === turned ? { ...one, profit: -10 * sign } : one));
    };
    result = { sent: [1, 2, 3].filter((ticket) => ticket !== turned).map((ticket) => ({ ticket, profit: 10 * sign })) };
    if (only === "win") result.skipped = [{ ticket: turned, reason: "not_profit" }];
    await desk.run({ kind: "close", tickets: [1, 2, 3], locked: 0, only });
    // For profits the expert gets `only_profit` and leaves out what has turned, which the
    // `skipped` entry plays here. Losses go without that check, so position 2 has to be taken out
    // before the request is sent: [1, 3].
    expect(asked.find(([tool]) => tool === "preview_close_positions")?.[1]).toMatchObject(
      only === "win" ? { only_profit: true } : { only_profit: false, tickets: [1, 3] },
    );
    expect(closeReceipts.get().at(-1)?.notes).toContain(note);
  },
);

test.each([
  ["TAKE CUAN", 18, [1]],
  ["TUTUP", -3, []],
])("as the price falls at the press, %s closes what it says and no more", async (kind, seen, left) => {
  open = [position(1, seen)];
  const fallen = ((...request) => {
    // The price falls before the broker answers, so the preview already estimates -52.6. A press
    // that promised a profit must stop there: the fake drops a position on its confirm, so one
    // that is still open was never confirmed. A press at -3 promised no profit and goes through.
    open = open.map((one) => ({ ...one, profit: -52.6 }));
    return outside.call(...request);
  }) as CloseOutside["call"];
  const { desk } = openDesk({ ...outside, call: fallen });
  desk.ask({ kind: "one", ticket: 1 }, true);
  await vi.advanceTimersByTimeAsync(300);
  expect(open.map(({ ticket }) => ticket)).toEqual(left);
  expect(closeReceipts.get().at(-1)).toMatchObject({ kind, open: left });
});

test.each<CloseAsk>([
  { kind: "one", ticket: 1 },
  { kind: "all", tickets: [1] },
])("a single profit that is gone as its close arrives isn't taken, and the receipt says so: %o", async (ask) => {
  open = [position(1)];
  result = UNTAKEN;
  const { desk } = openDesk();
  await desk.run(ask);
  // Even one position goes through the request for several, because that is where `only_profit`
  // can be sent along. The loss of the profit is then noticed at the broker, after the preview had
  // still been fine.
  expect(asked).toContainEqual(["preview_close_positions", { tickets: [1], only_profit: true, account: "A" }]);
  expect(closeReceipts.get().at(-1)).toMatchObject({ rows: [], open: [1], notes: [PROFITLESS] });
});

test("a profit is taken also where the expert can't make sure of it itself", async () => {
  // With the request for several refused, the close has to fall back on the single preview, which
  // has no entry in `refuse`.
  refuse = { preview_close_positions: because("closing_many_needs_ea") };
  expect(await closePositionNow(position(1), "A", outside, { onlyProfit: true })).toMatchObject({
    ok: true,
    executed: true,
  });
});

test("a question that goes by itself tells what stays open", () => {
  open = [position(1, -1), position(2)];
  const { desk } = openDesk();
  desk.lapse({ kind: "all", tickets: [1] });
  expect(closeReceipts.get().at(-1)).toMatchObject({ rows: [], notes: ["1 dilewati: sudah tidak untung."] });
  const before = closeReceipts.get().length;
  // Position 9 isn't open, and for this kind of question that leaves nothing to tell, so no
  // receipt is added. The close of all below does get one, because two others are still open.
  desk.lapse({ kind: "all", tickets: [9] });
  expect(closeReceipts.get()).toHaveLength(before);
  // Whoever was about to close all would take it for that, though another has opened.
  desk.lapse({ kind: "close", tickets: [9], locked: 0, only: "all" });
  const notes = ["1 dilewati: sudah tertutup.", "2 posisi lain tetap terbuka."];
  expect(closeReceipts.get().at(-1)).toMatchObject({ rows: [], notes });
});

test("right after a change of account an instant close asks, for the press may be meant for the other one's row", () => {
  open = [position(1)];
  const { desk } = openDesk();
  // Ends on another account than it began with, which is what makes the next instant press turn
  // into a question. Once 3 s have passed, the same press closes without asking.
  for (const account of ["A", undefined, "B"]) setCurrentAccountKey(account);
  desk.ask({ kind: "one", ticket: 1 }, true);
  expect(desk.state.get()).toMatchObject({ busy: false, ask: { kind: "one", ticket: 1 } });
  vi.advanceTimersByTime(3000);
  desk.cancel();
  desk.ask({ kind: "one", ticket: 1 }, true);
  expect(desk.state.get().ask).toBeUndefined();
  // The key joins account and ticket, so equal tickets on two accounts don't block each other. The
  // account is that of `run`, "A", not the key set above.
  expect([...closingNow.get()]).toEqual(["A 1"]);
});

test("a close whose answer is late holds up no other, and isn't sent twice", async () => {
  open = [position(1), position(2), position(3)];
  const { desk } = openDesk();
  let answer = () => {};
  late1 = new Promise((done) => {
    answer = done;
  });
  desk.ask({ kind: "one", ticket: 1 }, false);
  const first = desk.run({ kind: "one", ticket: 1 });
  expect(desk.state.get().ask).toBeUndefined();
  // The first close of position 1 still hangs on `late1`, so this second one must end without
  // sending anything. The closes of 2 and 3 go through meanwhile, which makes three confirms in
  // all.
  await desk.run({ kind: "one", ticket: 1 });
  await desk.run({ kind: "one", ticket: 2 });
  await desk.run({ kind: "close", tickets: [3], locked: 0 });
  expect(open.map(({ ticket }) => ticket)).toEqual([1]);
  answer();
  await first;
  expect(asked.filter(([tool]) => tool === "confirm_trade")).toHaveLength(3);
  expect(open).toEqual([]);
});

test("a list's close without an answer is sent once, stays listed, and is told as unsure", async () => {
  open = [position(1), position(2)];
  refuse = { confirm_trade: LOST };
  const { desk } = openDesk();
  await desk.run({ kind: "all", tickets: [1, 2] });
  // After a lost answer the positions must not be tried again one by one, since the first order
  // may still be carried out. They also stay out of `closed`, as the list still has them.
  expect(asked.filter(([tool]) => tool === "confirm_trade")).toHaveLength(1);
  expect(desk.state.get().closed.size).toBe(0);
  expect(closeReceipts.get().at(-1)?.notes.join()).toMatch(/mungkin/i);
});
