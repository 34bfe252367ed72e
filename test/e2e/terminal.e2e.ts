/*
 * Follows one scripted claude session in the program's terminal through tool use, two reloads and
 * scheduled prompts, against a simulated model service and trading terminal. What the sessions
 * print gathers in a global of the page, which a load wipes, so listening has to start again
 * afterwards. The scheduled tasks are written from the test process straight into the program's
 * store, and the running program picks them up from there.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import { AutomationStore } from "../../core/automation/store.ts";
import type { WindowApi } from "../../shared/api.ts";
import { installCli } from "../../sim/cli/install.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;
declare global {
  // It has to be var, since let or const would not add the name to the type of globalThis.
  var printed: string;
}

const KEY = "a-service-key-of-the-users-own";

/** From now on the page keeps what the sessions print. */
const listen = (page: Page) =>
  page.evaluate(() => {
    globalThis.printed = "";
    zuv.onTermData((_, text) => {
      globalThis.printed += text;
    });
  });
/**
 * The text is handed over as an argument, because a function evaluated in the page can't see the
 * test's variables.
 */
const prints = (page: Page, text: string) => until(text, () => page.evaluate((text) => printed.includes(text), text));

unixTest(
  "an AI in the terminal works with the program's tools, outlives a reload, and takes scheduled prompts",
  async () => {
    const { dataDir, port } = await freshData({ onboardingDone: true });
    await openTerminal({ port });
    const model = await new SimulatedAnthropic([{ text: "pong" }]).listen();
    onTestFinished(() => model.close());
    const home = join(dataDir, "home");
    installCli(join(home, "bin"), "claude", { steps: [{ call: "get_account_summary" }] });
    // Bash reads this file as a login shell and expands the tilde and $PATH itself; that is how
    // the session finds the scripted claude.
    writeFileSync(join(home, ".bash_profile"), "PATH=~/bin:$PATH");

    const env = { HOME: home, SHELL: "/bin/bash", ZUV_FAKE_CRYPT: "1", ZUV_TASK_MS: "100" };
    const { page } = await openProgram(dataDir, env);
    await terminalConnected(page);
    const service = { preset: "other", baseURL: model.url, model: "big", key: KEY };
    expect(await page.evaluate((form) => zuv.aiProviderSave(form as never), service)).toMatchObject({ ok: true });
    expect(await page.evaluate(() => zuv.termAgents())).toMatchObject({ data: { claude: true, codex: false } });

    await listen(page);
    const opened = await page.evaluate(() => zuv.termOpen(200, 40));
    const { id, workspace } = (opened as { data: { id: number; workspace: string } }).data;
    // This prints the shell's whole environment, so a key handed over there would turn up in the
    // output checked below.
    await page.evaluate((id) => zuv.termWrite(id, "env\r"), id);
    await page.evaluate((id) => zuv.termStart(id, "claude", "How much?"), id);
    await prints(page, "ready");
    expect(await page.evaluate(() => printed)).toContain('"currency":');
    expect(await page.evaluate(() => printed)).not.toContain(KEY);
    expect(await page.evaluate(() => zuv.aiActivity())).toMatchObject({ data: [{ source: "terminal" }] });

    const settings = readFileSync(join(workspace, "zuv-claude-settings.json"), "utf8");
    expect(settings).not.toContain(KEY);
    // The settings carry a command that fetches the key, not the key. It is run with nothing but
    // the settings' own variables, which proves that it needs no other environment.
    const { apiKeyHelper, env: variables } = JSON.parse(settings);
    const asked = execFileSync("/bin/sh", ["-c", apiKeyHelper], { env: variables, encoding: "utf8" });
    expect(asked).toBe(`${KEY}\n`);

    for (const reload of ['zuv.saveSettings({ language: "en" })', "location.reload()"]) {
      // The wait is set up before the reload is triggered, or a quick load could be missed.
      // Changing the language reloads the page too, and the evaluate may reject when its page goes
      // away, hence the ignored error.
      const gone = page.waitForEvent("load");
      await page.evaluate(reload).catch(() => {});
      await gone;
      expect(await page.evaluate(() => zuv.termWaiting())).toEqual({ ok: true, data: [{ id, agent: "claude" }] });
      expect(await page.evaluate((id) => zuv.termAdopt(id), id)).toMatchObject({
        data: expect.stringContaining("ready"),
      });
    }

    await listen(page);
    const store = new AutomationStore(join(dataDir, "data", "store.sqlite"));
    // With null as its account the task belongs to none, and its prompt goes out without naming
    // one.
    const task = store.add("task", null, { prompt: "check gold", repeat: "once", runs: 0 }, "user", Date.now());
    await prints(page, `asked: [Scheduled task #${task.id}, now `);
    expect(store.get(task.id)).toMatchObject({ status: "done", data: { last_result: "sent to the terminal AI" } });

    const { activeAccount: own } = await page.evaluate(() => zuv.getStatus());
    await openTerminal({ port, login: 2, server: "Other" });
    await until("the other account", () => page.evaluate(async () => (await zuv.getStatus()).accounts.length === 2));
    await page.evaluate(() => zuv.accountSetActive("Other:2"));
    // This task belongs to the first account while "Other:2" is active, so the prompt has to name
    // both, or the AI would take the active account for the one that is meant.
    const ofOwn = store.add("task", own, { prompt: "check gold", repeat: "once", runs: 0 }, "user", Date.now());
    await prints(page, `asked: [Scheduled task #${ofOwn.id} for account "${own}", now `);
    await prints(page, `is for account "${own}", and "Other:2" is the active one`);
    store.close();
  },
);
