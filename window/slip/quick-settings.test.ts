/*
 * Checks which quick settings are saved freely, which need the PIN, and which account they count
 * for. The window's API is mocked, so a save shows only as a call of saveSettings. The account
 * key, the PIN asker and the held presses are module state that no hook resets: what one test sets
 * is still there in the next.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { IpcResult } from "../../shared/result.ts";
import type { SettingsView } from "../../shared/settings.ts";
import { windowApi } from "../base/api.ts";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { holdPresses } from "../base/state/held-presses.ts";
import { setPinAsker } from "../pin/state.ts";
import {
  closesAtOnce,
  quickOrderPatch,
  saveQuickChoice,
  saveQuickOrderSettings,
  sendsAtOnce,
} from "./quick-settings.ts";

/**
 * A PIN that is set, not yet granted and asked for risk settings, so that the asker of each test
 * decides.
 */
const pin = { set: true, locked: false, granted: false, cfg: { ask: { risk: true } } };
// Vitest lifts this above the imports. The factory may therefore use pin only inside a function
// that is called later; read directly, it wouldn't be initialised yet.
vi.mock("../base/api.ts", () => ({
  windowApi: {
    saveSettings: vi.fn(async (): Promise<IpcResult<SettingsView>> => ({ ok: true })),
    pinState: async () => pin,
    onPin() {},
    onStatus() {},
  },
}));
// Clears the calls, which the tests count, and keeps the default answer. Without void the hook
// would return the mock, and Vitest would call that function as a cleanup.
beforeEach(() => void vi.mocked(windowApi.saveSettings).mockClear());

test("choosing a quick mode settles both settings behind it, and that it was chosen", () => {
  expect(quickOrderPatch({ mode: "slip" })).toEqual({ quickBeast: false, oneClick: false, beastSeen: true });
  expect(quickOrderPatch({ limit: 20, ageSec: 5 })).toEqual({ beastLimit: 20, beastAgeSec: 5 });
});

test("a click sends at once where that was chosen, on whichever account", () => {
  const asked = { instantClose: false, instantCloseAll: false, instantCloseEvery: false };
  const beast = { quickBeast: true, oneClick: false, beastSeen: true, ...asked };
  const one = { ...beast, quickBeast: false, oneClick: true, instantCloseEvery: true };
  // The active account's settings lie in the view itself, those of others here by account. "asks"
  // has beast mode that wasn't seen yet, and "new" has no entry: neither sends at once.
  const quickElsewhere = { one, asks: { ...beast, beastSeen: false } };
  const view = { ...beast, quickAccount: "active", quickElsewhere } as Partial<SettingsView> as SettingsView;
  const accounts = ["active", "one", "asks", "new"];
  expect(accounts.map((account) => sendsAtOnce(view, account))).toEqual(["beast", "one", undefined, undefined]);
  expect(accounts.map((account) => closesAtOnce(view, account))).toEqual([[], ["TUTUP SEMUA"], [], []]);
});

test("where the PIN guards the limits, a press that asks less is chosen with it, for the account it was chosen on", async () => {
  setPinAsker(async () => false);
  const refused = "Masukkan PIN untuk mengubah Order dan risiko.";
  expect(await saveQuickOrderSettings({ mode: "one" })).toBe(refused);
  expect(await saveQuickOrderSettings({ limit: 1000 })).toBe(refused);
  expect(await saveQuickChoice({ instantClose: true })).toMatchObject({ ok: false });
  expect(windowApi.saveSettings).not.toHaveBeenCalled();
  expect(await saveQuickOrderSettings({ mode: "slip", limit: 20 })).toBeUndefined();
  setCurrentAccountKey("a");
  // The account changes while the PIN is being asked. The save must still name "a", where the
  // choice was made.
  setPinAsker(async () => {
    setCurrentAccountKey("b");
    return true;
  });
  expect(await saveQuickOrderSettings({ mode: "beast" })).toBeUndefined();
  expect(windowApi.saveSettings).toHaveBeenLastCalledWith(expect.objectContaining({ quickAccount: "a" }), undefined);
});

// The last column lists the modes that are saved although the asker says no. Beast that wasn't
// seen still asks, so even one click asks less than it does and needs the PIN.
test.each([
  ["beast", { quickBeast: true, oneClick: false, beastSeen: true }, ["slip", "one"]],
  ["beast that still asks", { quickBeast: true, oneClick: false, beastSeen: false }, ["slip"]],
  ["one click", { quickBeast: false, oneClick: true, beastSeen: true }, ["slip"]],
])("after %s, only what asks more needs no PIN", async (_, chosen, free) => {
  setCurrentAccountKey("a");
  setPinAsker(async () => true);
  const view = { ...chosen, quickAccount: "a", quickElsewhere: {} } as Partial<SettingsView> as SettingsView;
  // The answer to this empty save brings the view that later choices are compared with. The saves
  // in the loop answer without data, so the row's mode stays the measure for all three.
  vi.mocked(windowApi.saveSettings).mockResolvedValueOnce({ ok: true, data: view });
  await saveQuickChoice({});
  setPinAsker(async () => false);
  const saved = [];
  for (const mode of ["slip", "one", "beast"] as const) if (!(await saveQuickOrderSettings({ mode }))) saved.push(mode);
  expect(saved).toEqual(free);
});

test("right after a change of the account only what asks again can be chosen", async () => {
  // The asker still says no from the test before, yet the message is about the account: the held
  // press is what refuses here.
  holdPresses("account");
  expect(await saveQuickOrderSettings({ mode: "beast" })).toContain("Akun aktif berganti saat Anda mengklik.");
  expect(await saveQuickChoice({ instantClose: true })).toMatchObject({ ok: false });
  expect(windowApi.saveSettings).not.toHaveBeenCalled();
  expect(await saveQuickOrderSettings({ mode: "slip" })).toBeUndefined();
  expect(await saveQuickChoice({ instantClose: false })).toEqual({ ok: true });
  // Just the two choices that ask again got through to the API.
  expect(windowApi.saveSettings).toHaveBeenCalledTimes(2);
});
