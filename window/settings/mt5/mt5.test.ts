/*
 * Tests two things around a restart of the terminal: which wishes still wait for it, and what the
 * user is told is at stake. The tool call is replaced by a mock, so each case decides what the
 * account and its watches answer.
 */
import { expect, test, vi } from "vitest";
import type { Mt5ConfigValues } from "../../../shared/mt5.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { pendingChanges, pendingLines } from "./pending.ts";
import { readAtStake, riskText } from "./risk.ts";

/**
 * Vitest moves `vi.mock` above the imports, so the mock it uses has to be hoisted as well, or it
 * wouldn't exist yet.
 */
const tool = vi.hoisted(() => vi.fn<(name: string) => Promise<IpcResult>>());
vi.mock("../../base/api.ts", () => ({ windowApi: { tool } }));

const now: Mt5ConfigValues = { algo: false, keepOnSwitch: true, webRequest: "listed", push: false, maxBars: 5000 };

test("only what differs from the terminal waits for a restart", () => {
  const wishes = { algo: true, keepOnSwitch: false, maxBars: 50000 } as const;
  expect(pendingLines(pendingChanges(wishes, now), now)).toEqual([
    "Algo Trading: dinyalakan",
    "Algo Trading mati saat ganti akun atau profil",
    "Riwayat candle per chart: 5.000 menjadi 50.000",
  ]);
  // The strict comparison also fails on keys that hold `undefined`, so a wish that is met or
  // absent must leave no key behind.
  expect(pendingChanges(wishes, { ...now, ...wishes })).toStrictEqual({});
  expect(pendingChanges({ algo: undefined, maxBars: undefined }, now)).toStrictEqual({});
});

const summary = (open_positions: number, pending_orders: number) => async () => ({
  ok: true as const,
  data: { open_positions, pending_orders },
});
/**
 * One watch per argument: `watches(true, false)` lists two, of which one is enabled.
 */
const watches =
  (...on: boolean[]) =>
  async () => ({ ok: true as const, data: { watches: on.map((enabled) => ({ enabled })) } });
const refused = async () => ({ ok: false as const, error: "timeout" });
/**
 * Rejects, whereas `refused` resolves to a failed answer. Both must end up as something that
 * couldn't be read.
 */
const broken = () => Promise.reject(new Error("the channel is closed"));

test.each([
  ["nothing at stake", true, summary(0, 0), watches(false), undefined],
  [
    "all three",
    true,
    summary(2, 1),
    watches(true, false),
    /punya 2 posisi terbuka, 1 order pending, 1 pantauan aktif\./,
  ],
  ["an account that doesn't answer", true, refused, watches(), /^Posisi dan order akun ini tidak terbaca/],
  ["watches that can't be read", true, summary(0, 0), broken, /^Pantauan akun ini tidak bisa dibaca/],
  ["one known, one not", true, broken, watches(true), /punya 1 pantauan aktif\..*tidak terbaca/],
  ["an expert that is away", false, summary(0, 0), watches(), /^Posisi dan order akun ini tidak terbaca/],
])("the risk of a restart: %s", async (_name, connected, account, listed, text) => {
  // Everything except `list_watches` gets the account's answer.
  tool.mockImplementation((name) => (name === "list_watches" ? listed() : account()));
  // An undefined `text` passes through `&&`, so that row expects no text at all.
  expect(riskText(await readAtStake(connected))).toEqual(text && expect.stringMatching(text));
});
