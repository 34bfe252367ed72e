import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { AnthropicStep } from "../../../sim/providers/anthropic.ts";
import type { SimulatedTerminal } from "../../../sim/terminal/terminal.ts";
import { GOLD_PLAN } from "../../team-plan.ts";
import { agreeingTeam } from "../../team-script.ts";
import { GOLD_LIMIT, reporting } from "../../watch-plan.ts";
import { slipOf } from "../road.ts";
import { type Day, goldBid, goTo, press, sendSlip } from "./day.ts";

export const chatOf = (page: Page) => page.getByRole("complementary", { name: "AI Chat" });

/** The user asks; the model calls these tools, one a turn, and answers. Gives what the tools told it. */
export async function talk({ page, model }: Day, question: string, calls: [string, object?][], answer: string) {
  const turns = calls.map(([name, input]): AnthropicStep => ({ tools: [{ name, input: { ...input } }] }));
  model.script.push(...turns, { text: answer });
  await chatOf(page).getByLabel("Message to the assistant").fill(question);
  await page.keyboard.press("Enter");
  await chatOf(page).getByRole("log").getByText(answer).waitFor();
  return model.messages.slice(-calls.length).map(({ messages }) => {
    const { content, is_error } = messages.at(-1).content[0];
    return is_error ? expect.fail(content) : JSON.parse(content);
  });
}

export async function chatPreparesOrder(day: Day, terminal: SimulatedTerminal, level: number): Promise<void> {
  const { page } = day;
  const bid = goldBid(terminal);
  await press(page, "AI Chat");
  await chatOf(page)
    .getByLabel("API key")
    .fill(`sk-ant-${"secret".repeat(5)}`);
  await press(chatOf(page), "Save and test");
  const { sent } = terminal;
  const [view, studies, drawn, { candles }] = await talk(
    day,
    "Gold broke my line. Buy a little more.",
    [
      ["get_chart_view"],
      ["list_chart_indicators"],
      ["list_chart_drawings", { symbol: "XAUUSD" }],
      ["get_candles", { symbol: "XAUUSD", timeframe: "H1", count: 5 }],
      ["preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: bid - 8, tp: bid + 30 }],
    ],
    "The order waits for you.",
  );
  expect(view).toMatchObject({ symbol: "XAUUSD", timeframe: "H1" });
  expect(studies.on_chart).toMatchObject([{ name: expect.stringMatching(/^EMA/) }]);
  expect(drawn.drawings).toMatchObject([{ kind: "hline", points: [{ p: level }] }]);
  expect(candles.rows.at(-1)[candles.columns.indexOf("close")]).toBe(bid);

  await slipOf(page).waitFor();
  expect(terminal.sent).toBe(sent);
  await sendSlip(page);
  expect([...terminal.account.positions.values()]).toMatchObject([{}, { sl: bid - 8, tp: bid + 30 }]);
}

export const teamSays = (page: Page, text: string) =>
  page.locator("[data-tt-sum]", { hasText: text }).waitFor({ timeout: 60_000 });

export async function teamTrades({ page, scriptDesks }: Day, terminal: SimulatedTerminal): Promise<void> {
  const bid = goldBid(terminal);
  const levels = { entry_from: bid - 1, entry_to: bid, sl: bid - 10, tps: [bid + 10] };
  scriptDesks(agreeingTeam({ ...GOLD_PLAN, ...levels, risk_percent: 0.1 }));
  await goTo(page, "AI Trading Team");
  await press(page.locator("[data-team=intro]"), "New case");
  await page.getByRole("combobox", { name: "Symbol" }).fill("XAUUSD");
  await page.getByLabel("Request").fill("Follow the breakout.");
  await press(page, "Start case");
  await teamSays(page, "BUY 0.01 XAUUSD open at");
  terminal.setPrice("XAUUSD", bid + 10);
  await teamSays(page, "closed. Result +10 USD (+1R).");
  await page.getByText("It went as planned.").first().waitFor({ timeout: 60_000 });
  expect(terminal.account.positions.size).toBe(2);
}

export async function openWatches(page: Page): Promise<void> {
  await goTo(page, "Automation");
  await page.getByRole("radio", { name: /^Watcher/ }).click();
}

export const findingOf = (page: Page) => page.getByRole("article", { name: "XAUUSD BUY" });

export async function watchFinds({ page, scriptDesks }: Day, terminal: SimulatedTerminal): Promise<void> {
  const bid = goldBid(terminal);
  const findings = [{ ...GOLD_LIMIT, entry: bid - 5, sl: bid - 15, tp: bid + 15 }];
  // The clock may bring a round of its own. That one reads the first one's note, and finds nothing more.
  const note = "The pullback is reported.";
  scriptDesks({ briefs: { [note]: reporting({ note }) }, steps: reporting({ findings, note }) });
  await openWatches(page);
  await press(page, "New watch");
  const sheet = page.getByRole("dialog");
  await sheet.getByLabel("Name", { exact: true }).fill("Gold pullback");
  await sheet.getByLabel("Add symbol").fill("XAUUSD");
  await sheet.getByLabel("What to look for").fill("Buy a pullback.");
  await press(sheet, "Start watch");
  await press(page.getByRole("article", { name: "Gold pullback" }), "Check now");
  await findingOf(page).getByRole("button", { name: "Cancel order" }).waitFor({ timeout: 60_000 });
  expect([...terminal.account.orders.values()]).toMatchObject([{ type: "BUY_LIMIT", price_open: bid - 5 }]);
}
