import { expect, test } from "vitest";
import { chatPreparesOrder, teamTrades, watchFinds } from "./day/by-ai.ts";
import { addStudy, alertFires, buyWithStop, connectTerminal, dragStop, drawLineWithAlert } from "./day/by-hand.ts";
import { beginDay } from "./day/day.ts";
import { allIsWhereItWas, readReport } from "./day/evening.ts";

test("one day, from the terminal's arrival to the restart", { timeout: 240_000 }, async () => {
  const day = await beginDay();
  const { page } = day;
  const terminal = await connectTerminal(day);

  await addStudy(page);
  const level = await drawLineWithAlert(page, terminal);
  await buyWithStop(page, terminal);
  await dragStop(page, terminal);
  await alertFires(page, terminal, level);

  await chatPreparesOrder(day, terminal, level);
  await teamTrades(day, terminal);
  await watchFinds(day, terminal);

  // It tells what AIs did, and what their user made of it.
  expect(await readReport(day)).toEqual([
    "AI Chat open BUY 0.01 XAUUSD prepared",
    expect.stringMatching(`^You open BUY 0.01 XAUUSD sent #\\d+ @ ${Math.floor(level) + 1}$`),
    "team:executor:1 open BUY 0.01 XAUUSD prepared",
    expect.stringMatching(`^team:executor:1 open BUY 0.01 XAUUSD sent #\\d+ @ ${Math.floor(level) + 1}$`),
    "watch:1 open BUY 0.01 limit XAUUSD prepared",
    `watch:1 open BUY 0.01 limit XAUUSD sent #${[...terminal.account.orders.keys()][0]}`,
    "XAUUSD BUY 0.01 +10.00",
  ]);

  const { sent, account } = terminal;
  await day.restart();
  await allIsWhereItWas(day, terminal, level);
  expect([terminal.sent, account.positions.size, account.orders.size]).toEqual([sent, 2, 1]);
});
