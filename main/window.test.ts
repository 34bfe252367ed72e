/*
 * Checks how often a lost page may come back: first mayReload() alone with made-up times, then a
 * MainWindow whose real page is crashed four times in a row.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { readSwitches } from "./switches.ts";
import { MainWindow, mayReload } from "./window.ts";

test("a lost window comes back three times a minute", () => {
  const losses: number[] = [];
  const at = (...seconds: number[]) => seconds.map((second) => mayReload(losses, second * 1000));
  expect(at(0, 10, 20, 30)).toEqual([true, true, true, false]);
  // At 81 s the losses at 0, 10 and 20 s are over 60 s old and drop out; the refused one at 30 s
  // still counts, which makes two.
  expect(at(81)).toEqual([true]);
});

test("a page that crashes once too often stays away until its user asks for it", async () => {
  const folder = freshFolder();
  mkdirSync(join(folder, "window"));
  writeFileSync(join(folder, "window", "index.html"), "<!doctype html><title>Zuvara</title>");
  const said: string[] = [];
  const window = new MainWindow({
    userData: folder,
    program: folder,
    switches: readSwitches({ ZUV_SMOKE: "1" }),
    language: async () => "en",
    log: (text) => said.push(String(text)),
  });
  onTestFinished(async () => {
    await window.current?.close();
  });
  await window.open();

  const back = ["renderer gone:", "renderer is back"];
  // The four crashes must fall within a minute, or the last would be let back too.
  for (const expected of [back, back, back, ["renderer gone:"]]) {
    // Emptied first, so that each wait sees only the lines of its own crash.
    said.length = 0;
    window.current!.page.send("Page.crash").catch(() => {});
    await vi.waitFor(() => expect(said).toEqual(expected), { timeout: 10_000 });
  }
  expect(window.ready).toBeUndefined();
  await window.focus();
  expect(await window.ready!.run("document.title")).toBe("Zuvara");
  // Four lines, because a loss is written down before mayReload() decides on the return.
  expect(readFileSync(join(folder, "renderer.log"), "utf8")).toMatch(/^(\S+Z gone reason=crashed exit=\d+\n){4}$/);
});
