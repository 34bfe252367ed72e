import { expect, onTestFinished, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ORDER, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

const ANSWER = `It is **ready**. <b>raw</b> [news](https://example.com/) [trap](javascript:alert(1))
[old](http://example.com/) [mail](mailto:a@example.com) [file](file:///etc/passwd)

| Level | Price |
|---|--:|
| Stop | 2340 |`;

test("a user sets up the key, asks for a trade, confirms it on the slip and finds the talk after a restart", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, dryRun: false, language: "en" });
  const terminal = await openTerminal({ port });
  terminal.setPrice("XAUUSD", 2350, 20);
  const model = await new SimulatedAnthropic([
    { tools: [{ name: "get_account_summary", input: {} }] },
    {
      tools: [
        { name: "preview_order", input: ORDER },
        { name: "preview_order", input: { ...ORDER, sl: 2330 } },
      ],
    },
    { text: ANSWER },
  ]).listen();
  onTestFinished(() => model.close());
  const env = { ZUV_ANTHROPIC_BASE_URL: model.url, ZUV_FAKE_CRYPT: "1" };
  const { program, page } = await openProgram(dataDir, env);
  await terminalConnected(page);

  await page.getByRole("button", { name: "AI Chat", exact: true }).click();
  const chat = page.getByRole("complementary", { name: "AI Chat" });
  await chat.getByLabel("API key").fill(`sk-ant-${"secret".repeat(5)}`);
  await chat.getByRole("button", { name: "Save and test" }).click();
  await chat.getByLabel("Message to the assistant").fill("Buy a little gold");
  // The second click doesn't stop the answer.
  await chat.getByRole("button", { name: "Send", exact: true }).dblclick();

  // The second waits behind the first. Escape puts a slip aside, "Cancel" is a no.
  const slip = slipOf(page);
  const viewSlip = chat.getByRole("button", { name: "View slip" });
  const log = chat.getByRole("log");
  await chat.getByRole("cell", { name: "2340" }).waitFor();
  expect(await log.innerText()).toMatch(
    /Reading the account\s+Creating an order preview XAUUSD.*It is ready\. <b>raw<\/b> news trap/s,
  );
  expect(await chat.getByRole("link").allInnerTexts()).toEqual(["news", "old", "mail"]);
  await slip.getByText("1 more slip from AIs").waitFor();
  await slip.getByText("2,340.00").waitFor();
  await expect.poll(() => slip.getByRole("button", { name: "Send order" }).isEnabled()).toBe(true);
  await page.keyboard.press("Escape");
  await slip.getByText("2,330.00").waitFor();
  await slip.getByRole("button", { name: "Cancel" }).click();
  await log.getByText("You declined this request").waitFor();
  expect(terminal.sent).toBe(0);

  await viewSlip.click();
  await sendSlip(page);
  await slip.getByRole("button", { name: "Done" }).click();
  await log.getByText("Sent to the broker.").waitFor();
  expect([...terminal.account.positions.values()]).toMatchObject([{ sl: 2340 }]);
  expect(await viewSlip.count()).toBe(0);

  // The bar's stop is the chat's own.
  model.script.push(
    { tools: [{ name: "add_journal_note", input: { note: "wanted" } }] },
    { text: "word ".repeat(20), pace: 100, tools: [{ name: "add_journal_note", input: { note: "after the stop" } }] },
  );
  await chat.getByLabel("Message to the assistant").fill("Note it");
  await chat.getByRole("button", { name: "Send", exact: true }).click();
  await page.locator(".ai-bar").getByRole("button", { name: "Stop" }).click();
  await chat.getByText("Stopped.", { exact: true }).waitFor();
  await page.locator(".ai-bar").getByText("What it has already done stays.").waitFor();
  expect(await page.evaluate(() => zuv.tool("get_journal"))).toMatchObject({ data: [{ note: "wanted" }] });
  expect(model.script).toEqual([]);

  // One that waits while its user types stays in the chat once they have sent that: it may take back what they asked for.
  model.script.push({ tools: [{ name: "preview_order", input: ORDER }] }, { text: "Check it." }, { text: "Welcome." });
  const message = chat.getByLabel("Message to the assistant");
  await message.fill("Buy again");
  await message.press("Enter");
  await message.pressSequentially("Thanks", { delay: 200 });
  await page.getByText("An AI waits for your answer").waitFor();
  await chat.getByText("Check it.").waitFor();
  await message.press("Enter");
  await chat.getByText("Welcome.").waitFor();
  await viewSlip.click();
  await slip.getByText("You have written to AI Chat again").waitFor();
  await slip.getByRole("button", { name: "Cancel" }).click();
  await slip.waitFor({ state: "detached" });

  // A slip finds its user wherever they are, and what came of it tells of the next.
  const both = [2340, 2330].map((sl) => ({ name: "preview_order", input: { ...ORDER, sl } }));
  model.script.push({ text: "word ".repeat(40), pace: 50, tools: both }, { text: "The slip is open." });
  await chat.getByLabel("Message to the assistant").fill("Once more");
  await chat.getByRole("button", { name: "Send", exact: true }).click();
  await chat.getByText("word word").waitFor();
  await chat.getByRole("button", { name: "Close assistant panel" }).click();
  await sendSlip(page);
  await slip.getByText("Sent to the broker").waitFor();
  await slip.getByText("1 more slip from AIs").waitFor();
  await slip.getByRole("button", { name: "Done" }).click();
  await slip.getByRole("button", { name: "Cancel" }).click();
  await slip.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "AI Chat", exact: true }).click();

  await chat.getByLabel("Message to the assistant").fill("And a little silver");
  await program.stop();
  const { page: again } = await openProgram(dataDir, env);
  const toggle = again.getByRole("button", { name: "AI Chat", exact: true });
  if ((await toggle.getAttribute("aria-pressed")) === "false") await toggle.click();
  await again.getByRole("log").getByText("Buy a little gold").waitFor();
  await again.getByRole("log").getByRole("cell", { name: "2340" }).waitFor();
  await again.getByRole("log").getByText("Sent to the broker.").first().waitFor();
  expect(await again.getByLabel("Message to the assistant").inputValue()).toBe("And a little silver");

  // What waits in one conversation is told in the others.
  await terminalConnected(again);
  model.script.push({ tools: [{ name: "preview_order", input: ORDER }] }, { text: "It waits for you." });
  await again.getByLabel("Message to the assistant").press("Enter");
  await again.getByText("It waits for you.").waitFor();
  await expect.poll(() => slipOf(again).getByRole("button", { name: "Send order" }).isEnabled()).toBe(true);
  await again.keyboard.press("Escape");
  await again.getByRole("button", { name: "New", exact: true }).click();
  const waits = again.getByText("“Buy a little gold” waits for your answer: BUY MARKET");
  await waits.waitFor();
  await again.getByRole("button", { name: "View slip" }).click();
  await slipOf(again).getByRole("button", { name: "Cancel" }).click();
  await waits.waitFor({ state: "detached" });
});
