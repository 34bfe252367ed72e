import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { openRoad } from "./road.ts";

declare const zuv: WindowApi;

test("a routine that plays by itself waits until its user has typed, and what was typed is there on return", async () => {
  const { page } = await openRoad();
  const stop = page.getByLabel("Stop loss");
  const route = () => page.evaluate<string>("location.hash");
  await page.evaluate('location.hash = "/order"');
  await stop.click();
  await page.keyboard.type("23");
  const played = page.evaluate(async () => {
    await zuv.tool("save_routine", { name: "Morning", steps: [{ do: "screen", screen: "ringkasan" }] });
    return zuv.tool("run_routine", { name: "Morning" });
  });
  await page.getByText("Waiting for you to finish").waitFor();
  await page.waitForTimeout(2500);
  await page.keyboard.type("40");
  expect([await stop.inputValue(), await route()]).toEqual(["2340", "#/order"]);

  await stop.blur();
  expect(await played).toMatchObject({ ok: true, data: { completed: true } });
  expect(await route()).toBe("#/ringkasan");
  await page.evaluate('location.hash = "/order"');
  expect(await stop.inputValue()).toBe("2340");
});
