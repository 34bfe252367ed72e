import { expect, onTestFinished, test } from "vitest";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

test("a new user gets from the first steps to the chat, stops it, tidies it, limits it and changes its provider", async () => {
  const { dataDir, port } = await freshData({ language: "en" });
  (await openTerminal({ port })).setPrice("XAUUSD", 2350, 20);
  const model = await new SimulatedAnthropic().listen();
  onTestFinished(() => model.close());
  const { page } = await openProgram(dataDir, { ZUV_ANTHROPIC_BASE_URL: model.url, ZUV_FAKE_CRYPT: "1" });
  await page.setViewportSize({ width: 1280, height: 800 });
  await terminalConnected(page);
  const chat = page.getByRole("complementary", { name: "AI Chat" });
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const input = chat.getByLabel("Message to the assistant");
  const ask = async (question: string) => {
    await input.fill(question);
    await input.press("Enter");
  };

  await press("Open the AI Chat panel");
  await chat.getByLabel("API key").fill(`sk-ant-${"secret".repeat(5)}`);
  await press("Save and test");
  await page.getByRole("dialog").getByRole("button", { name: "Done" }).click();

  await page.getByRole("link", { name: "Market" }).click();
  const toolbar = page.locator(".mk-toolbar");
  await toolbar.waitFor();
  await expect.poll(() => toolbar.evaluate((bar) => bar.scrollWidth - bar.clientWidth)).toBe(0);

  // The Enter that ends a composed word sends nothing, and with Shift it breaks the line.
  await input.focus();
  const keys = await page.context().newCDPSession(page);
  await keys.send("Input.imeSetComposition", { text: "きん", selectionStart: 2, selectionEnd: 2 });
  await keys.send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Enter", windowsVirtualKeyCode: 229 });
  await keys.send("Input.insertText", { text: "金" });
  await input.press("Shift+Enter");
  expect(await input.inputValue()).toBe("金\n");

  model.script.push({ text: "word ".repeat(500), pace: 50, usage: { input: 300_000 } });
  await ask("Tell me all");
  await chat.getByText("word word").waitFor();
  await chat.getByRole("button", { name: "Stop" }).click();
  await chat.getByText("Stopped.").waitFor();
  await chat.getByText(/This conversation ≈ \$\d/).waitFor();
  expect(await chat.getByRole("alert").count()).toBe(0);

  for (let n = 2; n <= 6; n++) {
    await chat.getByRole("button", { name: "New", exact: true }).click();
    await expect.poll(() => chat.getByLabel("Conversation").locator("option").count()).toBe(n);
  }
  await press("Manage AI Chat");
  await press("Rename: Tell me all");
  await page.keyboard.press("Escape");
  await press("Rename: Tell me all");
  await page.keyboard.type(" Gold plan ");
  await page.keyboard.press("Enter");
  await chat.getByRole("searchbox").fill("GOLD");
  await expect.poll(() => chat.getByRole("listitem").count()).toBe(1);
  await press("Delete conversation: Gold plan");
  await press("DELETE");
  await expect.poll(() => chat.getByRole("listitem").count()).toBe(5);
  await press("Delete all history");
  await press("DELETE ALL");
  await chat.getByText("No saved conversations yet.").waitFor();

  // What the deleted conversation cost still counts.
  await press("Open Settings");
  const daily = page.getByLabel("Limit per day (USD)");
  await daily.fill("0,1");
  await daily.press("Enter");
  await page.getByRole("main").getByText("Saved.", { exact: true }).waitFor();
  await ask("One more");
  await chat.getByRole("alert").getByText(/limit/i).waitFor();
  await expect.poll(() => input.inputValue()).toBe("One more");
  const warning = chat.getByText(/100% of the daily limit/);
  await warning.waitFor();
  await daily.fill("");
  await daily.press("Enter");
  await warning.waitFor({ state: "detached" });

  await page.getByRole("radio", { name: "Other AI" }).click();
  await page.getByLabel("Service", { exact: true }).selectOption({ label: "Ollama (local)" });
  await page.getByLabel("Endpoint address").fill(model.url);
  model.script.push({ status: 404 }, { text: "pong" });
  await press("Save and test");
  await page.getByRole("main").getByRole("alert").waitFor();
  await press("Save and test");
  await page.getByText(/now use Ollama/).waitFor();
  await expect.poll(() => chat.getByRole("combobox", { name: "Assistant model" }).innerText()).toContain("qwen3.5");
  await page.getByRole("radio", { name: "Claude", exact: true }).click();
  await press("Back to Claude");
  await expect.poll(() => chat.getByRole("combobox", { name: "Assistant model" }).innerText()).toContain("Sonnet");
});
