import { expect, test } from "vitest";
import { goesOnText } from "./goes-on.tsx";

type Listed = Parameters<typeof goesOnText>[0];

const task = (prompt: string, hour: number, account = "a", status = "pending") => ({
  ...{ prompt, account, status },
  next_run: `2026-01-05T${hour}:00:00.000Z`,
});

test("what goes on by itself on an account is named, the soonest first", () => {
  const order = { side: "BUY", type: "market", volume: 0.01 };
  const listed = {
    scheduled_tasks: [
      task("Sell silver", 15),
      task("Buy gold", 11),
      task("Elsewhere", 10, "b"),
      task("Paused", 10, "a", "paused"),
    ],
    conditional_orders: [{ symbol: "XAUUSD", condition: { type: "price_below", level: 1990 }, order }],
    armed: [
      { account: "a", watches: 1, scheduled_tasks: 2 },
      { account: "b", watches: 5, scheduled_tasks: 1 },
    ],
  } as unknown as Listed;
  expect(goesOnText(listed, [{ key: "b", label: "Ibu" }], "a")).toMatch(
    /^“Buy gold” \(.*\); “Sell silver” \(.*\); .*XAUUSD.*1.?990.*; pantauan 1; di akun Ibu: pantauan 5, tugas terjadwal 1$/,
  );
  expect(goesOnText({ ...listed, scheduled_tasks: [], conditional_orders: [], armed: [] }, [], "a")).toBe("");
});
