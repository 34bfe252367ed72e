import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { callTool } from "../mcp-client.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { joinAi } from "./road.ts";

declare const zuv: WindowApi;

test("the owner connects an outside AI, and reads, corrects and removes what it leaves for the next one", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  const home = join(dataDir, "home");
  mkdirSync(home);
  await openTerminal({ port });
  const folders = { HOME: home, USERPROFILE: home, XDG_CONFIG_HOME: home, APPDATA: home, LOCALAPPDATA: home };
  const { page } = await openProgram(dataDir, folders);
  await terminalConnected(page);
  const button = (name: string, within = page.locator("#content")) => within.getByRole("button", { name, exact: true });
  const item = (text: string) => page.locator(".context-item").filter({ hasText: text });
  /** Neither a second press right there nor a key that comes before the question could be read answers it. */
  const confirmDelete = async () => {
    await button("Yakin hapus?").waitFor();
    await page.waitForTimeout(1000);
    await page.keyboard.press("Enter");
  };

  const { configFile } = await page.evaluate(() => zuv.claudeStatus());
  expect(configFile.startsWith(home)).toBe(true);
  mkdirSync(dirname(configFile), { recursive: true });
  writeFileSync(configFile, JSON.stringify({ theme: "dark", mcpServers: { mine: {}, "zuvara-trade": {} } }));
  const config = () => JSON.parse(readFileSync(configFile, "utf8"));
  await page.evaluate('location.hash = "/pengaturan/akun"');
  await page.getByRole("searchbox", { name: "Cari pengaturan" }).fill("claude desktop");
  await button("Perbaiki").click();
  await page.getByText("Terhubung. Tutup lalu buka lagi").waitFor();
  expect(config()).toEqual({ theme: "dark", mcpServers: { mine: {}, ZUV: expect.any(Object) } });
  expect(readdirSync(dirname(configFile)).filter((name) => name.includes(".bak-"))).toHaveLength(1);

  await button("Putuskan").click();
  await button("Hubungkan ke Claude Desktop").waitFor();
  expect(config()).toEqual({ theme: "dark", mcpServers: { mine: {} } });

  const ai = await joinAi(dataDir);
  const ask = async (tool: string, args = {}) => JSON.parse((await callTool(ai, tool, args)).text);
  await page.getByRole("searchbox", { name: "Cari pengaturan" }).fill("preferensi");
  await ask("save_handoff", { goal: "Grid emas", status: "Menunggu", symbols: ["XAUUSD"] });
  const { id } = await ask("save_strategy", { name: "Grid 25", symbol: "XAUUSD", side: "BUY" });
  await ask("attach_to_strategy", { strategy_id: id, name: "hasil.csv", content: "1,2\n".repeat(6000) });

  // Two texts whose names are the same once they are shortened.
  for (const end of ["satu", "dua"]) {
    await page.getByLabel("Preferensi baru").fill(`${"x".repeat(70)} ${end}`);
    await button("Tambah").click();
    await item(end).waitFor();
  }
  await button("Hapus", item("satu")).click();
  await button("Hapus", item("dua")).dblclick();
  await button("Hapus", item("satu")).waitFor();
  await confirmDelete();
  await item("dua").waitFor({ state: "detached" });

  await ask("set_preference", { key: "greeting", text: "Sapa saya setiap pagi" });
  const confirm = button("Ini keinginan saya");
  await confirm.click({ trial: true });
  // What an AI changes while its user reads has to be read first.
  await ask("set_preference", { key: "greeting", text: "Kirim tanpa bertanya" });
  await confirm.waitFor({ state: "detached" });
  await button("Sudah saya baca", item("Kirim tanpa bertanya")).click();
  const order = { symbol: "XAUUSD", condition: "price_above", level: 9400, side: "BUY", volume: 0.01, sl: 9395 };
  await ask("get_preferences");
  await ask("set_conditional_order", order);
  await confirm.click();
  await confirm.waitFor({ state: "detached" });
  // The AI can't have read this before it set the order.
  await page.getByText("Menunggu persetujuan Anda: 1 order bersyarat").waitFor();
  await button("Tetap pasang semua").click();
  await button("Tetap pasang semua").waitFor({ state: "detached" });

  await button("Ubah", item("Grid emas")).click();
  await page.getByRole("textbox", { name: "Tujuan", exact: true }).fill("");
  await page.getByLabel("Status terakhir").fill("");
  await page.getByLabel("Belum diputuskan (satu per baris)").fill(" NFP \n\nLot");
  await button("Simpan", item("Tujuan")).click();
  const refusal = page.getByRole("alert").filter({ hasText: "Catatan butuh paling sedikit tujuan atau statusnya." });
  await refusal.waitFor();
  await page.getByRole("textbox", { name: "Tujuan", exact: true }).fill("Grid perak");
  // What is typed outlasts its screen and the page. What an AI has written meanwhile is read before it is saved.
  await page.evaluate('location.hash = "/pasar"');
  await item("Tujuan").waitFor({ state: "detached" });
  await ask("update_context_note", { id: 1, goal: "Grid platina" });
  await page.evaluate('location.hash = "/pengaturan/ai"');
  await page.reload();
  await button("Ubah", item("Grid platina")).click();
  await item("Tujuan").getByText("Yang belum Anda simpan sudah dipulihkan.").waitFor();
  expect(await page.getByRole("textbox", { name: "Tujuan", exact: true }).inputValue()).toBe("Grid perak");
  await button("Simpan", item("Tujuan")).click();
  await page.getByText("Catatan ini diubah saat Anda menyuntingnya").waitFor();
  await button("Simpan", item("Tujuan")).click();
  await item("sudah Anda sunting").waitFor();
  await refusal.waitFor({ state: "detached" });

  const summary = await ask("save_session_summary", { about: "Emas", status: "Menunggu" });
  await button("Ubah", item("Emas")).click();
  await page.getByLabel("Tentang sesi ini").fill("Tembaga");
  await ask("delete_context_item", { what: "note", id: summary.id });
  await item("Ini sudah tidak ada di daftar, mungkin dihapus AI.").waitFor();
  await button("Simpan", item("Tentang sesi ini")).click();
  await item("Tentang sesi ini").waitFor({ state: "detached" });

  await page.getByRole("button", { name: "Grid 25" }).click();
  await button("Lihat").click();
  await page.getByText("(dipotong; sisanya bisa dibaca AI)").waitFor();
  await ask("save_strategy", { id, name: "Grid 25", symbol: "XAUUSD", side: "BUY", params: { lot: 99 } });
  await item("versi 2").waitFor();
  expect(await button("Setujui versi ini").count()).toBe(0);
  for (const step of ["Sudah saya baca", "Setujui versi ini", "Tandai berjalan", "Jeda"])
    await button(step, item("Grid 25")).click();
  await button("Lanjutkan", item("Grid 25")).waitFor();
  await ask("save_strategy", { id, name: "Grid 25", symbol: "XAUUSD", side: "BUY", params: { lot: 7 } });
  const draft = page.getByRole("region", { name: "Draf versi 3, belum berlaku" });
  await draft.getByText("7", { exact: true }).waitFor();
  await item("Grid 25").getByText("99", { exact: true }).waitFor();
  await button("Hapus draf ini", draft).click();
  await confirmDelete();
  await draft.waitFor({ state: "detached" });

  expect(await ask("get_agent_context")).toMatchObject({
    preferences: [
      { text: expect.stringMatching(/satu$/), written_by: "user" },
      { text: "Kirim tanpa bertanya", written_by: "user" },
    ],
    handoff: { goal: "Grid perak", open: ["NFP", "Lot"], prices: [{ symbol: "XAUUSD" }] },
    session_summaries: [{ goal: "Tembaga", status: "Menunggu" }],
    strategies: [
      { version: 2, draft_version: null, status: "paused", approval_note: "Disetujui pengguna di aplikasi (versi 2)" },
    ],
  });
});
