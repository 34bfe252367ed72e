/*
 * Puts an order through trouble on its way and checks that it reaches the terminal no more than
 * once and that everyone concerned reads the same outcome. A table holds the troubles; one shared
 * body prepares an AI's order, lets a trouble run until the order has ended, then compares the
 * slip, the spent confirm token, the terminal's count and the audit rows. Two more tests stand
 * apart, for a killed program and for a reloaded page. Both set their fault before sending, since
 * it is what keeps the order out while the blow falls.
 */
import { expect, test } from "vitest";
import { descendants } from "../../desktop/processes.ts";
import type { WindowApi } from "../../shared/api.ts";
import { setLang, t } from "../../shared/i18n/t.ts";
import { until } from "../harness.ts";
import { type Opened, openProgram, terminalConnected } from "./opened.ts";
import { ask, auditOf, joinAi, openRoad, prepare, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

const PIN = "271828";

interface Here extends Opened {
  ai: Awaited<ReturnType<typeof joinAi>>;
  token: string;
}

const send = ({ page }: Here) => sendSlip(page);
const confirm = ({ ai, token }: Here) => ask(ai, "confirm_trade", { confirm_token: token });
/**
 * The parameters are strings, so the number 0 would not match here. As the match of a fault it
 * picks out real orders and leaves a dry run alone.
 */
const isReal = ({ dry }: Record<string, string>) => dry === "0";

/** What befalls an order whose slip is open, up to its end; what its user then reads; and what came of it. */
const TROUBLES: [string, (here: Here) => Promise<unknown>, says: string, sent: number, audit: string[]][] = [
  [
    "the line to the terminal is cut while the order is out",
    async (here) => {
      here.terminal.fault("trade", { drop: "after", match: isReal });
      await send(here);
    },
    "The order MAY have been sent",
    1,
    ["previewed", "unknown"],
  ],
  [
    "the window's process is killed",
    async (here) => {
      process.kill(descendants(here.program.child.pid!)[0], "SIGKILL");
      await until("a window again", () => here.program.output().includes("renderer is back"));
      // The old page went with its process. The new one is put into the shared object because the
      // test goes on to read the slip from here.page.
      here.page = await here.program.page();
      await send(here);
    },
    "Sent to the broker",
    1,
    ["previewed", "executed"],
  ],
  [
    "two AI clients confirm at the same moment",
    async (here) => {
      // The copy carries the same token, so both clients claim one order. allSettled is needed
      // since one of them must be refused, and the sort makes it irrelevant which.
      const other = { ...here, ai: await joinAi(here.dataDir) };
      const answers = await Promise.allSettled([confirm(here), confirm(other)]);
      expect(answers.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    },
    "Sent to the broker",
    1,
    ["previewed", "executed"],
  ],
  [
    "the PIN lock closes, and holds orders from AI",
    async (here) => {
      await here.page.evaluate((pin) => zuv.pinSet(pin), PIN);
      await here.page.evaluate(() => zuv.pinConfig({ aiOrders: "hold" }));
      // The lock closes last, when the PIN and the holding of AI orders are already set. The
      // refused confirmation then ends this order for good: unlocking brings back its slip, but
      // nothing is sent.
      await here.page.evaluate(() => zuv.pinLockNow());
      await expect(confirm(here)).rejects.toThrow("No new order is sent now");
      const lock = here.page.getByRole("dialog", { name: t("ZUV terkunci") });
      await lock.waitFor();
      await here.page.keyboard.type(PIN);
      await lock.waitFor({ state: "detached" });
    },
    "AI orders are held while ZUV is locked",
    0,
    ["previewed", "rejected"],
  ],
  [
    "its user pauses the AI, and sends it all the same",
    async (here) => {
      await here.page.evaluate(() => zuv.tool("pause_trading"));
      // The pause refuses a new preview, yet the slip that was already open can still be sent by
      // its user.
      await expect(prepare(here.ai)).rejects.toThrow("trading by AI is paused");
      await send(here);
    },
    "Sent to the broker",
    1,
    ["previewed", "executed"],
  ],
];

test.each(TROUBLES)(
  "when %s, both are told the truth, and nothing goes out twice",
  async (_, befall, says, sent, audit) => {
    setLang("en");
    const road = await openRoad();
    const ai = await joinAi(road.dataDir);
    const { confirm_token: token } = await prepare(ai);
    await slipOf(road.page).waitFor();
    const here = { ...road, ai, token };

    await befall(here);
    await slipOf(here.page).getByText(says).waitFor();
    // The token is spent in each row, even in the one where nothing was sent.
    await expect(confirm(here)).rejects.toThrow("already used confirm token");
    expect(road.terminal.sent).toBe(sent);
    // Another client that asked first was refused before the order went.
    const outcomes = auditOf(road.dataDir, token).map(({ outcome }) => outcome);
    // Drops "rejected" rows unless the table expects one. With two clients, previewed, rejected,
    // executed becomes previewed, executed; in the PIN row the rejection is the expected end and
    // stays.
    expect(outcomes.filter((outcome) => outcome !== "rejected" || audit.includes(outcome))).toEqual(audit);
    await terminalConnected(here.page);
    expect(await ask(here.ai, "get_positions")).toMatchObject({ summary: { open_positions: sent } });
  },
);

test("an order that was out when the program was killed is there after the next start, and not sent again", async () => {
  setLang("en");
  const road = await openRoad();
  const { dataDir, terminal, program } = road;
  const ai = await joinAi(dataDir);
  const { confirm_token: token } = await prepare(ai);
  terminal.fault("trade", { silent: true, match: isReal });
  // Asked for before the order is sent, so that its arrival can't be missed. The kill waits for
  // it: any earlier, and the order might not have been out at all.
  const out = terminal.next("trade");
  await send({ ...road, ai, token });
  await out;
  await program.stop("SIGKILL");
  await expect(ask(ai, "get_positions")).rejects.toThrow();

  const { page } = await openProgram(dataDir);
  await page.locator("[data-ticket]", { hasText: "XAUUSD" }).waitFor();
  expect(await slipOf(page).count()).toBe(0);
  const again = await joinAi(dataDir);
  await expect(confirm({ ...road, page, ai: again, token })).rejects.toThrow("already used confirm token");
  expect(await ask(again, "get_events")).toMatchObject({ events: [{ kind: "deal", data: { symbol: "XAUUSD" } }] });
  expect(terminal.sent).toBe(1);
});

test("an order that is out when the page is loaded anew is told by the next page, and has left the form", async () => {
  const { page, terminal } = await openRoad();
  const { orders } = terminal.account;
  await page.evaluate(`location.hash = "/order"`);
  await page.getByRole("radio", { name: "Buy Limit" }).click();
  await page.getByLabel("Order price").fill("2340");
  await page.getByRole("button", { name: /^Preview Buy Limit/ }).click();
  // Two seconds without an answer leave time to reload while the order is out. The poll below
  // makes sure that the terminal has it first, and counts no dry runs.
  terminal.fault("trade", { delay: 2000, match: isReal });
  await sendSlip(page);
  await expect.poll(() => terminal.commands("trade").filter(({ params }) => isReal(params)).length).toBe(1);
  await page.reload();
  await slipOf(page).getByText("Sent to the broker").waitFor();
  await slipOf(page).getByRole("button", { name: "Done" }).click();
  // The map was taken before there was an order, so this reads the account as it is now: one
  // pending order there, and a form that no longer stands on Buy Limit.
  expect([orders.size, await page.getByRole("radio", { name: "Buy Limit" }).isChecked()]).toEqual([1, false]);
});
