/*
 * Cuts text into pieces for LineReader and checks the lines that come out, then has readReply read
 * long ones. A reply of 20,000 deals spans several blocks, yet must give the same data or error as
 * a short one.
 */
import { expect, test } from "vitest";
import { type Line, LineReader } from "./line-reader.ts";
import { readReply, splitHead } from "./wire.ts";

function receive(text: string, piece = 65_536): Line[] {
  const reader = new LineReader();
  const lines: Line[] = [];
  for (let at = 0; at < text.length; at += piece) lines.push(...reader.push(text.slice(at, at + piece)));
  return lines;
}

test("lines come out whole wherever the stream was cut", () => {
  const text = "HB\t1\r\n\n\r\nLOG\tÄ ; \r x\n7\t{}\nunfinished";
  // With pieces of one character, a cut also falls between \r and \n. Blank lines are dropped, and
  // the tail without a line end is held back.
  for (let piece = 1; piece <= text.length; piece++) {
    expect(receive(text, piece).map((line) => line.join(""))).toEqual(["HB\t1", "LOG\tÄ ; \r x", "7\t{}"]);
  }
});

const deals = Array.from({ length: 20_000 }, (_, ticket) => ({ ticket, symbol: "XAUUSD", comment: "é", profit: -1.5 }));
/**
 * Inside a comment, },{ looks like the border between two records; splitting there would tear a
 * deal apart.
 */
const tricky = deals.map((deal) => ({ ...deal, comment: "},{", legs: [{ a: 1 }, { a: 2 }] }));

test.each([
  ["a list of records", { ok: true, data: deals }],
  ["texts and lists that look like a record's end", { ok: true, data: tricky }],
  ["a record", { ok: true, data: { deals } }],
  ["fields after the list", { ok: true, data: deals, note: "x".repeat(600_000) }],
])("a long reply of several blocks reads like a short one: %s", async (_, reply) => {
  const [line] = receive(`12\t${JSON.stringify(reply)}\r\n`);
  expect(line.length).toBeGreaterThan(1);
  const { head, payload } = splitHead(line);
  expect(head).toBe("12");
  expect(await readReply("history", payload)).toEqual(reply.data);
});

test("a long reply that breaks off late fails like a short one", async () => {
  // Drops the closing }]}, so the text stays well-formed until its last record.
  const text = JSON.stringify({ ok: true, data: deals }).slice(0, -3);
  const [line] = receive(`${text}\n`);
  await expect(readReply("history", line)).rejects.toThrow(
    `Invalid JSON from bridge for 'history': ${text.slice(0, 200)}`,
  );
});
