/*
 * Takes the terminal panel through one long session in a single page: shell, clipboard menu,
 * moves, tabs, a scripted AI, a reload and the shell's end. The steps lean on one another: the sum
 * echoed early on is what later proves that the moved panel still shows the same shell, and the
 * AI's program is installed only after the panel has reported it missing.
 */
import { join } from "node:path";
import { expect } from "vitest";
import { installCli } from "../../sim/cli/install.ts";
import { unixTest } from "../platform.ts";
import { shellHome, shownText, shows } from "../terminal-home.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

unixTest("the terminal panel runs a shell and an AI, and keeps them wherever it is moved", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  await openTerminal({ port });
  const { bin, env } = shellHome(join(dataDir, "home"));
  const { page } = await openProgram(dataDir, env);
  await terminalConnected(page);
  await page.setViewportSize({ width: 1280, height: 800 });
  // A name may be a pattern, for which Playwright ignores exact; first() keeps a click from
  // failing when several buttons match.
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
  const panel = page.getByRole("region", { name: "Terminal", exact: true });
  // JSON.stringify puts the detail into the page's source with its quotes, \r and \n escaped. A
  // string stands for typed text, an object for a key press.
  const aiTypes = (detail: string | { key: string }) =>
    page.evaluate(
      `document.querySelector(".tm-body").dispatchEvent(new CustomEvent("zuv-term-type", ${JSON.stringify({ detail })}))`,
    );

  await button("Buka terminal AI (Ctrl+`)").click();
  await shows(page, "shell>");
  expect(await shownText(page)).toContain("Zuvara");

  // Both lines of an AI's text stay one, until it presses Enter.
  await aiTypes("echo $((1 + 1))\recho $((2 + 2))\n");
  await aiTypes({ key: "\r" });
  // One line reached the shell, so the second echo is an argument of the first: 1 + 1 gives 2,
  // then the word echo, then 4. Had the \r counted as Enter, 2 and 4 would stand on separate
  // lines.
  await shows(page, "\n2 echo 4\n");

  // The browser's own menu has the clipboard, here as in a text field.
  await page.evaluate("addEventListener('contextmenu', (event) => { shown = !event.defaultPrevented })");
  await page.locator(".xterm-screen").click({ button: "right" });
  // The listener sits on the window, so it runs after handlers further down and sees whether one
  // of them suppressed the menu.
  expect(await page.evaluate("shown")).toBe(true);

  // The toolbox takes its place, the key brings it back, and it is moved: the same shell all along.
  await button("Tampilkan Toolbox").click();
  await panel.waitFor({ state: "detached" });
  await page.keyboard.press("Control+Backquote");
  await page.getByRole("region", { name: "Toolbox" }).waitFor({ state: "detached" });
  await button("Menu Terminal").click();
  await page.getByRole("menuitemradio", { name: "Melayang" }).click();
  await page.locator(".tm[data-side=float]").waitFor();
  await shows(page, "2 echo 4");

  // A double click closes one session, not the one that comes into its place.
  for (const _ of [1, 2]) await button("Sesi baru").click();
  // Three sessions are open here. If the second half of the double click hit the session that
  // moved up to number 2, one tab would be left instead of two.
  await button("Tutup sesi 2").dblclick();
  await expect.poll(() => page.getByRole("tab", { name: "Terminal" }).count()).toBe(2);
  await button("Tutup sesi 2").click();

  await button("Mulai Claude").click();
  const card = page.getByRole("dialog", { name: "Claude Code belum terpasang" });
  await card.waitFor();
  installCli(bin, "claude", { steps: [{ say: "Gold is calm." }] });
  await button("Periksa lagi").click();
  await button(/^Musiman bulan ini/).click();
  await shows(page, "asked: Tunjukkan pola musiman XAUUSD");
  await shows(page, "ready");

  await button("Struktur chart").click();
  await page.getByRole("checkbox", { name: /Minta AI menjelaskan/ }).check();
  // Without a cleared screen the wait for "Gold is calm." could be met by the answer to the
  // earlier prompt.
  await button("Bersihkan layar").click();
  await button("Struktur chart").click();
  await button("Gambar di chart").click();
  await shows(page, "Gold is calm.");

  // A new page finds the AI at work.
  await page.reload();
  await page.getByRole("tab", { name: "Claude" }).waitFor();
  await shows(page, "Gold is calm.");
  await page.keyboard.press("Control+d");
  await page.getByRole("tab", { name: "Terminal 1" }).waitFor();
  await page.keyboard.type("exit\n");
  await shows(page, "[Sesi selesai.");
  // Enter on the ended session starts a new shell, recognised by the greeting that the first one
  // showed.
  await page.keyboard.press("Enter");
  await shows(page, "Zuvara");
  await page.keyboard.press("Control+Backquote");
  await panel.waitFor({ state: "detached" });
  // The panel is closed before the page changes, so its return there is the key's doing and not a
  // panel carried over.
  await page.evaluate('location.hash = "/jurnal"');
  await page.getByRole("heading", { name: "Jurnal" }).first().waitFor();
  await page.keyboard.press("Control+Backquote");
  await panel.waitFor();
});
