import { setImmediate as nextTurn } from "node:timers/promises";
import type { Line } from "./line-reader.ts";

/** A command's parameters; one without a value is not sent. */
export type BridgeParams = Readonly<Record<string, string | number | null | undefined>>;

type JsonObject = Record<string, unknown>;

export function encodeParams(cmd: string, params: BridgeParams): string {
  return Object.entries(params)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => {
      if (typeof value === "number" && !Number.isFinite(value)) {
        throw new Error(`'${name}' of '${cmd}' is not a number; nothing was sent`);
      }
      return `${name}=${typeof value === "number" ? decimal(value) : sanitize(String(value))}`;
    })
    .join(";");
}

/** Takes out what would end the line, the parameter or its name. */
function sanitize(text: string): string {
  return text.replace(/[\t\n\r;=]/g, "");
}

/** Never "1e-7": the expert would read that as a price of 1. */
function decimal(value: number): string {
  const text = String(value);
  return text.includes("e-") ? value.toFixed(20).replace(/\.?0+$/, "") : text;
}

/** Splits a line at its first TAB. */
export function splitHead([first, ...rest]: Line): { head: string; payload: Line } {
  const tab = first.indexOf("\t");
  return tab === -1
    ? { head: first, payload: [""] }
    : { head: first.slice(0, tab), payload: [first.slice(tab + 1), ...rest] };
}

/** The object that a pushed event carries; an unreadable payload is kept as `raw`. */
export function readEvent(payload: string): JsonObject {
  try {
    const event: unknown = JSON.parse(payload);
    if (isObject(event)) return event;
  } catch {
    // kept as it came
  }
  return { raw: payload };
}

/** Answers a reply's data, or fails with the expert's own words. */
export async function readReply(cmd: string, payload: Line): Promise<unknown> {
  let reply: unknown;
  try {
    reply = payload.length === 1 ? JSON.parse(payload[0]) : await parseBlocks(payload);
  } catch {
    // told below
  }
  if (!isObject(reply)) throw new Error(`Invalid JSON from bridge for '${cmd}': ${payload[0].slice(0, 200)}`);
  if (reply.ok === false) {
    throw new Error(typeof reply.error === "string" && reply.error ? reply.error : `bridge error for '${cmd}'`);
  }
  return reply.data;
}

function isObject(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/**
 * A long reply is nearly always one list of flat records (deals, candles, symbols). Such a list is parsed a block at
 * a time, and the event loop serves the other terminals in between. Everything else is parsed whole.
 */
async function parseBlocks(blocks: Line): Promise<unknown> {
  const opening = /^\s*\{\s*"ok"\s*:\s*true\s*,\s*"data"\s*:\s*\[\s*(?=\{)/.exec(blocks[0])?.[0];
  if (opening === undefined) return JSON.parse(blocks.join(""));

  const parts: unknown[][] = [];
  let rest = blocks[0].slice(opening.length);
  for (const block of blocks.slice(1)) {
    const cut = rest.lastIndexOf("},{");
    const part = cut === -1 ? undefined : parseList(rest.slice(0, cut + 1));
    if (!part) return JSON.parse(blocks.join(""));
    parts.push(part);
    rest = rest.slice(cut + 2) + block;
    await nextTurn();
  }
  const reply = JSON.parse(opening + rest);
  return { ...reply, data: [...parts, reply.data].flat() };
}

/**
 * Nothing when the cut fell inside a record or a text: from the start of a record on, only whole records make a list.
 */
function parseList(records: string): unknown[] | undefined {
  try {
    return JSON.parse(`[${records}]`);
  } catch {
    return undefined;
  }
}
