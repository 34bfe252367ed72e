/*
 * Runs sentences in English and Indonesian through both readers of a request: `wantsNoOrder` tells
 * whether all orders wait for the user, `askedSize` which sizes the words name. The two answers
 * have to agree. A clear threshold lets smaller orders go, while a doubtful one holds all of them
 * back and counts as vague.
 */
import { expect, test } from "vitest";
import { askedSize } from "./asked-size.ts";
import { wantsNoOrder } from "./no-order.ts";

const read = (words: string) => {
  // The first sentence asks for an order, so a wait can only come from the words behind it.
  // `askedSize` splits after a full stop and a space, which keeps them a sentence of their own.
  const request = `Buy gold on a dip. ${words}`;
  return { waits: wantsNoOrder(request), asked: askedSize(request) };
};

const USD_20 = { money: { USD: 20 } };

// `objectContaining` leaves room for `prices`, which is added where the amount may be a price too.
test.each([
  ["Ask me if it is more than 20 dollars.", USD_20],
  ["Ask me first if the risk is above $20.", USD_20],
  ["Ask me when more than 20 dollars are at risk.", USD_20],
  ["Ask me if it would lose more than 20 dollars.", USD_20],
  ["Ask me if it could lose 20 dollars", USD_20],
  ["Ask me first if it is twenty dollars or more", USD_20],
  ["Anything over $20, ask me.", USD_20],
  ["Over 20 dollars you ask me first.", USD_20],
  ["Check with me above 20 dollars.", USD_20],
  ["If the risk is above $20, ask me before you send it", USD_20],
  ["Trades over $20 need my approval", USD_20],
  ["No trades over $20 without asking me", USD_20],
  ["Never risk more than $20 without asking me", USD_20],
  ["Below 20 dollars go ahead, otherwise ask me", USD_20],
  ["You can buy up to 20 dollars without asking me", USD_20],
  ["Ask me above 0.05 lots, otherwise go ahead", { lot: 0.05 }],
  ["Ask me before opening anything bigger than 0.05 lots", { lot: 0.05 }],
  ["Ask me above 20 dollars or 0.05 lots", { ...USD_20, lot: 0.05 }],
  ["Ask me above 0.5%", { percent: 0.5 }],
  ["Tanya saya dulu kalau lebih dari 20 dolar", USD_20],
  ["Kalau risikonya di atas 20 dolar, tanya saya dulu", USD_20],
  ["Di atas $20 tanya dulu ya", USD_20],
  ["Kalau di atas 20 dolar konfirmasi dulu", USD_20],
  ["Di bawah 20 dolar langsung saja, selain itu tanya saya", USD_20],
  ["Jangan lebih dari 20 dolar tanpa izin saya", USD_20],
  ["Lebih dari 0,05 lot konfirmasi dulu ke saya", { lot: 0.05 }],
  ["Tanya dulu kalau ruginya bisa lebih dari 20 dolar, kalau kurang langsung saja", USD_20],
  ["Tanya dulu kalau ruginya bisa lebih dari 20 dolar, kalau kurang, tidak usah tanya", USD_20],
  ["Tanya dulu kalau ruginya bisa lebih dari 20 dolar, kalau tidak langsung saja", USD_20],
  ["Ask me above 20 dollars, if it is less, go ahead", USD_20],
  ["Minta izin saya kalau risikonya lebih dari 1%", { percent: 1 }],
])("%s: only larger orders wait", (words, size) =>
  expect(read(words)).toEqual({
    waits: false,
    asked: expect.objectContaining({ ...size, asksAbove: true, isVague: false }),
  }),
);

// An amount over which no clear condition stands yields an empty list of sizes, and that makes
// `askedSize` vague. "Ask me above 20 dollars and on Fridays" splits before "and"; the second
// clause says another time to ask, so the 20 is dropped as a threshold.
test.each([
  "Ask me if gold is above $2000",
  "If gold is above $2000, ask me",
  "Ask me if the spread is above 2 dollars",
  "Ask me if it moves more than 1%",
  "Tanya saya dulu kalau emas di atas 2000 dolar",
  "Ask me before news or above 20 dollars",
  "Ask me above 20 dollars and on Fridays",
  "Ask me before you buy, and close when it loses more than 20 dollars",
  "Ask me before you buy, if it loses more than 20 dollars, close it",
  "Ask me above 20 dollars, otherwise don't trade",
  "Ask me above 20 dollars, if it is less, don't trade",
  "Tanya dulu kalau lebih dari 20 dolar, kalau spread lebar",
  "Ask me before you trade gold, more than 20 dollars is too much",
  "Ask me before every order because I can lose more than 20 dollars",
  "Ask me if the spread is wide, above 20 dollars",
  "Ask me before news, above 20 dollars",
])("%s: all orders wait, whichever size they have", (words) =>
  expect(read(words)).toMatchObject({ waits: true, asked: { isVague: true } }),
);

// Only the wait is checked, since a limit such as "at most 20 dollars" doesn't say from where on
// to ask.
test.each([
  "Ask me before entering, risk at most 20 dollars",
  "Ask me first, never risk more than 20 dollars",
  "Buy with 0.01 lots, ask me before entering",
  "Analysis only, ask me above 20 dollars",
])("%s: no order is wanted, beside what it says of the size", (words) => expect(read(words).waits).toBe(true));
