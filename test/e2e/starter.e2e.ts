import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect } from "vitest";
import { Journal } from "../../core/store/journal.ts";
import { descendants, isRunning } from "../../desktop/processes.ts";
import { freshFolder } from "../fresh-folder.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { freshData } from "./data.ts";

unixTest.each([
  ["the starter", process.execPath, ["scripts/zuvara.mjs", "demo"], [0, null]],
  ["npm", "npm", ["run", "demo"], expect.anything()],
])("a signal to %s leaves neither the demo nor its terminal behind", async (_, command, args, end) => {
  const env = { ...process.env, ZUV_USER_DATA_DIR: freshFolder(), ZUV_HEADLESS: "1" };
  const demo = spawn(command, args, { env, stdio: ["ignore", "pipe", "inherit"] });
  let output = "";
  demo.stdout.on("data", (chunk) => (output += chunk));
  const account = await until("the demo's account", () => /active account: (Zuvara-Demo:\d+)\D/.exec(output)?.[1]);
  const settings = JSON.parse(readFileSync(join(env.ZUV_USER_DATA_DIR, "settings.json"), "utf8"));
  expect(settings, "the demo has no first steps to take").toMatchObject({ onboardingDone: true });
  const started = descendants(demo.pid!);
  const ended = once(demo, "exit");
  demo.kill("SIGTERM");
  expect(await ended).toEqual(end);
  await until("its processes to end", () => started.every((id) => !isRunning(id)));
  const journal = new Journal(join(env.ZUV_USER_DATA_DIR, "data", "store.sqlite"), () => account);
  expect(journal.list().length, "the demo's account has notes").toBeGreaterThan(0);
  journal.close();
});

unixTest("a restart from the window leaves the program in its starter's hands", async () => {
  const { dataDir } = await freshData();
  const env = { ...process.env, ZUV_USER_DATA_DIR: dataDir, ZUV_HEADLESS: "1", ZUV_TEST_PORT: "1" };
  const starter = spawn(process.execPath, ["scripts/zuvara.mjs", "start"], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  let output = "";
  starter.stdout.on("data", (chunk) => (output += chunk));
  const starts = () => output.split("renderer ready").length - 1;
  await until("the window", () => starts() === 1);
  const [port, path] = readFileSync(join(dataDir, "browser", "DevToolsActivePort"), "utf8").split("\n");
  const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`);
  const pages = browser.contexts().flatMap((context) => context.pages());
  // The page goes before its call is answered.
  for (const page of pages) page.evaluate("zuv.relaunch()").catch(() => {});
  await until("the window once more", () => starts() === 2);
  const started = descendants(starter.pid!);
  const ended = once(starter, "exit");
  starter.kill("SIGTERM");
  expect(await ended).toEqual([0, null]);
  await until("its processes to end", () => started.every((id) => !isRunning(id)));
});
