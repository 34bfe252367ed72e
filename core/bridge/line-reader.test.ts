/*
 * Feeds text through a LineReader in pieces of a chosen size and checks that the lines don't
 * depend on where the cuts fall. Lines from 64 Ki characters on may be parsed as a list while they
 * arrive, so the long replies here are made larger than that and then read through readReply.
 */
import { expect, test } from "vitest";
import { type Line, LineReader } from "./line-reader.ts";
import { readReply } from "./wire.ts";

function receive(text: string, piece = 65_536): Line[] {
  const reader = new LineReader();
  const lines: Line[] = [];
  for (let at = 0; at < text.length; at += piece) lines.push(...reader.push(text.slice(at, at + piece)));
  return lines;
}

test("lines come out whole wherever the stream was cut", () => {
  const text = "HB\t1\t0\r\n\n\r\nLOG\tÄ ; \r x\nalone\nunfinished";
  for (let piece = 1; piece <= text.length; piece++) {
    expect(receive(text, piece)).toEqual([
      { head: "HB", payload: "1\t0" },
      { head: "LOG", payload: "Ä ; \r x" },
      { head: "alone", payload: "" },
    ]);
  }
});

const deals = Array.from({ length: 2000 }, (_, ticket) => ({
  ticket,
  symbol: "XAUUSD",
  profit: -1.5,
  "a,b": [{}, []],
}));
/**
 * Brackets, commas, quotes and backslashes inside a text mustn't count as structure, and the
 * nested lists put real commas deeper than those between two items.
 */
const tricky = deals.map((deal) => ({ ...deal, comment: '\\"},{["\\', legs: [[1, 2], { a: ",", b: "]" }] }));

test.each<[string, unknown]>([
  ["records", { ok: true, data: deals }],
  ["texts that look like the end of a record", { ok: true, data: tricky }],
  ["numbers", { ok: true, data: Array.from({ length: 30_000 }, (_, i) => i) }],
  ["one record", { ok: true, data: { deals } }],
  ["more lists after the list", { ok: true, data: deals, note: [deals, "x"] }],
])("a long reply reads like a short one: %s", (_, reply) => {
  // With 1,000,000 the whole line comes in one piece; with 999 a list is parsed over many pushes.
  for (const piece of [999, 65_536, 1_000_000]) {
    const [line] = receive(`12\t${JSON.stringify(reply)}\r\n`, piece);
    expect(line.head).toBe("12");
    expect(readReply("history", line)).toEqual((reply as { data: unknown }).data);
  }
});

test.each([
  ["breaks off", (text: string) => text.slice(0, -3)],
  ["breaks in the middle", (text: string) => `${text.slice(0, 80_000)}}${text.slice(80_001)}`],
  ["lacks a record", (text: string) => text.replaceAll("},{", "},,{")],
])("a long reply that %s fails like a short one", (_, damage) => {
  const text = damage(JSON.stringify({ ok: true, data: deals }));
  const [line] = receive(`12\t${text}\n`, 999);
  expect(() => readReply("history", line)).toThrow(`Invalid JSON from bridge for 'history': ${text.slice(0, 200)}`);
});

test.each([
  ['12\t{"ok":true,"data":[', 64],
  ['12\t{"ok":true,"text":[', 16],
])("a line that begins with %s may grow to %i Mi characters", (opening, limit) => {
  const reader = new LineReader();
  reader.push(opening);
  // Two quotes, a comma and the x's make exactly 1 Mi characters. With the opening on top, the
  // 64th item passes the 64 Mi of a list; "text" starts no such list, so there the 16th is too
  // much.
  const item = `"${"x".repeat(1024 * 1024 - 3)}",`;
  let pieces = 0;
  for (; !reader.overlong; pieces++) reader.push(item);
  expect(pieces).toBe(limit);
});
