import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { ChatStreamEvent } from "../../shared/chat.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { SimulatedOpenAi } from "../../sim/providers/openai.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { sendSlip } from "./road.ts";

declare const zuv: WindowApi;

const KEY = `sk-ant-${"secret".repeat(5)}`;

/** Asks in the conversation, and answers how that ended. */
const ask = (page: Page, conv: number, text: string) =>
  page.evaluate(
    ([conv, text]) =>
      new Promise<ChatStreamEvent>((resolve, reject) => {
        zuv.onChat((event) => {
          if (event.type === "done" || event.type === "error") resolve(event);
        });
        zuv.chatSend(conv, text).then((answer) => answer.ok || reject(new Error(answer.error)), reject);
      }),
    [conv, text] as const,
  );

/** A new conversation with that model, beside the chart with this button. */
async function besideChart(dataDir: string, model: SimulatedAnthropic, name: string) {
  onTestFinished(() => model.close());
  const { page } = await openProgram(dataDir, { ZUV_ANTHROPIC_BASE_URL: model.url, ZUV_FAKE_CRYPT: "1" });
  await terminalConnected(page);
  await page.evaluate((key) => zuv.keySave(key), KEY);
  const { id } = await page.evaluate(() => zuv.chatCreate());
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name, exact: true }).waitFor();
  return { page, id };
}

test("the chat answers from MT5, and goes on after the program was killed in the middle of a tool", async () => {
  const { dataDir, port } = await freshData();
  const terminal = await openTerminal({ port });
  const model = await new SimulatedAnthropic([
    { tools: [{ name: "get_account_summary", input: {} }] },
    ({ body }) => ({ text: `In ${JSON.parse(body.messages.at(-1).content[0].content).currency}.` }),
    { tools: [{ name: "get_candles", input: { symbol: "EURUSD", timeframe: "H1" } }] },
  ]).listen();
  onTestFinished(() => model.close());
  const env = { ZUV_ANTHROPIC_BASE_URL: model.url, ZUV_FAKE_CRYPT: "1" };

  const { program, page } = await openProgram(dataDir, env);
  await terminalConnected(page);
  expect(await page.evaluate((key) => zuv.keySave(key), KEY)).toMatchObject({ ok: true });
  const { id } = await page.evaluate(() => zuv.chatCreate());
  expect(await ask(page, id, "How much?")).toMatchObject({ type: "done" });
  const { items } = await page.evaluate((id) => zuv.chatLoad(id), id);
  expect(items.at(-1)).toEqual({ kind: "assistant", text: "In USD." });

  terminal.fault("candles", { silent: true });
  const inTool = terminal.next("candles");
  await page.evaluate((id) => zuv.chatSend(id, "Candles?"), id);
  await inTool;
  await program.stop("SIGKILL");

  model.script.push({ text: "Here I am again." });
  const { program: again, page: newPage } = await openProgram(dataDir, env);
  expect((await newPage.evaluate((id) => zuv.chatLoad(id), id)).items.at(-1)).toMatchObject({ error: "Dihentikan." });
  expect(await ask(newPage, id, "Still there?")).toMatchObject({ type: "done" });
  expect(model.messages.at(-1).messages.at(-1).content[0]).toMatchObject({ type: "tool_result", is_error: true });

  const files = readdirSync(dataDir, { recursive: true, encoding: "utf8" })
    .filter((name) => !name.startsWith("browser") && statSync(join(dataDir, name)).isFile())
    .map((name) => readFileSync(join(dataDir, name), "latin1"));
  const status = JSON.stringify(await newPage.evaluate(() => Promise.all([zuv.getStatus(), zuv.keyStatus()])));
  expect([...files, program.output(), again.output(), status].join()).not.toContain(KEY);
});

test("the chat's model is told of the order that its user has sent from a slip which its click had opened", async () => {
  const settings = { dryRun: false, quickBeast: false, language: "en", onboardingDone: true, aiCursor: "off" };
  const { dataDir, port } = await freshData(settings);
  const terminal = await openTerminal({ port });
  const model = await new SimulatedAnthropic([
    { tools: [{ name: "find_ui", input: { query: "Buy" } }] },
    ({ body }) => {
      const { elements } = JSON.parse(body.messages.at(-1).content[0].content);
      const { ref } = elements.find(({ name }: { name: string }) => name === "Buy");
      return { tools: [{ name: "ui_click", input: { ref } }] };
    },
    { text: "Check the slip." },
    { text: "Yes." },
  ]).listen();
  const { page, id } = await besideChart(dataDir, model, "Buy");
  await ask(page, id, "Press Buy, but show me the order first");
  await sendSlip(page);
  await page.getByText("Sent to the broker").waitFor();
  await ask(page, id, "Did that go?");
  const [order] = terminal.account.positions.keys();
  expect(model.messages.at(-1).messages.at(-1).content[0].text).toContain(`terkirim ke broker, order #${order}`);
});

test("an order that its user wants to see first waits for their yes, whatever the chat may press unasked", async () => {
  const settings = { dryRun: false, quickBeast: true, beastSeen: true, language: "en", onboardingDone: true };
  const { dataDir, port } = await freshData(settings);
  const terminal = await openTerminal({ port });
  const model = await new SimulatedAnthropic([
    { tools: [{ name: "find_ui", input: { query: "Buy, Beast" } }] },
    { tools: [{ name: "ui_click", input: { ref: "e1" } }] },
    { text: "You said no." },
  ]).listen();
  const { page, id } = await besideChart(dataDir, model, "Buy, Beast");
  const answered = ask(page, id, "Buy a bit of gold, but show me the order first");
  await page.getByRole("button", { name: "Decline", exact: true }).click();
  await answered;
  expect(terminal.account.positions.size).toBe(0);
});

test("the chat works through a service of the OpenAI protocol with all its habits", async () => {
  const { dataDir, port } = await freshData();
  await openTerminal({ port });
  const reasoning = [{ type: "reasoning.encrypted", data: "sealed" }];
  const usage = { input: 35, output: 12, thinking: 62 };
  const model = await new SimulatedOpenAi([
    { text: "pong" },
    { reasoning, usage, tools: [{ name: "get_account_summary", arguments: {} }] },
    { text: "It is 144", inParts: true, usage },
    { status: 400, error: "Provider returned error", passedOn: '{"error":{"message":"Too long"}}' },
    // An answer that breaks off is asked for twice more.
    ...Array.from({ length: 3 }, () => ({ finish: "error" as const })),
  ]).listen();
  model.toolsNeedNoEffort = true;
  onTestFinished(() => model.close());
  const { page } = await openProgram(dataDir, { ZUV_FAKE_CRYPT: "1" });
  await terminalConnected(page);
  const service = { preset: "openrouter", protocol: "openai", baseURL: model.url, key: "" } as const;
  const form = { ...service, model: "m", fastModel: "", priceIn: 0, priceOut: 1000, tools: "all" } as const;
  expect(await page.evaluate((form) => zuv.aiProviderSave(form), form)).toMatchObject({ ok: true });

  const { id } = await page.evaluate(() => zuv.chatCreate());
  expect(await ask(page, id, "12 times 12?")).toMatchObject({ type: "done", costConv: expect.closeTo(0.148, 6) });
  const { items } = await page.evaluate((id) => zuv.chatLoad(id), id);
  expect(items.at(-1)).toEqual({ kind: "assistant", text: "It is 144" });
  expect(model.asked.at(-1)?.body.messages.at(-2).reasoning_details).toEqual(reasoning);
  expect(await ask(page, id, "And?")).toMatchObject({
    message: "OpenRouter melaporkan error 400: Provider returned error: Too long",
  });
  expect(await ask(page, id, "Again?")).toMatchObject({
    message: "OpenRouter melaporkan error: the model ended its answer with an error",
  });
});
