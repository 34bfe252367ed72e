import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { Journal } from "../../core/store/journal.ts";
import { descendants, isRunning } from "../../desktop/processes.ts";
import { freshFolder } from "../fresh-folder.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";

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
