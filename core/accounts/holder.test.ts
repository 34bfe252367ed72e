/*
 * Runs previews against a core with two terminals, where the position and the order exist only on
 * login 7001. An AI call that names the active account must be told where the entry really is, or
 * that it wasn't found when neither account has it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { begin } from "../call/call.ts";

let core: Awaited<ReturnType<typeof startCore>>;
let tickets: Record<"position" | "order" | "nothing", number>;
beforeAll(async () => {
  core = await startCore();
  await core.terminal();
  const other = await core.terminal({ login: 7001, server: "X-Real" });
  const position = other.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const order = other.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.1, price: 1000 });
  tickets = { position: position.ticket, order: order.ticket, nothing: 1 };
});
afterAll(() => core.stop());

test.each([
  ["preview_close_position", "position", 'but on "7001"'],
  ["preview_modify_position", "position", 'but on "7001"'],
  ["preview_cancel_order", "order", 'but on "7001"'],
  ["preview_close_position", "nothing", "position 1 not found"],
  ["preview_cancel_order", "nothing", "order 1 not found"],
] as const)("%s of an AI that names the wrong account for its %s", async (tool, what, told) => {
  const ticket = tickets[what];
  // Only the modify preview gets a stop level, as the change it asks for; the others need just
  // ticket and account.
  const input = { ticket, account: core.rt.active, ...(tool === "preview_modify_position" && { sl: 900 }) };
  const asked = begin({ kind: "ai", client: "chat" }, () => core.call(tool, input), { thread: {} });
  await expect(asked).rejects.toThrow(told);
});
