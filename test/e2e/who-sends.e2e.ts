/*
 * Checks who may send a prepared order: the user by a click in the slip, or the AI that prepared
 * it. Several AIs join the same data folder, each as a caller of its own, and their requests run
 * beside real mouse and keyboard input in the window. What counts as sent is the simulated
 * terminal's own counter, not what the slip says. Much of the second and third tests hangs on
 * time, so their pauses are part of what is tested.
 */
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { TradePreview } from "../../shared/orders.ts";
import { until } from "../harness.ts";
import { ask, auditOf, joinAi, ORDER, openRoad, prepare, slipOf } from "./road.ts";

declare const zuv: WindowApi;

test("an order that waits for its user's click is sent by that click alone, also while trading by AI is paused", async () => {
  const { page, dataDir, terminal } = await openRoad({ terminalOrders: "slip" });
  const inTerminal = await joinAi(dataDir, "terminal");
  // Two separate callers, so that one can try to confirm, or to lift, what the other has made.
  const [outside, another] = [await joinAi(dataDir), await joinAi(dataDir)];
  const send = (ai: typeof outside, { confirm_token }: TradePreview) => ask(ai, "confirm_trade", { confirm_token });
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

  const waiting = await prepare(inTerminal);
  await slipOf(page).getByRole("button", { name: "Send order" }).waitFor();
  await expect(send(inTerminal, waiting)).rejects.toThrow("are sent by the user, in the slip");
  // Closing everything at once must not be a way round the slip for an AI whose orders wait for a
  // click.
  await expect(ask(inTerminal, "close_all_now")).rejects.toThrow("are sent by the user, in the slip");
  // A soft check lets the test go on, so a wrong answer here still shows whether anything reached
  // the terminal.
  await expect.soft(send(outside, waiting)).rejects.toThrow("prepared by somebody else");
  expect(terminal.sent).toBe(0);

  // Nobody's attempt has used the order up, or put its slip away.
  await ask(another, "pause_trading", { reason: "lunch" });
  await press("Send order");
  await slipOf(page).getByText("Sent to the broker").waitFor();
  expect(terminal.sent).toBe(1);
  // The last audit entry for this token has no source, because the user sent the order and no AI
  // did.
  expect(auditOf(dataDir, waiting.confirm_token).at(-1)).toMatchObject({ outcome: "executed", source: null });
  await press("Done");

  await expect(prepare(outside)).rejects.toThrow("trading by AI is paused");
  await expect(ask(outside, "resume_trading")).rejects.toThrow("you can lift only");
  // Only the AI that paused can resume here: the other was refused just above.
  await ask(another, "resume_trading");
  const own = await prepare(outside);
  await expect(send(another, own)).rejects.toThrow("prepared by somebody else");
  expect(await send(outside, own)).toMatchObject({ executed: true });
});

test("an AI's slip that opens under a clicking hand sends nothing at first, and hears whoever goes on pressing", async () => {
  const { page, dataDir, terminal } = await openRoad();
  const outside = await joinAi(dataDir);
  const yes = page.getByRole("button", { name: "Send order" });
  await prepare(outside);
  const { x, y } = (await yes.boundingBox())!;
  // An Escape counts once the hand has rested, too.
  await yes.click({ trial: true });
  await page.keyboard.press("Escape");
  await yes.waitFor({ state: "detached" });
  // Nothing opens over whoever has just put a slip away.
  await page.waitForTimeout(5500);

  await page.mouse.move(x + 20, y + 10);
  // Not awaited, because the presses below have to be under way when the slip opens beneath the
  // pointer.
  const preparing = prepare(outside);
  // Each press is a new one, not the second half of a double click.
  const press = async (restMs: number) => {
    await page.mouse.down();
    await page.mouse.up();
    await page.waitForTimeout(restMs);
  };
  // Presses until the button is there and then seven times more: the counter stays at 0 while
  // there is no slip, turns 1 after the first press that finds one, and ends the loop at 8. With
  // rests of 200 ms none of these may send.
  for (let since = 0; since < 8; since += since > 0 || (await yes.count()) > 0 ? 1 : 0) await press(200);
  await preparing;
  expect(terminal.sent).toBe(0);
  // Slower presses do count. The loop stops at the first order sent, and the check for exactly 1
  // below would catch a second.
  for (let more = 0; more < 8 && terminal.sent === 0; more += 1) await press(600);
  await slipOf(page).getByText("Sent to the broker").waitFor();
  expect(terminal.sent).toBe(1);
  await page.getByRole("button", { name: "Done" }).click();

  await prepare(outside, { ...ORDER, side: "SELL", sl: 2360, tp: 2330 });
  const no = page.getByRole("button", { name: "Cancel" });
  const place = (await no.boundingBox())!;
  await page.mouse.move(place.x + 20, place.y + 10);
  for (let since = 0; since < 4; since += 1) await press(500);
  expect(await no.count()).toBe(0);
});

test("an AI that has run away is paused on its own slip, and leaves alone whoever has put that away", async () => {
  const { page, dataDir } = await openRoad();
  const ai = await joinAi(dataDir);
  const running = (async () => {
    for (;;) {
      const { confirm_token } = await prepare(ai);
      await ask(ai, "confirm_trade", { confirm_token });
      await page.waitForTimeout(1000);
    }
  })();
  // Attached at once, though awaited much later: a rejection that nobody handles in the meantime
  // would fail the run.
  const refused = expect(running).rejects.toThrow("trading by AI is paused");
  const slip = slipOf(page);
  await slip.waitFor();
  // Pressed again and again, since an Escape that comes too soon after the slip opens doesn't
  // count.
  await until("the slip to go", async () => {
    await page.keyboard.press("Escape");
    return (await slip.count()) === 0;
  });
  // The loop rests one second between rounds, so two seconds leave it room to try again while no
  // slip may show.
  await page.waitForTimeout(2000);
  expect(await slip.count()).toBe(0);

  // The click waits by itself for the slip to come back, which the AI's next order brings about.
  await slip.getByRole("button", { name: "Pause AI orders" }).click();
  await refused;
  await page.getByRole("link", { name: "AI orders paused" }).waitFor();
  await slip.waitFor({ state: "detached" });
});
