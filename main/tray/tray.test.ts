/*
 * Checks trayMenu alone, with made-up views and actions, so no menu bar or running program is
 * needed. Labels are compared in Indonesian, separators left out.
 */
import { expect, test } from "vitest";
import type { MenuEntry } from "../../desktop/menu-bar.ts";
import { setLang } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import { type TrayActions, trayMenu } from "./tray.ts";

test("the menu tells the connection, and changes the account", () => {
  setLang("id");
  const said: string[] = [];
  // Holds `setActive` and nothing else. With `lock` undefined the entry for locking is missing
  // from the first menu, and appears in the second, which adds one.
  const actions = { setActive: (key: string) => said.push(key) } as unknown as TrayActions;
  const words = (menu: (MenuEntry | "separator")[]) =>
    menu.flatMap((entry) => (entry === "separator" ? [] : [[entry.label, entry.detail].filter(Boolean).join(" | ")]));

  const nobody = { connected: false, active: undefined, accounts: [] };
  expect(words(trayMenu(nobody, actions))).toEqual(["Belum terhubung", "Pasar", "Cek pembaruan…", "Keluar"]);

  const real = { key: "A:1", label: "Utama", server: "A", online: true, demo: false } as AccountView;
  const demo = { key: "B:2", label: "2", server: "B", online: false, demo: true } as AccountView;
  const menu = trayMenu({ connected: true, active: real, accounts: [real, demo] }, { ...actions, lock: () => {} });
  expect(words(menu).slice(0, 4)).toEqual(["Terhubung | Akun Utama, A", "Pasar", "Kunci ZUV", "Ganti akun"]);
  const { submenu = [] } = menu.find((entry) => entry !== "separator" && entry.submenu) as MenuEntry;
  expect(words(submenu)).toEqual(["Utama | A", "2 (Demo) | Belum tersambung"]);
  // Both accounts are clicked, but one key is recorded: a click on the account that is already
  // active does nothing.
  for (const { onClick } of submenu) onClick?.();
  expect(said).toEqual(["B:2"]);
});
