/*
 * Runs `WatchlistSession` on fake storage, with a call function whose promises stay open until the
 * test answers them. That lets each test choose the order in which changes, answers and newly
 * heard lists meet. `begin` sets up the session and selects the first saved list; the tests then
 * check what is shown, what was sent and which filters remain.
 */
import { expect, test } from "vitest";
import type { IpcResult } from "../../shared/result.ts";
import { typedCalls } from "../base/data/tools.ts";
import { fakeStorage } from "../base/state/testing.ts";
import { shownWatchlist } from "../symbols/active-watchlist.ts";
import type { WatchFilter } from "./filters.ts";
import { filtersOf, MARKET_WATCH_KEY, setFilters, storedFilters } from "./prefs.ts";
import { type ListNameForm, listNamed, WatchlistSession } from "./session.ts";

const FILTERS: WatchFilter[] = [{ field: "rsi", op: "lt", value: 30 }];
const FOREX = { name: "Forex", symbols: ["EURUSDm", "GBPUSDm"] };
/**
 * `numbered(3)` is N0, N1, N2.
 */
const numbered = (length: number) => Array.from({ length }, (_, i) => `N${i}`);

/**
 * `saved` needs at least one list, since the first is selected.
 */
function begin(saved = [FOREX]) {
  fakeStorage();
  const calls: { args: object; answer(result: IpcResult): void }[] = [];
  const call = typedCalls((_name, args) => new Promise((answer) => calls.push({ args, answer })));
  const session = new WatchlistSession("k", call, () => {});
  session.heard(saved);
  session.select(saved[0].name);
  // Sets the form directly, past `openForm`, so a name reaches `submitForm` untrimmed and uncut.
  const submit = (form: ListNameForm) => {
    session.state.patch({ form });
    return session.submitForm(["XAUUSD"]);
  };
  const shown = () => listNamed(session.state.get(), shownWatchlist("k").get());
  return { session, calls, submit, shown, message: () => session.state.get().message?.text };
}

test("changes build on each other at once, outlast an older reading, and fall back when one fails", async () => {
  const { session, calls, shown, message } = begin();
  const added = session.add("USDJPY");
  const removed = session.remove("EURUSDm");
  // `was` already has USDJPY, though no answer has come: the second change is built on the list as
  // shown, so the difference sent is just the removal of EURUSDm.
  expect(calls[1].args).toEqual({
    account: "k",
    name: "Forex",
    symbols: ["GBPUSDm", "USDJPY"],
    was: [...FOREX.symbols, "USDJPY"],
  });
  // The answer carries the broker's name, USDJPYm. It must not show yet, because the removal is
  // still in flight and its list is newer.
  const first = { name: "Forex", symbols: [...FOREX.symbols, "USDJPYm"] };
  calls[0].answer({ ok: true, data: first });
  await added;
  session.heard([first]);
  expect(shown()?.symbols).toEqual(["GBPUSDm", "USDJPY"]);
  // The failure drops the optimistic list, so the last heard one, `first`, shows again.
  calls[1].answer({ ok: false, error: "disk full" });
  await removed;
  expect([shown(), message()]).toEqual([first, "Tidak tersimpan: disk full"]);
});

test("what would be refused, or would overwrite another list, is not sent", async () => {
  const full = { name: "Full", symbols: numbered(30) };
  // One list and 19 more make 20, the most allowed. The name is checked before the count, so "
  // full ", trimmed and compared without case, gets the message about names.
  const { session, calls, submit, message } = begin([full, ...numbered(19).map((name) => ({ name, symbols: ["A"] }))]);
  await submit({ mode: "new", name: " full " });
  expect(message()).toBe('Nama "full" sudah dipakai watchlist lain.');
  await submit({ mode: "copy", name: "More" });
  expect(message()).toBe("Paling banyak 20 watchlist per akun. Hapus satu dulu.");
  await session.add("B");
  expect(message()).toBe("Satu watchlist memuat paling banyak 30 simbol.");
  // N0 has a single symbol, and removing the last one is ignored without a message.
  session.select("N0");
  await session.remove("A");
  expect(calls).toEqual([]);
});

// "forex" differs from the old name just in case, which passes because the list being renamed is
// left out of the clash check. "__proto__" shows that filters are kept as plain entries under any
// name.
test.each(["forex", "__proto__"])("filters follow a list to the name %s, and go with it", async (name) => {
  const { session, calls, submit, shown } = begin();
  setFilters("k", "Forex", FILTERS);
  const renamed = submit({ mode: "rename", name });
  // The push comes before the answer.
  session.heard([{ ...FOREX, name }]);
  // The push found no list called Forex, but with a call in flight it left the filters alone, so
  // the rename can still move them.
  calls[0].answer({ ok: true, data: { ...FOREX, name } });
  await renamed;
  expect(shown()?.name).toBe(name);
  expect(Object.entries(storedFilters("k").get())).toEqual([[name, FILTERS]]);

  const deleted = session.deleteShown();
  calls[1].answer({ ok: true, data: { removed: true } });
  await deleted;
  expect(shownWatchlist("k").get()).toBe(MARKET_WATCH_KEY);
  expect(filtersOf(storedFilters("k").get(), name)).toEqual([]);
});

test("a list that was deleted elsewhere takes its filters along", () => {
  const { session, shown } = begin();
  // Market Watch is no saved list either, yet its filters must survive: its key is exempt from the
  // clearing.
  for (const list of ["Forex", MARKET_WATCH_KEY]) setFilters("k", list, FILTERS);
  session.heard([]);
  expect(shown()).toBeUndefined();
  expect(Object.keys(storedFilters("k").get())).toEqual([MARKET_WATCH_KEY]);
});
