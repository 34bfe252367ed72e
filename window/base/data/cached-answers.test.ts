/*
 * Runs `cachedToolQuery` under real query observers, with a mocked tool channel, faked time and a
 * storage map that tests can fill and read. `visit` plays a screen that opens and may leave again.
 * The cases follow an answer from storage to the screen, from the tool back into storage, and out
 * again when it is outdated or pushed out.
 */
import { QueryObserver } from "@tanstack/react-query";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { z } from "zod";
import type { IpcResult } from "../../../shared/result.ts";
import { CACHE_KEY } from "../state/storage.ts";
import { stored } from "../state/stored.ts";
import { fakeStorage } from "../state/testing.ts";
import { cachedToolQuery, outdateAnswers, readCachedQuery, writeCachedQuery } from "./cached-answers.ts";
import { queries } from "./questions.ts";

const tool = vi.hoisted(() => {
  // Without a window, nothing is asked by a timer.
  vi.stubGlobal("window", {});
  return vi.fn<(name: string, args: object) => Promise<IpcResult>>();
});
vi.mock("../api.ts", () => ({ windowApi: { tool } }));

let texts: Map<string, string>;
beforeEach(() => {
  vi.useFakeTimers();
  texts = fakeStorage();
  tool.mockReset().mockResolvedValue({ ok: true, data: { profit: 2 } });
});
afterEach(() => {
  // The `memory` map of the cache isn't emptied by this and outlives each test, so a case needs a
  // key of its own or must overwrite what an earlier one left.
  queries.clear();
  vi.useRealTimers();
});

function visit(account: string, enabled = true) {
  const screen = new QueryObserver(queries, cachedToolQuery({ name: "figures", args: "{}", account }, enabled));
  const leave = screen.subscribe(() => {});
  return { screen, leave };
}

const shortHistory = { why: [{ code: "history_incomplete" }] };
// The stale time is 300,001 ms, so at age 300,000 one millisecond is left and at 300,001 none; an
// incomplete history has a stale time of 0 and is asked again even at 1 ms.
test.each([
  { age: 300_000, enabled: true, calls: 0 },
  { age: 300_001, enabled: true, calls: 1 },
  { age: 300_001, enabled: false, calls: 0 },
  { age: 1, enabled: true, calls: 1, ...shortHistory },
])("a stored answer of $age ms shows at once; enabled $enabled, it is asked $calls times", async (row) => {
  const { age, enabled, calls, ...rest } = row;
  const account = `${age} ${enabled}`;
  texts.set(
    CACHE_KEY,
    JSON.stringify({ [`${account}|figures|{}`]: { data: { profit: 1, ...rest }, at: Date.now() - age } }),
  );
  const { screen } = visit(account, enabled);
  expect(screen.getCurrentResult().data).toEqual({ profit: 1, ...rest });
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(tool).toHaveBeenCalledTimes(calls);
});

test("an answer that lacks candles is soon asked again, until it is whole", async () => {
  tool.mockResolvedValueOnce({ ok: true, data: { unread_symbols: ["XAUUSD"] } });
  const { screen } = visit("loading");
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(tool).toHaveBeenCalledTimes(2);
  expect(screen.getCurrentResult().data).toEqual({ profit: 2 });
});

test("an answer that comes after leaving is kept for its own account, and outlasts a failure", async () => {
  texts.set(CACHE_KEY, "{broken");
  // Leaving doesn't stop the call, and `queryFn` writes the answer itself, so it is kept though no
  // observer is left.
  visit("a").leave();
  await vi.advanceTimersByTimeAsync(10);
  expect(tool).toHaveBeenCalledExactlyOnceWith("figures", { account: "a" });
  expect(visit("b", false).screen.getCurrentResult().data).toBeUndefined();

  tool.mockResolvedValue({ ok: false, error: "gone" });
  expect(await visit("a").screen.refetch()).toMatchObject({ data: { profit: 2 }, error: { message: "gone" } });
  expect(readCachedQuery("a|figures|{}")?.data).toEqual({ profit: 2 });
});

test("what was kept before a reload still shows, but no longer stands for the present balance, also after a restart", () => {
  writeCachedQuery("a|figures|{}", { data: { profit: 1 }, at: 5, balance: "a 100" });
  outdateAnswers();
  const outdated = { data: { profit: 1 }, at: 5 };
  // Strict equality also refuses a `balance` key that is present but undefined.
  expect(readCachedQuery("a|figures|{}")).toStrictEqual(outdated);
  expect(JSON.parse(texts.get(CACHE_KEY) ?? "")["a|figures|{}"]).toStrictEqual(outdated);
});

test("the newest forty are stored, and all of them go when something else needs the room", () => {
  // Of these 41 entries, `k0` is the oldest and drops out of storage, but it stays in memory,
  // where the last line still finds it.
  for (let at = 0; at <= 40; at++) writeCachedQuery(`k${at}`, { data: {}, at });
  const keys = Object.keys(JSON.parse(texts.get(CACHE_KEY) ?? ""));
  expect([keys.length, keys.includes("k0")]).toEqual([40, false]);

  localStorage.setItem = (key, text) => {
    // Writing works once the cache's key is gone, so the note can be stored if the cache is
    // removed first.
    if (texts.has(CACHE_KEY)) throw new Error("full");
    texts.set(key, text);
  };
  expect(stored("zuv.note", z.string(), "").set("mine")).toBe(true);
  expect([...texts]).toEqual([["zuv.note", "mine"]]);
  expect(readCachedQuery("k0")).toEqual({ data: {}, at: 0 });
});
