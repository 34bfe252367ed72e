import { resolveSymbol } from "../../broker/symbol-names.ts";
import { theCall } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { SCAN_PARALLEL } from "./pick-symbols.ts";
import { pool } from "./rows.ts";

interface Change {
  name: string;
  symbols: readonly string[];
  /** What the list held when this was decided. */
  was?: readonly string[];
}

const keyOf = (rt: Runtime, name: string) => `${rt.account().key} ${name.trim().toLowerCase()}`;

/** The client reads this in its answer. */
export function noteRead<List extends { name: string; symbols: readonly string[] }>(rt: Runtime, list: List): List {
  const { thread } = theCall();
  if (thread) {
    thread.lists ??= new Map();
    thread.lists.set(keyOf(rt, list.name), list.symbols);
  }
  return list;
}

export const forgetList = (rt: Runtime, name: string) => theCall().thread?.lists?.delete(keyOf(rt, name));

/** What the list held when its caller read it, or holds now, if they haven't. */
const lastRead = (rt: Runtime, name: string): readonly string[] =>
  theCall().thread?.lists?.get(keyOf(rt, name)) ?? rt.watchlists.get(name)?.symbols ?? [];

/** What somebody makes of the list that they read as `was`, with what others have made of it since. */
function merged(was: readonly string[], given: readonly string[], now: readonly string[]): readonly string[] {
  if (String(now) === String(was)) return given;
  const common = (one: readonly string[], other: readonly string[]) =>
    String(one.filter((symbol) => other.includes(symbol)));
  // Whoever has put the list into another order gives the order.
  const [first, last] = common(was, given) === common(given, was) ? [now, given] : [given, now];
  const stays = (symbol: string) => !was.includes(symbol) || (given.includes(symbol) && now.includes(symbol));
  return [...new Set([...first, ...last])].filter(stays);
}

/** A change of a list under the account's own names. `result` is what it makes of the list as others have left it by then. */
export async function whatBecomes(rt: Runtime, { name, symbols, was = lastRead(rt, name) }: Change) {
  const { broker } = rt.account();
  const held = () => rt.watchlists.get(name)?.symbols ?? [];
  const texts = [...new Set([...symbols, ...was, ...held()])];
  const names = await pool(texts, SCAN_PARALLEL, (text) => resolveSymbol(broker, text));
  const own = (some: readonly string[]) => some.map((text) => names[texts.indexOf(text)] ?? text);
  const given = own(symbols);
  return { given, was, result: () => merged(own(was), given, own(held())) };
}
