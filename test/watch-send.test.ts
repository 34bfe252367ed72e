/*
 * Runs what a watch finds through the desk against a scripted terminal, and checks whether it is
 * sent, waits, is dropped or goes to a team. Each test builds its own core. `found` takes a round
 * to its end, while `reported` leaves `desk.onReport` to the test, so that something can happen in
 * between. The sums rest on gold at 2000, 10,000 USD of equity unless a balance is given, and 1
 * USD for each dollar that the price moves on 0.01 lot. `opens()` counts opening commands, also
 * those refused or cut off, so it isn't the number of positions.
 */
import { expect, test, vi } from "vitest";
import { asProgram, theCall } from "../core/call/call.ts";
import { writtenOf } from "../core/desks/own-words.ts";
import { watchBoard } from "../main/watch/board.ts";
import { briefFor } from "../main/watch/brief.ts";
import { Refusal, toUser } from "../shared/refusals/refusals.ts";
import type { TeamCase } from "../shared/team.ts";
import type { Finding, Watch, WatchConfig } from "../shared/watch.ts";
import { wibDayStart } from "../shared/wib.ts";
import { sleepAt } from "./sleep-at.ts";
import { isOpening } from "./team-plan.ts";
import { watchCore } from "./watch-core.ts";
import { BOARD_SETTINGS, GOLD_LIMIT } from "./watch-plan.ts";

// Delayed answers and a line that comes back are waited for in real time; moving `clock.ahead`
// doesn't shorten them.
vi.setConfig({ testTimeout: 20_000 });

// 1% of 10,000 USD is 100 USD, and a stop 10 away makes that 0.1 lot. The account's cap leaves
// 0.05 lot, which risks 50 USD or 0.5%. The order of sending matters: the third finding meets the
// limit of 2 because the two before it have already been counted.
test("findings are sized and sent one after the other, up to the day's limit", async () => {
  const { watch, found, terminal, watches, kinds, clock } = await watchCore({}, { maxLot: 0.05 });
  const gold = watch({ sizing: { mode: "risk", percent: 1 }, max_entries_day: 2 });
  const [market, limit, third] = await found(gold, {}, GOLD_LIMIT, {});
  expect(market).toMatchObject({
    status: "sent",
    status_note: "Buy 0,05 lot XAUUSD dibuka, SL 1.990,00. Risiko 1% meminta 0,1 lot; dipotong batas lot akun 0,05.",
    size: { entry: 2000, wanted: 0.1, cut: "lot_limit", risk_money: 50, risk_pct: 0.5 },
  });
  expect(terminal.account.positions.get(market.ticket!)).toMatchObject({ sl: 1990, tp: 2020, comment: "pantau#1:1" });
  // A resting order could fill long after its finding is stale, so it has to carry an end of its
  // own at the terminal.
  expect(terminal.account.orders.get(limit.ticket!)?.time_expiration).toBeGreaterThan(0);
  expect(third.status_note).toBe(
    "Batas 2 entry sehari untuk pantauan ini sudah tercapai. Hari baru mulai pukul 00.00 WIB.",
  );
  expect([kinds(), watches.tickets.openOf(gold.id).length]).toEqual([["sent", "sent", "skipped"], 2]);
  // A day further on, the same watch has its entries back, though the earlier ones are still open.
  clock.ahead = 86_400_000;
  expect(await found(gold, {})).toMatchObject([{ status: "sent" }]);
});

// At the find the stop was 10 away, which gives 0.1 lot for 100 USD. At 2000 it is only 6 away,
// and sizing on that would give 0.16 lot. The lot stays at 0.1, so the risk falls to 60 USD and
// nothing is reported as cut.
test("a price that has come nearer to the stop since the find buys no more lots than the find did", async () => {
  const { watch, found } = await watchCore();
  expect(await found(watch({ sizing: { mode: "risk", percent: 1 } }), { entry: 2004, sl: 1994 })).toMatchObject([
    { status: "sent", lot: 0.1, size: { entry: 2000, cut: null, risk_money: 60 } },
  ]);
});

// From a find at 2000 with its stop at 1990, a price of 1994 has gone 6 of the 10 to the stop,
// which is more than half. The price was good when the order was sized, so it has to be looked at
// again after the terminal's check.
test("a watch sends nothing when the price leaves the find while the terminal checks the order", async () => {
  const { watch, found, terminal, opens } = await watchCore();
  terminal.fault("trade", { delay: 60, match: ({ dry }) => dry === "1" });
  // This isn't awaited: the price must move while `found` below is still waiting for the delayed
  // check.
  void terminal.next("trade").then(() => terminal.setPrice("XAUUSD", 1994));
  const [{ status, status_note }] = await found(watch(), { entry: 2000 });
  expect([status, status_note, opens()]).toEqual(["refused", expect.stringContaining("separuh jalan"), 0]);
});

// A move of 4 away from the find is still near enough to send. The stop is then 14 away, so 100
// USD gives 0.0714 lot, rounded down to 0.07, with 98 USD at risk. Rounding up to 0.08 would risk
// 112 USD, more than the chosen 1%.
test("a lot from risk is worked out again when the price has run while the terminal checked the order", async () => {
  const { watch, found, terminal } = await watchCore();
  terminal.fault("trade", { delay: 60, times: 1, match: ({ dry }) => dry === "1" });
  void terminal.next("trade").then(() => terminal.setPrice("XAUUSD", 2004));
  expect(await found(watch({ sizing: { mode: "risk", percent: 1 } }), { entry: 2000 })).toMatchObject([
    { status: "sent", lot: 0.07, size: { entry: 2004, risk_money: 98 } },
  ]);
});

// The stop is 8 from the find at 1998, and half of that puts the last price worth buying at 2002.
// From the price of 2000 this leaves 2.00, which is 200 points of 0.01. A deviation counted from
// 2000 without regard to the find would let the broker fill further away.
test("a broker is let no further from the find than a watch would still send it", async () => {
  const { watch, found, terminal } = await watchCore();
  await found(watch(), { entry: 1998 });
  expect(terminal.commands("trade").find(({ params }) => isOpening(params))?.params.deviation).toBe("200");
});

// Both findings are made a minute before midnight and confirmed a minute after it. The entry
// therefore uses up the new day's limit of 1, not that of the day on which it was found.
test("an order counts on the day on which it leaves, whenever it was found; once the day is full, nobody is asked", async () => {
  const { watch, found, desk, clock, key, watches, kinds } = await watchCore();
  const midnight = wibDayStart(Date.now()) + 86_400_000;
  // `Date.now()` is taken off because `ahead` is an offset to the clock, not a time.
  clock.ahead = midnight - 60_000 - Date.now();
  const gold = watch({ entry: "ask", max_entries_day: 1 });
  const sell = { side: "sell", sl: 2010, tp: 1990 } as const;
  const [first, second] = await found(gold, {}, sell);
  clock.ahead += 120_000;
  // This slip is read while the day still has room. Its token must fail all the same once the
  // first order has gone, so the limit is checked on confirming as well as on preview.
  const read = await desk.preview(second.id);
  await desk.confirm((await desk.preview(first.id)).confirm_token);
  await expect(desk.confirm(read.confirm_token)).rejects.toThrow("Batas 1 entry sehari");
  await expect(desk.preview(second.id)).rejects.toThrow("Batas 1 entry sehari");
  const full = [{ status: "skipped", status_note: expect.stringMatching(/^Batas 1/) }];
  expect(await found(gold, sell)).toMatchObject(full);
  const auto = watches.save(key, "Gold", { ...gold.config, entry: "auto" }, "user", {});
  expect(await found(auto, sell)).toMatchObject(full);
  // The two are the findings from before midnight. The one found on the full day was skipped
  // without a question, since a yes to it couldn't have been carried out.
  expect(kinds().filter((kind) => kind === "waiting")).toHaveLength(2);
  clock.ahead += 86_400_000;
  expect(await found(auto, sell)).toMatchObject([{ status: "sent" }]);
});

// The AI of a round can't know of an order that left after the round began. Its repeat of the same
// buy is therefore taken for the same idea and skipped, while the sell in the same report goes
// out.
test("a round that began while an order was out is told of it, and doesn't send the same again", async () => {
  const { watch, reported, found, terminal, desk, watches, opens } = await watchCore();
  const gold = watch();
  const brief = () => briefFor(watches, gold, { now: 0, language: "id" });
  terminal.fault("trade", { delay: 300, times: 1, match: isOpening });
  const leaves = terminal.next("trade");
  // Left unawaited on purpose: the brief and the next round below must see the order while it is
  // on its way.
  const sending = desk.onReport(reported(gold, [{}]));
  await leaves;
  expect(brief()).toMatch(/may be on their way.*\n- .*Buy "XAUUSD".*\nEach of these setups is taken/);
  // The round is stored before the first order is done, and that is what makes its buy a repeat.
  // Reported afterwards, the same buy would be sent, as the last check shows.
  const again = reported(gold, [{}, { side: "sell", sl: 2010, tp: 1990 }]);
  await Promise.all([sending, desk.onReport(again)]);
  expect(again.findings.map(({ id }) => watches.findings.get(id)!)).toMatchObject([
    { status: "skipped", status_note: expect.stringContaining("order BUY XAUUSD dari putaran sebelumnya") },
    { status: "sent" },
  ]);
  expect(brief()).not.toContain("on their way");
  // A round that could see it may add to it.
  expect([(await found(gold, {}))[0].status, opens()]).toEqual(["sent", 3]);
});

// Each row gives what differs in the finding and in the watch, then the status and the words of
// the note. A level equal to the price already counts as wrong: void at 2000, a buy limit at 2000
// and a stop at 2000 are all skipped. With entry 2010 and stop 1995, the price of 2000 has gone 10
// of the 15 to the stop, so it is too late.
test.each<[Partial<Finding>, Partial<WatchConfig>, string, RegExp]>([
  [{ void_beyond: 2000 }, {}, "skipped", /batas batal/],
  [{ ...GOLD_LIMIT, entry: 2000 }, {}, "skipped", /Order buy limit menunggu di bawah harga \(2000\), bukan di 2000/],
  [{ sl: 2000 }, {}, "skipped", /Stop loss untuk buy harus di bawah harga entry/],
  [{ entry: 2010, sl: 2005 }, {}, "skipped", /Stop loss untuk buy harus di bawah harga entry/],
  [{ entry: 1994 }, {}, "skipped", /Harga sudah bergerak.*Di harga 2000 risikonya jauh lebih besar/],
  [{ entry: 2010, sl: 1995 }, {}, "skipped", /Harga sudah bergerak.*\(2000\) sudah lebih dari separuh jalan dari 2010/],
  [{ side: "sell", sl: 2010 }, {}, "skipped", /Take profit untuk sell harus di bawah harga entry/],
  [{ symbol: "GBPUSD", sl: 0.1 }, {}, "refused", /ditolak penjaga risiko/],
  [{ symbol: "NOTHING" }, {}, "refused", /tidak bisa dibaca/],
  [{}, { exits: "manual", sizing: { mode: "risk", percent: 1 } }, "refused", /Pakai lot tetap/],
  [{ sl: 1999.99 }, { sizing: { mode: "risk", percent: 1 } }, "refused", /jarak minimum broker \(0,1\), jadi lot/],
])("%j of a watch with %j is %s", async (finding, config, status, words) => {
  const { watch, found, opens, terminal } = await watchCore();
  // Ten points of 0.01 make a minimum stop distance of 0.1. The last row's stop is 0.01 away, so a
  // lot worked out from that distance wouldn't fit the stop that the broker takes.
  terminal.setSymbol("XAUUSD", { stops_level: 10 });
  const [ended] = await found(watch(config), finding);
  expect([ended.status, ended.status_note, ended.lot, opens()]).toEqual([
    status,
    expect.stringMatching(words),
    null,
    0,
  ]);
});

// Each entry can lose 10 USD at its stop. The first fits within 15 USD, but with the second the
// day could end at −20 USD. What open positions may still lose is counted, not just what has been
// lost.
test("an order that nobody confirms isn't sent where its stop would end the day beyond its limit", async () => {
  const { watch, found, opens } = await watchCore({ limits: { max_daily_loss_usd: 15 } });
  const gold = watch();
  const [[first], [second]] = [await found(gold, {}), await found(gold, {})];
  expect([first.status, second.status, second.status_note, opens()]).toEqual([
    "sent",
    "refused",
    expect.stringMatching(/hasil asisten hari ini menjadi −20 USD; batas rugi harian 15 USD/),
    1,
  ]);
});

// A position without a stop has no fixed loss, so it is measured to 1990, where its idea is over.
// After one entry 10 of the 15 USD are taken and 5 are left, so the second still goes out. After
// two the day would stand at −20 USD there, and the third is refused.
test("entries without a stop go out until nothing of the day's loss limit is left where their idea is over", async () => {
  const { watch, found, terminal } = await watchCore({ limits: { max_daily_loss_usd: 15 } });
  const manual = watch({ exits: "manual" });
  const statuses = async () => {
    // The rounds run one after the other because what is left of the limit depends on the
    // positions that the round before has opened.
    const ended = [await found(manual, {}), await found(manual, {}), await found(manual, {})].flat();
    return ended.map(({ status, status_note }) => [status, status_note]);
  };
  const sent = ["sent", expect.stringContaining("tanpa SL")];
  const none = /tidak bersisa.*XAUUSD.*sampai 1990.*menjadi −20 USD; batas rugi harian 15 USD/;
  expect(await statuses()).toEqual([sent, sent, ["refused", expect.stringMatching(none)]]);
  // With a stop at the opening price these positions can lose nothing more, so the limit has room
  // again.
  for (const position of terminal.account.positions.values()) position.sl = 2000;
  expect((await statuses())[0]).toEqual(sent);
});

// The fault refuses only orders with an `expiration`, as a broker does that takes none for the
// symbol. The order isn't tried again without its end, which would leave it resting for as long as
// the broker keeps it; the note points to a market order instead.
test("a symbol that takes no order with an end says so, and what to do", async () => {
  const { watch, found, terminal, opens } = await watchCore();
  const refuse = "broker check failed: retcode 10022 Invalid expiration";
  terminal.fault("trade", { refuse, match: ({ expiration }) => expiration !== undefined });
  const [ended] = await found(watch(), GOLD_LIMIT);
  expect([ended.status, ended.status_note, opens()]).toEqual([
    "refused",
    expect.stringMatching(/^Tidak dikirim: broker tidak menerima masa berlaku pada order XAUUSD.*harga pasar/),
    0,
  ]);
});

// In simulation the lot is still worked out but there is no ticket, and in the pause the finding
// is refused. Neither adds to `opens()`.
test("simulation and the pause send nothing; manual exits send no levels", async () => {
  const { watch, found, rt, opens, terminal } = await watchCore();
  const gold = watch({ exits: "manual" });
  rt.setDryRun(true);
  expect(await found(gold, {})).toMatchObject([{ status: "dry_run", lot: 0.01, ticket: null }]);
  rt.setDryRun(false);
  rt.setAiPause(true, "user");
  expect([(await found(gold, {}))[0].status, opens()]).toEqual(["refused", 0]);
  rt.setAiPause(false, "user");
  expect(await found(gold, {})).toMatchObject([{ status: "sent", size: null }]);
  // The finding has a stop at 1990 and a target at 2020, but with manual exits neither reaches the
  // terminal, where 0 stands for no level.
  expect([...terminal.account.positions.values()]).toMatchObject([{ sl: 0, tp: 0 }]);
});

// Three findings wait, and each ends in its own way: confirmed, passed on, or left until its 60
// minutes are over.
test("a finding that waits is sent once on its user's word, passed on, or expires", async () => {
  const { watch, found, desk, watches, opens, kinds, clock } = await watchCore();
  const gold = watch({ entry: "ask" });
  const [first, second] = await found(gold, {}, {}, {});
  // Switching the watch off stops what it does by itself. A question that is already open stays
  // the user's to answer.
  watches.setEnabled(gold, false, 0);
  const { confirm_token } = await desk.preview(first.id);
  // Two presses of the same slip and a tick run at once. The token has to be used up by one press,
  // or a double click would open two positions.
  const clicks = await Promise.allSettled([desk.confirm(confirm_token), desk.confirm(confirm_token), desk.tick()]);
  expect(clicks).toMatchObject([{ value: { fate: "sent" } }, { status: "rejected" }, {}]);
  expect(watches.findings.get(first.id)).toMatchObject({ status: "sent", lot: 0.01 });
  desk.skip(second.id);
  clock.ahead = 3_600_000;
  await desk.tick();
  // The first two events are the questions for the first two findings, so the list starts at the
  // third question.
  expect([kinds().slice(2), opens()]).toEqual([["waiting", "sent", "skipped", "expired"], 1]);
});

// A no can be given in the app or in MT5, on a waiting question, a resting order or an open
// position. For a day after any of them, a similar entry is asked about, while the opposite side
// still goes out by itself.
test.each(["cancelled here", "cancelled in MT5", "closed in MT5", "passed on"])(
  "what is like an entry that its user has %s waits for their yes, and its AI is told",
  async (how) => {
    const { watch, found, terminal, desk, call, watches, key, opens, clock, rt } = await watchCore();
    const gold = watch({ entry: how === "passed on" ? "ask" : "auto" });
    const brief = () => briefFor(watches, gold, { now: clock.now(), language: "id" });
    // Only a market entry gives a position that can be closed. In the other cases a resting limit
    // order is there to be cancelled or passed on.
    const entry = how === "closed in MT5" ? {} : GOLD_LIMIT;
    const [{ id, ticket }] = await found(gold, entry);
    await asProgram(() => desk.tick());
    if (how === "passed on") {
      desk.skip(id);
      // The watch goes over to entering by itself, so that a later `waiting` comes from the user's
      // no and not from this setting.
      watches.save(key, "Gold", { ...gold.config, entry: "auto" }, "user", {});
    } else if (how === "cancelled here") {
      const { confirm_token } = await call("preview_cancel_order", { ticket });
      await call("confirm_trade", { confirm_token });
    } else if (how === "closed in MT5") terminal.close(ticket!);
    else terminal.account.orders.delete(ticket!);
    const { broker } = rt.resolve();
    // The broker's own lists must be empty first, or the next round could still see the order that
    // was just taken away.
    await vi.waitUntil(
      async () => (await broker.getPendingOrders()).length + (await broker.getPositions()).length === 0,
    );
    // Earlier commands differ by case: a finding that was passed on never opened anything.
    // Comparing with this count leaves only the one sell.
    const before = opens();
    const sell = { side: "sell", sl: 2010, tp: 1990 } as const;
    const [again, other] = await found(watches.get(gold.id)!, entry, sell);
    expect([again.status, other.status, opens() - before]).toEqual(["waiting", "sent", 1]);
    expect(again.asks_first).toContain("dalam 24 jam terakhir Anda menolak");
    expect(brief()).toMatch(
      /said no to these setups.*\n- .*Buy.*"XAUUSD".*: declined by the user at .*The trend holds/,
    );

    // A yes to one order is for that order alone.
    await desk.confirm((await desk.preview(again.id)).confirm_token);
    expect((await found(watches.get(gold.id)!, entry))[0].status).toBe("waiting");
    clock.ahead += 24 * 3_600_000;
    expect((await found(watches.get(gold.id)!, entry))[0].status).toBe("sent");
  },
);

// The user's own trade of the same kind, made after the round began, is one that the round's AI
// couldn't have seen. Adding to it might double what the user meant to hold, so the question comes
// first.
test.each([
  { entry: {}, lots: "BUY 0,05 lot XAUUSD" },
  { entry: GOLD_LIMIT, lots: "BUY LIMIT 0,05 lot XAUUSD di 1995" },
])("a finding like $lots, made by hand during its round, waits for its user, who is told why", async (like) => {
  const { watch, reported, terminal, desk, watches, opens, events } = await watchCore();
  const hand = { symbol: "XAUUSD", volume: 0.05 } as const;
  // This position is a minute older than the round, so the round could know of it and it is no
  // reason to ask.
  terminal.open({ ...hand, side: "BUY", time: terminal.market.clock.server() - 60 });
  const report = reported(watch(), [like.entry, { side: "sell", sl: 2010, tp: 1990 }]);
  // Its times are whole seconds.
  const time = terminal.market.clock.server() + 1;
  // The same side alone isn't what is compared: the limit finding is matched with a resting limit
  // order at its price, and the market finding with a position.
  if (like.entry === GOLD_LIMIT) terminal.place({ ...hand, time, type: "BUY_LIMIT", price: 1995 });
  else terminal.open({ ...hand, time, side: "BUY" });
  await asProgram(() => desk.onReport(report));
  const [{ id }, other] = report.findings;
  expect([id, other.id].map((one) => watches.findings.get(one)!.status)).toEqual(["waiting", "sent"]);
  const asks = "Pantauan ini bertanya dulu, karena yang serupa";
  expect(events.find(({ kind }) => kind === "waiting")?.text).toContain(asks);
  expect([id, other.id].map((one) => watches.findings.get(one)!.asks_first)).toEqual([
    expect.stringContaining(asks),
    null,
  ]);
  const { confirm_token, why = [] } = await desk.preview(id);
  const told = why.map(toUser).filter((text) => text.startsWith("Anda sudah punya"));
  expect(told).toEqual([expect.stringContaining(`${like.lots}. Order ini menambahnya`)]);
  await desk.confirm(confirm_token);
  // The two commands are the sell and the confirmed buy. What the test opened by hand on the
  // terminal isn't counted.
  expect(opens()).toBe(2);
});

// 1% of 600 USD is 6 USD, but the smallest lot of 0.01 risks 10 USD, or 1.67%. That is less than
// twice the chosen risk, so it is sent, with the cut on record.
test("a watch asks before the smallest lot risks more than twice what its user chose", async () => {
  const { watch, found, terminal, desk, watches, opens, events } = await watchCore({}, { balance: 600 });
  const gold = watch({ sizing: { mode: "risk", percent: 1 } });
  expect(await found(gold, {})).toMatchObject([
    { status: "sent", size: { cut: "min_lot", risk_pct: expect.closeTo(1.67) } },
  ]);
  // With 400 USD left, the same 10 USD are 2.5%, more than twice the 1%, so the user has to agree
  // first. The waiting finding has no lot yet.
  terminal.deposit(-200);
  const [{ id, status, lot, asks_first }] = await found(gold, {});
  expect([status, lot, opens()]).toEqual(["waiting", null, 1]);
  expect(asks_first).toContain(
    "bertanya dulu, karena dengan lot terkecil simbol pun risikonya 2,5% dari ekuitas, bukan 1%",
  );
  expect(events.at(-1)).toMatchObject({ kind: "waiting", text: expect.stringContaining(asks_first!) });
  await desk.confirm((await desk.preview(id)).confirm_token);
  expect([watches.findings.get(id)!.status, opens()]).toEqual(["sent", 2]);
});

test.each<[string, Partial<WatchConfig>, string]>([
  ["Only 0.01 lot from now on, please.", { sizing: { mode: "lot", lot: 0.05 } }, "waiting"],
  ["Only 0.05 lot from now on, please.", { sizing: { mode: "lot", lot: 0.05 } }, "sent"],
  ["Half the size on gold from now on.", { sizing: { mode: "lot", lot: 0.05 } }, "waiting"],
  ["Risk only 0.1% from now on.", { sizing: { mode: "lot", lot: 0.05 } }, "waiting"],
  ["Risk only 0.1% from now on.", { sizing: { mode: "lot", lot: 0.01 } }, "sent"],
  ["Risk only 0.1% from now on.", { sizing: { mode: "lot", lot: 0.01 }, exits: "manual" }, "waiting"],
  ["Risk only 0.5% from now on.", { sizing: { mode: "risk", percent: 0.5 } }, "sent"],
  ["Lose at most 5 dollars.", { sizing: { mode: "lot", lot: 0.05 } }, "waiting"],
  ["Lose at most 50 dollars.", { sizing: { mode: "lot", lot: 0.01 } }, "sent"],
  ["Risk at most twenty dollars.", { sizing: { mode: "lot", lot: 0.01 } }, "sent"],
  ["Risk at most twenty dollars.", { sizing: { mode: "lot", lot: 0.03 } }, "waiting"],
  ["Ask me if it is more than 20 dollars.", { sizing: { mode: "lot", lot: 0.01 } }, "sent"],
  ["Ask me if it is more than 20 dollars.", { sizing: { mode: "lot", lot: 0.03 } }, "waiting"],
  ["Ask me above 2000 dollars.", { sizing: { mode: "lot", lot: 0.01 } }, "waiting"],
  ["Smallest lot always.", { sizing: { mode: "lot", lot: 0.01 } }, "sent"],
  ["Smallest lot always.", { sizing: { mode: "lot", lot: 0.02 } }, "waiting"],
])("what a watch is told of size, %s, holds with %j: %s", async (said, config, status) => {
  // The cap of 0.5 lot is far above every row's size. A lower one could cut the lot and so change
  // what is compared with the words.
  const { watch, found, watches, opens } = await watchCore({}, { maxLot: 0.5 });
  const { id } = watch(config);
  watches.setCorrections(id, [said]);
  const [told] = await found(watches.get(id)!, {});
  // The words are tried as a correction first and then as part of the brief, because both are the
  // user's own and must hold alike.
  const [briefed] = await found(watch({ ...config, brief: `Pullbacks on gold. ${said}` }), {});
  expect([told.status, briefed.status, opens()]).toEqual([status, status, status === "sent" ? 2 : 0]);
  if (status === "waiting") expect(told.asks_first).toContain('Ukurannya hanya diatur di "Ukuran tiap entry"');
});

// With no active account the board shows no findings, but a question there still waits for an
// answer. The count is therefore kept by account and doesn't follow what is on the screen.
test("what waits for its user is counted by account, also while it is not on the screen", async () => {
  const { watch, found, rt } = await watchCore();
  const gold = watch({ entry: "ask" });
  await found(gold, {});
  rt.setActive(undefined);
  expect(watchBoard(rt, BOARD_SETTINGS, null)).toMatchObject({ findings: [], waiting: { [gold.account!]: 1 } });
});

// Each order risks 10 USD, so both together would be 0.2%, still under the 0.4%. The second waits
// even so: beside an open position the app asks instead of reckoning the total by itself.
test("a total that its user names holds what comes beside an open position", async () => {
  const { watch, found } = await watchCore();
  const brief = "Pullbacks on gold. 0.4% in total.";
  const [first] = await found(watch({ brief }), {});
  const [second] = await found(watch({ brief }, "Another"), {});
  expect([first.status, second.status, second.asks_first]).toEqual([
    ...["sent", "waiting"],
    expect.stringContaining("bisa lebih besar"),
  ]);
});

// On a real account, words about being asked, about size or about a demo are followed wherever
// they stand: in the preferences, in the brief, or in what the AI hands on as `ask_first`. An
// empty `ask_first` asks for nothing, and wishes about how to be told things don't hold an order
// back.
test.each<[string, { preference?: string; brief?: string; ask_first?: string }, string, string?]>([
  ["wants to be asked", { preference: "Selalu kabari saya dulu sebelum order apa pun." }, "waiting", "preferensi Anda"],
  ["names a smaller lot", { preference: "Jangan lebih dari 0,01 lot." }, "waiting", "0,05 lot bisa lebih besar"],
  ["says how to tell things", { preference: "Beri tahu saya risikonya dalam dolar." }, "sent"],
  ["wants a demo", { brief: "Beli emas di akun demo saja, jangan di akun real." }, "waiting", "akun ini real"],
  ["has asked for nothing of the kind", { ask_first: "" }, "sent"],
  ["only its AI understands", { ask_first: "You want at most 5 dollars of risk." }, "waiting", "at most 5 dollars"],
])("a user who %s is asked on a real account: %j is %s", async (_, { preference, brief, ask_first }, status, why) => {
  const { watch, found, rt, opens } = await watchCore({}, { tradeMode: "real" });
  if (preference) rt.context.setPreference({ key: "own", text: preference }, "user");
  const gold = watch({ sizing: { mode: "lot", lot: 0.05 }, ...(brief && { brief }) });
  const [one] = await found(gold, { ask_first });
  expect([one.status, opens()]).toEqual([status, status === "sent" ? 1 : 0]);
  expect(one.asks_first).toEqual(why ? expect.stringContaining(why) : null);
});

test("words about a demo hinder nothing on one", async () => {
  const { watch, found, rt, key } = await watchCore();
  // The kind of account is known only once the app has learned it from the terminal. Without this
  // wait the finding might be judged before that.
  await vi.waitUntil(() => rt.book.get(key)?.kind === "demo");
  expect(await found(watch({ brief: "Buy gold, on the demo only." }), {})).toMatchObject([{ status: "sent" }]);
});

// Findings of one round that differ only in their target are one entry, so sending each would
// double the risk. The first is sent and the next waits. A limit at 1992 instead of 1995 is an
// entry of its own, which makes three orders from five findings.
test("an entry that its AI reports once for each target is sent once, and its user asked about the other", async () => {
  const { watch, found, opens } = await watchCore();
  const limit = { ...GOLD_LIMIT, tp: 2030 };
  const ended = await found(watch(), { tp: 2010 }, { tp: 2020 }, GOLD_LIMIT, limit, { ...limit, entry: 1992 });
  expect(ended.map(({ status }) => status)).toEqual(["sent", "waiting", "sent", "waiting", "sent"]);
  expect([ended[1].asks_first, opens()]).toEqual([expect.stringContaining("entry yang sama dua kali"), 3]);
});

test("a no ends after a day; what ended by itself is none", async () => {
  const { watch, found, terminal, desk, clock } = await watchCore();
  const gold = watch();
  const [{ ticket }] = await found(gold, {});
  await asProgram(() => desk.tick());
  // The fall to 1990 meets the stop, so the position closes without the user. The price goes back
  // to 2000 to give the next finding the same conditions as the first.
  terminal.setPrice("XAUUSD", 1990);
  terminal.setPrice("XAUUSD", 2000);
  const [second] = await found(gold, {});
  expect([terminal.account.positions.has(ticket!), second.status]).toEqual([false, "sent"]);
  await asProgram(() => desk.tick());
  // This time the position is closed by hand with its stop untouched, which counts as a no.
  terminal.close(second.ticket!);
  expect((await found(gold, {}))[0].status).toBe("waiting");
  clock.ahead = 86_400_000 + 60_000;
  expect((await found(gold, {}))[0].status).toBe("sent");
});

// At 500 points of 0.01 the price may be 5.00 from the one that the user saw. From 1994 to 2000 is
// 6.00, so the order isn't sent and the finding goes back to waiting. From 1998 the furthest price
// is 2003, which leaves 3.00 from 2000, so the broker is given 300 points and not the full 500.
test("a finding's order isn't sent once the price has left the one at which its user pressed, and waits again", async () => {
  const { watch, found, rt, call, watches, terminal, opens } = await watchCore({
    limits: { max_deviation_points: 500 },
  });
  const [{ id }] = await found(watch({ entry: "ask" }), {});
  const press = async (clicked_price: number) =>
    call("confirm_trade", { confirm_token: (await rt.watchDesk.preview(id)).confirm_token, clicked_price });
  await expect(press(1994)).rejects.toThrow("has moved from 1994 to 2000");
  expect([watches.findings.get(id)?.status, opens()]).toEqual(["waiting", 0]);
  await press(1998);
  expect(terminal.commands("trade").find(({ params }) => isOpening(params))?.params.deviation).toBe("300");
});

// A newer round replaces this watch's older question on the same side, so that the user doesn't
// answer for a setup that is out of date. The sell and the other watch's buy keep their places.
test("an opportunity that is found again takes the place of its question; another side or watch has its own", async () => {
  const { watch, found, watches } = await watchCore();
  const gold = watch({ entry: "ask" });
  const sell = { side: "sell", sl: 2010, tp: 1990 } as const;
  const others = [...(await found(watch({ entry: "ask" }, "Another"), {})), ...(await found(gold, sell))];
  const [first] = await found(gold, {});
  // Both buys of this round stay open. Replacing works between rounds, not within one.
  const second = await found(gold, {}, GOLD_LIMIT);
  expect(watches.findings.get(first.id)).toMatchObject({
    status: "skipped",
    status_note: expect.stringContaining("lebih baru"),
  });
  const waiting = watches.findings.waiting(gold.account).map(({ id }) => id);
  expect(waiting).toEqual([...others, ...second].map(({ id }) => id));
  expect(briefFor(watches, gold, { now: 0, language: "id" })).toMatch(
    /still wait.*\n- .*Sell "XAUUSD".*\n- .*Buy "XAUUSD"/,
  );
});

// If the old question stayed open, a late yes to it would put a second position beside the one
// that the watch has just opened.
test("what a watch enters by itself takes the place of the question that it asked before", async () => {
  const { watch, found, watches, key, opens } = await watchCore();
  const gold = watch({ entry: "ask" });
  const [asked] = await found(gold, {});
  const auto = watches.save(key, "Gold", { ...gold.config, entry: "auto" }, "user", {});
  const [sent] = await found(auto, {});
  expect([watches.findings.get(asked.id)?.status, sent.status, opens()]).toEqual(["skipped", "sent", 1]);
});

// The first finding is void beyond 1995, and the second has only its stop at 1990. The breakout is
// bought at 2010, which the price hasn't reached, so falling below its stop doesn't end it here.
test("a finding that waits is let go at its void level or its stop, and a later yes sends nothing", async () => {
  const { watch, found, desk, terminal, watches, opens } = await watchCore();
  const breakout = { order_type: "stop", entry: 2010 } as const;
  const asked = await found(watch({ entry: "ask" }), { void_beyond: 1995 }, {}, breakout);
  const states = () => asked.map(({ id }) => watches.findings.get(id)!.status);
  // Each row is a price and then the states expected for the three findings, in the order in which
  // they were reported.
  for (const [price, ...left] of [
    [1994, "skipped", "waiting", "waiting"],
    [1989, "skipped", "skipped", "waiting"],
  ]) {
    terminal.setPrice("XAUUSD", Number(price));
    await vi.waitUntil(() => desk.tick().then(() => states().join() === left.join()));
  }
  // The price is back where all three were found, but a finding that was let go stays so, and its
  // slip can't be opened again.
  terminal.setPrice("XAUUSD", 2000);
  for (const { id } of asked.slice(0, 2)) await expect(desk.preview(id)).rejects.toThrow("skipped");
  expect([watches.findings.get(asked[1].id)?.status_note, opens()]).toEqual([expect.stringMatching(/SL .*1\.990/), 0]);
});

// The slip is already open when the level is broken, so the confirming has to check it again.
test.each<[string, Partial<Finding>, (terminal: Awaited<ReturnType<typeof watchCore>>["terminal"]) => void]>([
  ["gone past", {}, (terminal) => terminal.setPrice("XAUUSD", 1994)],
  [
    "met for a moment",
    { order_type: "stop", entry: 2010 },
    (terminal) => {
      // The price of now stays at 2000, and only the low of 1994 in a later candle shows that 1995
      // was passed. Looking at the current price alone would miss it.
      const time = terminal.market.clock.server() + 60;
      const candle = { time, open: 2000, high: 2000, low: 1994, close: 2000, tick_volume: 9, spread: 0 };
      terminal.fault("candles", { answer: [candle] });
    },
  ],
])("a slip sends nothing once the price has %s the void level", async (_, order, move) => {
  const { watch, found, desk, terminal, opens } = await watchCore();
  const [{ id }] = await found(watch({ entry: "ask" }), { ...order, void_beyond: 1995 });
  const { confirm_token } = await desk.preview(id);
  move(terminal);
  await expect(desk.confirm(confirm_token)).rejects.toThrow("batas batal");
  expect(opens()).toBe(0);
});

// The slip is worked out anew at the price of now. At 2010 with 0.1 lot, the stop 20 away loses
// 200 USD and the target 10 away earns 100 USD. That is 1 : 0.5, where the find at 2000 had 10
// against 20, or 1 : 2, so the slip says so.
test("the user sends a finding as its slip shows it at the price of now; a refusal leaves it waiting", async () => {
  const { watch, found, terminal, rt, call, opens } = await watchCore();
  const gold = watch({ entry: "ask", sizing: { mode: "lot", lot: 0.1 } });
  const [{ id }] = await found(gold, { entry: 2000, valid_minutes: 1 });
  expect((await call("preview_watch_finding", { id })).why).toBeUndefined();
  terminal.setPrice("XAUUSD", 2010);
  // The pause holds back what the AI does by itself. An order that the user presses for still goes
  // out.
  rt.setAiPause(true, "user");
  const press = async () => {
    const shown = await call("preview_watch_finding", { id });
    expect(shown).toMatchObject({ entry_price: 2010, loss_if_sl: -200, profit_if_tp: 100 });
    expect(toUser(shown.why[0])).toContain("sekarang 1 : 0,5, bukan lagi 1 : 2.");
    // The finding is valid for one minute, and its slip may not outlive it.
    expect(shown.expires_in_s).toBeLessThan(60);
    return call("confirm_trade", { confirm_token: shown.confirm_token });
  };
  // The refused order leaves the finding waiting, so the same press can be made again with a new
  // slip. Both tries count in `opens()`.
  terminal.fault("trade", { refuse: "not enough money", times: 1, match: isOpening });
  await expect(press()).rejects.toThrow("not enough money");
  const { result } = await press();
  expect(rt.watches.findings.get(id)).toMatchObject({ status: "sent", ticket: result.order });
  expect([opens(), rt.audit.recent(1)]).toMatchObject([2, [{ source: null }]]);
});

// The user chose 1% but is shown 0.05 lot, half of the 0.1 lot that it asks for. The slip has to
// say why before the press, not after it.
test("the slip of a finding tells why a limit has cut its lot", async () => {
  const { watch, found, desk } = await watchCore({}, { maxLot: 0.05 });
  const [{ id }] = await found(watch({ entry: "ask", sizing: { mode: "risk", percent: 1 } }), {});
  const { order, why = [] } = await desk.preview(id);
  expect([order, why.map(toUser)]).toEqual([
    "BUY MARKET 0.05 XAUUSD",
    ["Risiko 1% meminta 0,1 lot; dipotong batas lot akun 0,05."],
  ]);
});

// When the line is cut, the app can't tell by itself whether the order arrived. Cut after it, the
// position exists and the finding is sent; cut before it, nothing is there. A second order on a
// guess could double the position, so `opens()` stays 1 in both cases.
test.each([
  ["after", "sent", "sent"],
  ["before", "refused", "ordernya tidak ada"],
] as const)("when the line is cut %s the order that the user sends, its slip tells: %s", async (drop, status, told) => {
  const { watch, found, desk, terminal, watches, opens } = await watchCore();
  const [{ id }] = await found(watch({ entry: "ask" }), {});
  const { confirm_token } = await desk.preview(id);
  terminal.fault("trade", { drop, match: isOpening });
  // `String` turns a rejection into its text, so both outcomes can be compared with the same kind
  // of words.
  const answer = await desk.confirm(confirm_token)!.then(({ fate }) => fate, String);
  expect([answer, watches.findings.get(id)?.status, opens()]).toEqual([expect.stringContaining(told), status, 1]);
});

// Whether the watch is still on is asked again after each wait, both after the sizing and after
// the check. The status tells how far the order had come.
test.each([
  ["sized", "limits", "skipped"],
  ["checked by the terminal", "trade", "refused"],
] as const)("a watch that is switched off while its order is being %s sends nothing", async (_, command, status) => {
  const { watch, found, watches, terminal, opens } = await watchCore();
  const gold = watch();
  terminal.fault("trade", { delay: 60, match: ({ dry }) => dry === "1" });
  // The watch is switched off as soon as the terminal gets the command, while `found` is already
  // under way.
  void terminal.next(command).then(() => watches.setEnabled(gold, false, 0));
  const [{ status: ended, status_note }] = await found(gold, {});
  expect([ended, status_note, opens()]).toEqual([status, expect.stringContaining("Pantauan ini mati"), 0]);
});

test.each([
  ["after", "sent", /dibuka/],
  ["before", "refused", /^MT5 tidak menjawab, dan ordernya tidak ada/],
] as const)("when the line is cut %s the order, it is %s", async (drop, status, words) => {
  const { watch, found, terminal, opens } = await watchCore();
  terminal.fault("trade", { drop, match: isOpening });
  const [ended] = await found(watch(), {});
  expect([ended.status, ended.status_note, opens()]).toEqual([status, expect.stringMatching(words), 1]);
});

// Reading a price and a dry check change nothing at the broker, so they can be repeated once the
// line is back. An opening order can't be repeated like that, as the tests before this one show.
test.each([
  ["while its price is read", "limits", {}, "before"],
  ["while it is checked", "trade", { dry: "1" }, "before"],
  ["before the answer to its check", "trade", { dry: "1" }, "after"],
] as const)("a finding whose line is cut %s is sent once it is back", async (_, command, params, drop) => {
  const { watch, found, terminal, opens } = await watchCore();
  // An empty `params` matches every call of the command, so for `limits` the first one is cut.
  const match = (given: Record<string, unknown>) =>
    Object.entries(params).every(([name, value]) => given[name] === value);
  terminal.fault(command, { drop, times: 1, match });
  // The day's limit of 1 makes sure that the try which was cut off doesn't use up the entry.
  expect([(await found(watch({ max_entries_day: 1 }), {}))[0].status, opens()]).toEqual(["sent", 1]);
});

// A sleep can last for any length of time, so prices read before it say nothing about now. The
// whole round is refused, also the finding whose turn hadn't come, and a round after the sleep is
// sent as usual.
test("a finding is not sent after a sleep of the computer that began while its prices were read", async () => {
  const { watch, found, terminal, opens } = await watchCore();
  sleepAt(terminal, "limits");
  expect(await found(watch(), {}, {})).toMatchObject([
    { status: "refused", status_note: expect.stringMatching(/^Komputer tidur/) },
    { status: "refused" },
  ]);
  expect([(await found(watch({}, "Later"), {}))[0].status, opens()]).toEqual(["sent", 1]);
});

test("an order that waits for the line is held to what its user has decided meanwhile", async () => {
  const { watch, reported, found, terminal, desk, watches, opens, rt, key } = await watchCore();
  const cutThen = (change: () => void) =>
    terminal.fault("trade", {
      drop: "before",
      times: 1,
      // The matcher serves as a hook: the user's change happens at the very moment the command is
      // lost. Returning true then lets the fault cut the line.
      match: () => {
        change();
        return true;
      },
    });
  cutThen(() => watches.save(key, "Gold", { ...gold.config, entry: "ask" }, "user", {}));
  const gold = watch();
  const [auto] = await found(gold, {});

  const { id } = reported(gold, [{}]).findings[0];
  // The slip is made in simulation and confirmed outside it. It must not become a real order,
  // because the user agreed to a practice one.
  rt.setDryRun(true);
  const { confirm_token } = await desk.preview(id);
  rt.setDryRun(false);
  await expect(desk.confirm(confirm_token)).rejects.toThrow("switched between");
  expect([auto.status, auto.status_note, opens()]).toEqual([
    "skipped",
    'Pilihan "Saat peluang ditemukan" di pantauan ini sudah diubah.',
    0,
  ]);
});

// A finding that the watch may send itself waits for the line and then goes out. One that asks its
// user just stays open, and until the terminal is back its slip can't be made.
test("what a round reported waits for a terminal that is gone, or without its broker; the user can send later", async () => {
  const { watch, reported, terminal, desk, watches, opens, key, rt } = await watchCore();
  const gold = watch();
  const [open, asked] = [reported(gold, [{}]), reported(watch({ entry: "ask" }, "Asked"), [{}])];
  await terminal.offline();
  await vi.waitUntil(() => !rt.bridge.isConnected(key));
  await expect(desk.preview(asked.findings[0].id)).rejects.toThrow("not connected");
  const working = desk.onReport(open);
  // The terminal comes back before its broker does. An answering terminal isn't enough to send, so
  // the round has to go on waiting for the broker as well.
  terminal.account.brokerConnected = false;
  await terminal.online();
  setTimeout(() => terminal.brokerUp(true), 300);
  await working;
  const statuses = [open, asked].map(({ findings }) => watches.findings.get(findings[0].id)?.status);
  expect([statuses, opens()]).toEqual([["sent", "waiting"], 1]);
  const { ticket } = watches.findings.get(open.findings[0].id)!;

  // An action is carried through a cut line too: one reading of the orders is lost, and the
  // position is closed all the same.
  terminal.fault("orders", { drop: "before", times: 1 });
  await desk.onReport(reported(gold, [], [{ do: "close", ticket: ticket!, reason: "It is over." }]));
  expect(terminal.account.positions.size).toBe(0);
});

// Practised and real entries are counted apart. With a limit of 1, the second entry of each kind
// is skipped, and just one command to open goes out.
test("entries that were practised fill the simulation's day, and leave the real one free", async () => {
  const { watch, found, rt, opens } = await watchCore();
  const gold = watch({ max_entries_day: 1 });
  const enter = async () => (await found(gold, {}))[0].status;
  rt.setDryRun(true);
  expect([await enter(), await enter()]).toEqual(["dry_run", "skipped"]);
  rt.setDryRun(false);
  expect([await enter(), await enter(), opens()]).toEqual(["sent", "skipped", 1]);
});

// The order arrived but its answer was lost, and the history can't be read. Calling it refused
// might lead to a second one, so it stays at `sending` and takes the day's only entry until the
// broker can be asked.
test("an order that nobody knows of is not called refused, counts, and is booked when the broker can be asked", async () => {
  const { watch, found, terminal, desk, watches, kinds, opens } = await watchCore();
  const gold = watch({ max_entries_day: 1 });
  terminal.fault("trade", { drop: "after", match: isOpening });
  // The history works until the order has gone and fails from then on. `fault` returns the
  // function that ends it.
  const mend = terminal.fault("history", { refuse: "busy", match: () => opens() > 0 });
  const [lost, next] = await found(gold, {}, {});
  expect([lost.status, lost.status_note, next.status]).toEqual([
    "sending",
    expect.stringContaining("pantau#1:1"),
    "skipped",
  ]);
  await desk.tick();
  // Meanwhile it reaches its target, and its watch is deleted.
  terminal.setPrice("XAUUSD", 2020);
  // The order must still be booked without its watch, because the position was real and its
  // outcome belongs to the finding.
  watches.remove(gold.id);
  mend();
  await desk.tick();
  expect([kinds(), opens()]).toEqual([["unsure", "skipped", "sent"], 1]);
  await desk.tick();
  // The target is 20 from the entry and the stop 10, so the profit is twice the risk.
  expect(watches.tickets.ofFinding(lost.id)?.outcome).toMatchObject({ kind: "tp", r: 2 });
});

// The state after a kill is set up by hand: two findings were being sent, a third and an action
// hadn't begun. The broker's records decide about the first two, and nothing is sent again.
test("after a kill the broker says what became of what was being sent", async () => {
  const { watch, reported, terminal, desk, watches, opens } = await watchCore();
  const gold = watch();
  const { findings, actions } = reported(gold, [{}, {}, {}], [{ do: "close", ticket: 1, reason: "It is over." }]);
  const serverTime = terminal.market.clock.server();
  for (const { id } of findings.slice(0, 2)) {
    watches.findings.claimFinding(id, "new", "sending");
    watches.findings.setFindingSize(id, { lot: 0.01, size: null, serverTime, now: Date.now() });
  }
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true } as const;
  const { ticket } = terminal.open({ ...order, comment: "pantau#1:1" });
  // The comment fits the second finding, but the position is an hour older than its sending, so it
  // can't be that order. Matching by comment alone would book a foreign ticket.
  terminal.open({ ...order, comment: "pantau#1:2", time: serverTime - 3600 });
  await desk.tick();
  expect(watches.findings.ofRound(actions[0].round_id)).toMatchObject([
    { status: "sent", ticket, lot: 0.01 },
    { status: "refused", status_note: expect.stringMatching(/^Aplikasi ditutup saat order/) },
    { status: "refused", status_note: expect.stringMatching(/^Aplikasi ditutup saat peluang/) },
  ]);
  // Nothing shows whether the close was carried out, so the action ends as unknown and isn't
  // reported as done or failed.
  expect([watches.actions.of(gold.id, 1)[0].status, opens()]).toEqual(["unknown", 0]);
});

// A refusal by the team never falls back to sending the order directly. The line break in its
// message is folded into a space, as the note is one line.
test("a team's watch hands over and never sends, also when the team refuses or is slow", async () => {
  const handOver = vi.fn().mockRejectedValueOnce(new Error("busy\n now"));
  const { watch, found, opens, clock, desk } = await watchCore({ handOver });
  // The hour that passes here is the finding's whole validity, and a tick runs in the middle of
  // it. A finding that is being handed over must not be marked expired by that tick.
  handOver.mockImplementation(async () => {
    clock.ahead = 3_600_000;
    await desk.tick();
    return { ok: true, case_id: 7, simulated: false };
  });
  expect(await found(watch({ entry: "team" }), {}, GOLD_LIMIT)).toMatchObject([
    { status: "not_handed", status_note: "Tidak diserahkan ke Tim: busy now" },
    { status: "handed", team_case: 7 },
  ]);
  expect([handOver.mock.lastCall?.[0].request, opens()]).toEqual([
    'Pantau "Gold" menemukan Buy Limit XAUUSD (M15): entry 1995, SL 1985, TP 2020. Periksa ulang dan eksekusi bila layak. Alasan: The trend holds.\nKata-kata pemilik akun untuk pantauan ini:\nBuy a pullback.',
    0,
  ]);
});

// The first watch leaves the mode open. The second one's brief wants reports without orders, and
// `advisor` carries that over to the team's case.
test("a team's watch whose brief wants no order leaves its cases' orders to the user", async () => {
  const handOver = vi.fn(async () => ({ ok: true, case_id: 7, simulated: false }) as const);
  const { watch, found } = await watchCore({ handOver });
  await found(watch({ entry: "team" }), {});
  await found(watch({ entry: "team", brief: "Tanpa order: laporkan bila emas naik" }, "Quiet"), {});
  expect(handOver.mock.calls).toMatchObject([[{ mode: undefined }], [{ mode: "advisor" }]]);
});

// A correction counts as much as the brief. The watch that would enter by itself asks instead, and
// the one with a team hands over as `advisor`.
test("while a correction wants no order, what a watch finds waits for its user", async () => {
  const handOver = vi.fn(async () => ({ ok: true, case_id: 7, simulated: false }) as const);
  const { watch, found, watches, opens } = await watchCore({ handOver });
  const [gold, teams] = [watch(), watch({ entry: "team" }, "Team's")];
  for (const { id } of [gold, teams]) watches.setCorrections(id, ["No news.", "No orders any more, analysis only"]);
  expect([await found(gold, {}), opens()]).toMatchObject([[{ status: "waiting" }], 0]);
  await found(teams, {});
  expect(handOver.mock.calls).toMatchObject([[{ mode: "advisor" }]]);
  // Corrections are set as a whole list, so leaving the sentence out takes it back, and the next
  // finding is sent.
  watches.setCorrections(gold.id, ["No news."]);
  expect(await found(gold, {})).toMatchObject([{ status: "sent" }]);
});

// The brief, with its blank line, and the corrections must come back out of the request word for
// word. The AI's reason has a line break of its own, which must not make its text pass for the
// user's.
test("the team is told all that its user has told a watch, or isn't put to work", async () => {
  const handOver = vi.fn(async (_: { request: string; ask_first?: string }) => {
    return { ok: true, case_id: 7, simulated: false } as const;
  });
  const { watch, found, watches } = await watchCore({ handOver });
  const brief = "Buy gold.\n\nThe stop is never more than five dollars away.";
  const gold = watch({ entry: "team", brief });
  watches.setCorrections(gold.id, ["No news.", "I close it myself."]);
  await found(gold, { ask_first: "You want to see it.", reason: "The price\nrises" });
  const [{ request, ask_first }] = handOver.mock.lastCall!;
  const words = writtenOf({ trigger: "watch", request });
  expect([words.endsWith(`:\n${brief}\nNo news.\nI close it myself.`), ask_first]).toEqual([
    true,
    "You want to see it.",
  ]);
  const status_note = expect.stringContaining("terlalu panjang untuk tim");
  // These 10,000 characters are too long for the request. Cutting them might drop a condition that
  // the user has set, so the team isn't called at all, and the count below stays at 1.
  const long = watch({ entry: "team", brief: "Buy gold. ".repeat(1000) }, "Long");
  expect(await found(long, {})).toMatchObject([{ status: "not_handed", status_note }]);
  expect(handOver).toHaveBeenCalledTimes(1);
});

// Cancelling the case counts as a no to its setup, just like cancelling an order. A similar buy
// isn't handed over, but a sell still is.
test("what is like a case that its user has cancelled isn't handed over again", async () => {
  const { watch, found, desk } = await watchCore({
    handOver: async () => ({ ok: true, case_id: 7, simulated: false }),
  });
  const gold = watch({ entry: "team" });
  await found(gold, {});
  desk.caseDeclined(7);
  expect(await found(gold, {}, { side: "sell", sl: 2010, tp: 1990 })).toMatchObject([
    { status: "not_handed", status_note: expect.stringContaining("Anda menolak peluang serupa") },
    { status: "handed" },
  ]);
});

// The hand-over may wait a long time for the terminal. The call therefore carries `revoked`, which
// gives the reason once the watch no longer allows it; the test throws that reason as the refusal
// and expects it in the note.
test("a watch that is switched off while its case waits for MT5 has none opened", async () => {
  const handOver = vi.fn();
  const { watch, watches, found } = await watchCore({ handOver });
  const gold = watch({ entry: "team" });
  handOver.mockImplementation(async () => {
    watches.setEnabled(gold, false, 0);
    throw new Refusal([theCall().revoked!()!]);
  });
  expect(await found(gold, {})).toMatchObject([
    { status: "not_handed", status_note: expect.stringContaining("Pantauan ini mati") },
  ]);
});

// A case that is already open is called off once its watch no longer stands behind it: switched
// off, deleted, corrected or set to another kind of entry. Checking less often changes nothing
// about the entry itself, so that case goes on.
test.each<[string, (core: Awaited<ReturnType<typeof watchCore>>, gold: Watch) => void, RegExp | undefined, boolean]>([
  ["off", ({ watches }, gold) => watches.setEnabled(gold, false, 0), /^Pantauan ini mati/, false],
  ["deleted", ({ watches }, { id }) => watches.remove(id), /^Pantauan ini sudah dihapus/, true],
  ["corrected", ({ watches }, { id }) => watches.setCorrections(id, ["No more."]), /^Pantauan ini diubah/, false],
  ["asking first", ({ watch }) => watch({ entry: "ask" }), /^Pilihan "Saat peluang/, false],
  ["less often", ({ watch }) => watch({ entry: "team", every_min: 60 }), undefined, false],
])("what the team does for a watch that is then %s", async (_, change, why, alsoTheUsers) => {
  const core = await watchCore({ handOver: async () => ({ ok: true, case_id: 7, simulated: false }) });
  const gold = core.watch({ entry: "team" });
  await core.found(gold, {});
  const told = (mode: TeamCase["mode"]) => core.desk.calledOff({ id: 7, status: "approved", mode } as TeamCase);
  // Before the change nothing speaks against the case, which shows that the reason found
  // afterwards comes from the change.
  expect(told("auto")).toBeUndefined();
  change(core, gold);
  expect(told("auto")).toEqual(why && expect.stringMatching(why));
  // Its user decides on an order that waits for their press, as long as there is a watch.
  expect(told("advisor") !== undefined).toBe(alsoTheUsers);
});
