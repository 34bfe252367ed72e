import { expect, test, vi } from "vitest";
import { windowApi } from "../base/api.ts";
import { holdPresses } from "../base/state/held-presses.ts";
import { quickOrderPatch, saveQuickChoice, saveQuickOrderSettings } from "./quick-settings.ts";

vi.mock("../base/api.ts", () => ({ windowApi: { saveSettings: vi.fn(async () => ({ ok: true })) } }));

test("choosing a quick mode settles both settings behind it, and that it was chosen", () => {
  expect(quickOrderPatch({ mode: "slip" })).toEqual({ quickBeast: false, oneClick: false, beastSeen: true });
  expect(quickOrderPatch({ limit: 20, ageSec: 5 })).toEqual({ beastLimit: 20, beastAgeSec: 5 });
});

test("right after a change of the account only what asks again can be chosen", async () => {
  holdPresses("account");
  expect(await saveQuickOrderSettings({ mode: "beast" })).toContain("Akun aktif baru berganti.");
  expect(await saveQuickChoice({ instantClose: true })).toMatchObject({ ok: false });
  expect(windowApi.saveSettings).not.toHaveBeenCalled();
  expect(await saveQuickOrderSettings({ mode: "slip" })).toBeUndefined();
  expect(await saveQuickChoice({ instantClose: false })).toEqual({ ok: true });
  expect(windowApi.saveSettings).toHaveBeenCalledTimes(2);
});
