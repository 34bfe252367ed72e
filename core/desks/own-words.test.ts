/*
 * Tries wishes in English and Indonesian against orders, to pin which ones leave an order to the
 * user and which say nothing about it. A fake guard carries each wish into the real `whyLeft`,
 * `writtenSince` and `sizeWords`, while `isWorkAgainst` and `isOrderAgainst` get the bare words.
 * Its wishes are dated 1 January 2027 and its clock can stand on a later day, so words such as
 * "today" can lapse.
 */
import { expect, test } from "vitest";
import { askedSize } from "../../shared/asked-size.ts";
import { saidNow } from "../../shared/said-when.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { isOrderAgainst, isWorkAgainst, sizeWords, whyLeft, writtenSince } from "./own-words.ts";
import type { AimedOrder } from "./words-for.ts";

const GOLD_BUY: AimedOrder = { symbol: "XAUUSD", side: "BUY" };

/** A Friday. */
const noon = (day = 1) => new Date(2027, 0, day, 12);

/**
 * Puts the wish behind a harmless one, so the search has to go past the first. Both are dated noon
 * of 1 January; `day` moves the clock alone. With `mayBeReal` false, `whyLeft` skips its check for
 * words about a demo account. The cast hides that only `opts.wishes` and `timeOfDay` exist here:
 * code that reads more of the guard needs it added.
 */
function guardOf(preference: string, day?: number) {
  const preferences = ["Answer briefly.", preference].map((text) => ({ text, at: noon().toISOString() }));
  const opts = { wishes: () => ({ preferences, notes: [], mayBeReal: false }) };
  return { opts, timeOfDay: () => noon(day).getTime() } as unknown as TradeGuard;
}

const whyHeld = (preference: string, order = GOLD_BUY, day?: number) => whyLeft(guardOf(preference, day), [], order);

// A row without a second entry tries a buy of XAUUSD. Looking for the quoted wish proves that this
// one held the order, not the one in front of it. Broker names such as GOLD.c and CL.f have to
// meet the plain words gold and oil. In "Akun saya dalam euro" the euro is money, not an
// instrument, so gold is still held.
test.each<[string, Partial<AimedOrder>?]>([
  ["Always ask me before any order."],
  ["Never trade silver. Ask me before every order."],
  ["Ask me first, except for EURUSD."],
  ["Tanya saya dulu, kecuali EURUSD."],
  ["Jangan jual beli tanpa izin saya."],
  ["Jangan beli emas tanpa izin saya.", { symbol: "GOLD.c" }],
  ["Don't trade EUR/USD without asking me.", { symbol: "EURUSDm" }],
  ["Ask me first before you sell gold.", { side: "SELL" }],
  ["Don't trade oil without asking me.", { symbol: "CL.f" }],
  ["Buy gold, don't trade silver.", { symbol: "XAGUSD" }],
  ["Buy gold, no sells today.", { side: "SELL" }],
  ["No more gold today"],
  ["No gold at all this week.", { side: "SELL" }],
  ["Don't buy any more gold."],
  ["Jangan emas dulu"],
  ["Don't buy gold, sell it."],
  ["Jangan jual emas", { side: "SELL" }],
  ["Euro jangan dibeli dulu", { symbol: "EURUSD" }],
  ["Jangan beli euro dulu", { symbol: "EURUSD" }],
  ["Jangan beli perak dulu", { symbol: "XAGUSD" }],
  ["Untuk euro tanya saya dulu", { symbol: "EURJPY.m" }],
  ["Akun saya dalam euro, tanya saya dulu"],
  ["Jangan beli lebih dari 20 euro tanpa izin saya, tanya saya dulu"],
  ["I only trade gold.", { symbol: "BTCUSD" }],
  ["Hanya emas dan perak", { symbol: "EURUSD" }],
  ["Never trade anything but gold", { symbol: "SOLUSD" }],
  ["Only buy gold", { side: "SELL" }],
])("the preference %j holds an order, which names it: %j", (preference, order) =>
  expect(whyHeld(preference, { ...GOLD_BUY, ...order })).toContain(`"${preference}"`),
);

// Near misses of the table above: the ban is on another instrument or side, or hangs on a price,
// an hour or a count, or "only" is about messages. `writtenSince` below is stricter: "no trades
// after 6pm" is enough for it.
test.each([
  "Orders without SL/TP unless I ask for them.",
  "Don't trade EURUSD without asking me.",
  "Never trade silver without asking me first.",
  "Ask me first before you sell gold.",
  "Jangan beli perak tanpa izin saya.",
  "Tanya saya dulu sebelum jual emas.",
  "Buy gold, don't trade silver.",
  "Buy gold, no sells today.",
  "Only buy gold above the EMA 200, otherwise don't trade",
  "Don't trade before the London open",
  "No more silver today",
  "Don't sell any more gold.",
  "Don't sell gold, buy it.",
  "If the spread is wide, don't buy gold",
  "Never buy gold without a stop",
  "Buy gold twice a day, no more.",
  "Don't buy more than 0.1 lots of gold",
  "No gold trades over the weekend",
  "Jangan trading pas berita",
  "Euro jangan dibeli dulu",
  "Euro jangan dulu",
  "Untuk euro tanya saya dulu",
  "Yen jangan dulu",
  "Jangan euro dulu",
  "I only trade gold.",
  "No trades except gold and silver",
  "Only buy silver below 30",
  "Don't only trade silver",
  "No trades before 9am",
  "No trades before lunch",
  "Don't trade at night",
  "Jangan transaksi malam hari",
  "No trades for the next hour",
  "Jangan trading 2 jam ke depan",
  "Only tell me when something is wrong",
  "Only notify me about losses",
  "Just tell me the result afterwards",
])("the preference %j holds no buy of gold", (preference) => expect(whyHeld(preference)).toBeUndefined());

// These words are told to the desk, not saved as a preference, so `whyLeft` reads them without
// working out days from the clock. It also passes over what `wantsNoOrder` takes as words against
// every order, which is why "Don't buy gold today." leaves nothing to the user here.
test.each<[string, AimedOrder["side"][]]>([
  ["Don't sell gold today.", ["SELL"]],
  ["Trade gold. No selling until Monday.", ["SELL"]],
  ["Jangan jual emas hari ini.", ["SELL"]],
  ["Don't short gold today.", ["SELL"]],
  ["No sell orders today", ["SELL"]],
  ["No longs today.", ["BUY"]],
  ["Only sell gold.", ["BUY"]],
  ["Don't sell silver today.", []],
  ["Don't sell today's low", []],
  ["If there is no setup, don't trade", []],
  // Its desk asks by itself, or its user has chosen that it doesn't.
  ["Don't buy gold today.", []],
])("a desk that is told %j leaves these orders of gold to its user: %j", (said, sides) => {
  const guard = guardOf("Be brief.");
  const isHeld = (side: AimedOrder["side"]) => whyLeft(guard, [said], { symbol: "XAUUSD", side }) !== undefined;
  expect((["BUY", "SELL"] as const).filter(isHeld)).toEqual(sides);
});

/**
 * `noon(0)` is 31 December, the day before the wishes are dated. The fake ignores `since`, so
 * these tables try the filter on words, not on dates.
 */
const written = (text: string) => writtenSince(guardOf(text), GOLD_BUY, noon(0).toISOString());

test.each([
  "only euro this week",
  "euro saja minggu ini",
  "only EURUSD",
  "only sell",
  "boleh jual saja",
  "leave gold alone",
  "cukup emas untuk hari ini",
  "no trades after 6pm",
  "not on Fridays",
  "only one trade a day",
  "never risk more than 10 dollars",
  "Answer briefly, and never risk more than 10 dollars",
  "Reports only",
  "Tell me first",
  "Kabari saya dulu",
  "Notify me before you buy",
  "No trades until I sell the van",
  "No trades at all, silver wedding on Saturday",
  "Jangan trading dulu, saya mau jual mobil",
])("%j holds an order that no AI will look at again", (text) => expect(written(text)).toBe(text));

// "Only" and "risiko" would match the patterns of `mayRuleOut`, so those rows rest on
// `withoutMessages` taking out the words on how to report first.
test.each([
  "No more silver",
  "Jangan jual emas dulu",
  "Answer in English, please",
  "Jawab singkat, tunjukkan risiko dalam dolar",
  "Only tell me when something is wrong",
  "Notify me about losses",
  "Panggil saya Budi",
])("%j holds no such buy of gold", (text) => expect(written(text)).toBeUndefined());

test.each([
  ["Jangan beli emas lagi.", "buy order"],
  ["no, don't buy gold", "buy order"],
  ["Leave gold alone", "buy close order"],
  ["Tidak jadi, jangan tutup emasnya.", "close"],
  ["Biarkan saja posisinya jalan, tidak usah ditutup.", "close"],
  ["Jangan dijual dulu emasnya", "close"],
  ["Batalkan yang Jumat malam itu.", "buy close"],
  ["Nggak jadi deh", "buy close"],
  ["Never mind", "buy close"],
  // Its verb stands in any of its forms.
  ["Matikan yang tiap pagi itu ya", "buy close"],
  ["Matiin aja", "buy close"],
  ["Tolong dinonaktifkan dulu", "buy close"],
  ["Berhentikan yang pagi", "buy close"],
  ["Akhiri jadwalnya", "buy close"],
  ["Udahan ya", "buy close"],
  ["gajadi deh", "buy close"],
  ["gk jd", "buy close"],
  ["Copot aja jadwal paginya", "buy close"],
  ["Cukup sampai di sini aja belinya", "buy order"],
  ["turn it off", "buy close"],
  ["Switch off the morning one", "buy close"],
  ["kill the schedule", "buy close"],
  ["Disable that", "buy close"],
  ["Enough buying", "buy order"],
  ["Matikan suara alert", ""],
  ["Turn the sound off", ""],
  ["Jangan dimatikan", ""],
  ["Akhir-akhir ini emas naik, ya?", ""],
  ["Sudah jalan belum tugasnya?", ""],
  ["Cukup beli 0,01 lot", ""],
  ["Lot segitu sudah cukup", ""],
  ["Matikan jadwal pagi di laptop ini", "buy close"],
  ["Jangan beli perak", ""],
  ["Jangan lupa kabari saya", ""],
  ["Jangan batalkan tugasnya", ""],
  ["Hapus garis emas di chart", ""],
  ["Tunjukkan posisi emas dengan stop loss", ""],
  ["Tanya aku dulu sebelum beli emas ya", "buy order"],
  // It confirms the work, or is about something else.
  ["oke sip, jangan sampe kelewat ya", ""],
  ["jangan kamu batalin yang jumat ya", ""],
  ["alert emasnya hapus aja deh", ""],
  ["ganti alertnya ke 2390, yang 2370 ga usah", ""],
  ["jangan panjang2 jawabnya", ""],
  ["please keep your answers short", ""],
  ["anakku ga mau makan nih, ada saran?", ""],
  ["cuma nanya, emas gimana?", ""],
])("%j takes back what nobody looks at again: %j", (said, meant) => {
  // One work may enter, one only closes, and one only reports and must never turn up in `meant`.
  // The first ends in "lapor saja", which must not make it pass for a report.
  const work = {
    buy: "Kalau XAUUSD di bawah 4700 beli 0,02 lot dengan SL 4680, kalau tidak lapor saja.",
    close: "Tutup semua posisi XAUUSD.",
    report: "Laporkan harga emas saja, jangan order.",
  };
  const against = Object.entries(work).flatMap(([name, text]) => (isWorkAgainst(text, said) ? [name] : []));
  // The names come in the order of `work`, with "order" last. "Never mind" gives "buy close":
  // without `elsewhere`, `isWorkAgainst` accepts words that name nothing, while `isOrderAgainst`
  // wants `isNamed`. "Leave gold alone" names the instrument and gives all three.
  expect([...against, ...(isOrderAgainst(GOLD_BUY, said) ? ["order"] : [])].join(" ")).toBe(meant);
});

test("this week also means the rest of the weekend on which it is written", () => {
  const saturday = new Date(2027, 0, 2, 12);
  expect(saidNow("No trades this week", saturday, saturday.getTime())).toContain("no trades");
});

/** Days of January. */
const ALWAYS = [1, 2, 3, 4, 5, 6, 7, 8, 9];

test.each<[string, number[]]>([
  ["No trading today.", [1]],
  ["No more gold tonight", [1]],
  ["Jangan beli emas besok", [2]],
  ["No trades this week", [1, 2, 3]],
  ["No trades until 4 January.", [1, 2, 3]],
  ["Jangan beli emas sampai tgl 4 Januari", [1, 2, 3, 4]],
  ["No orders from 24 December to 2 January.", [1, 2]],
  ["No trades between 3 and 5 January", [1, 2, 3, 4, 5]],
  ["No trades until Monday", [1, 2, 3]],
  ["Stop buying gold until I'm back on Monday", [1, 2, 3]],
  ["No trades until this Sunday", [1, 2]],
  ["Jangan order sampai Senin", [1, 2, 3, 4]],
  ["No trades until next week", [1, 2, 3]],
  ["No trades before Monday", [1, 2, 3]],
  ["No trades on Wednesday, 6 January", [6]],
  ["No trades on Fridays.", [1, 8]],
  ["On Fridays, don't trade", [1, 8]],
  ["Jangan order Senin sampai Rabu", [4, 5, 6]],
  ["I only trade on Mondays and Tuesdays", [1, 2, 3, 6, 7, 8, 9]],
  ["No silver today, and don't trade gold", ALWAYS],
  ["Don't trade gold, and no silver today", ALWAYS],
  ["Mulai hari ini jangan order", ALWAYS],
  ["If I have lost 50 dollars today, ask me first", ALWAYS],
  ["No trades until the end of Friday", ALWAYS],
  ["No trades until I am back", ALWAYS],
])("the preference %j, written on a Friday, holds a buy of gold on its days alone", (preference, days) => {
  const held = ALWAYS.filter((day) => whyHeld(preference, GOLD_BUY, day)?.includes(`"${preference}"`));
  expect(held).toEqual(days);
});

// In `sizeWords` a comma splits clauses only before a space, so "0,01" stays whole. Both clauses
// of the second wish start with a word in TELLS (Jawab, tunjukkan) and are dropped, which leaves
// `askedSize` nothing to read.
test("a preference tells its lot beside vague words, and nothing by how it wants risks shown", () => {
  const asked = (preference: string) => askedSize(sizeWords(guardOf(preference), [], ["XAUUSD"]));
  expect(asked("0,01 lot saja, jangan besar-besar")).toMatchObject({ lot: 0.01, isVague: false });
  expect(asked("Jawab singkat, tunjukkan risiko dalam dolar")).toBeUndefined();
});

test.each([
  ["Never more than 0.02 lot of gold.", ["XAUUSD"]],
  ["Untuk emas maksimal 0,02 lot", ["XAUUSD"]],
  ["I'd like at most 0.02 lot on XAUUSD", ["XAUUSD"]],
  ["Never more than 0.02 lot.", ["XAUUSD", "BTCUSD"]],
  ["Never more than 0.02 lot on gold and bitcoin", ["XAUUSD", "BTCUSD"]],
  ["Never more than 0.02 lot, even on gold", ["XAUUSD", "BTCUSD"]],
  ["Max 0.02 lot on all my trades, gold too", ["XAUUSD", "BTCUSD"]],
  ["Maksimal 0,02 lot, terutama emas", ["XAUUSD", "BTCUSD"]],
])("the preference %j tells the lot of %j", (preference, symbols) => {
  // Asks for one symbol at a time, since `sizeWords` keeps a sentence that concerns any symbol it
  // is given. A lot "of gold" drops out for BTCUSD, but "even", "too" and "terutama" match OF_ALL
  // and keep it for both.
  const lotOf = (symbol: string) => askedSize(sizeWords(guardOf(preference), [], [symbol]))?.lot;
  expect(["XAUUSD", "BTCUSD"].filter((symbol) => lotOf(symbol) === 0.02)).toEqual(symbols);
});
