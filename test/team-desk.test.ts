/*
 * Checks what the desk makes of an approved case: what it sends, finds again, protects, cancels,
 * closes or leaves to the user. A test takes core, terminal and desk from teamCore, has a case
 * approved, executes it and looks at it again with track or recover. Between looks it moves the
 * price or the clock, or sets a fault that delays, drops or refuses answers. The terminal's orders
 * and positions are changed in place to play the user at the broker, so the order of price, change
 * and look decides the result.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { describe, expect, test, vi } from "vitest";
import { armedAccounts } from "../core/accounts/armed.ts";
import { asProgram, begin, callerNamed } from "../core/call/call.ts";
import type { AutoRule } from "../core/risk/auto-stops.ts";
import { lookForMissing } from "../core/risk/missing-levels.ts";
import { lookForOwedStops } from "../core/risk/overdue-stops.ts";
import { PAPER_RULES } from "../core/risk/paper-account.ts";
import { fixed } from "../core/risk/volume.ts";
import { guardPending, guardSkip, remember } from "../core/team/moves/order.ts";
import { submitRiskReview } from "../core/team/moves/risk.ts";
import { end, start, submitAnalysis } from "../core/team/moves/turns.ts";
import { isFor } from "../shared/refusals/refusals.ts";
import type { Reason } from "../shared/refusals/wording.ts";
import type { TeamPlan } from "../shared/team.ts";
import { checkTexts } from "../shared/team-checks.ts";
import { sleepAt } from "./sleep-at.ts";
import { teamCore } from "./team-core.ts";
import { GOLD_PLAN, isOpening } from "./team-plan.ts";

vi.setConfig({ testTimeout: 20_000 });

/**
 * The stop lies 10 under the entry. A lot of gold gains or loses 100 USD for each dollar of its
 * price, so 0.1 lot risks 0.1 * 100 * 10 = 100 USD, the 1 R in which the results are given.
 */
const LIMIT = { order_type: "limit", entry_from: 1995, entry_to: 1995, sl: 1985 } as const;
const FIGURES = { actual: null, forecast: null, previous: null };
const CPI = { id: 1, currency: "USD", event: "CPI", importance: "high", ...FIGURES } as const;
/**
 * The terminal gets a trade command as a check with dry "1" and for real with dry "0"; this
 * matches the real cancel alone, so the check before it passes and isn't counted.
 */
const cancels = (params: Record<string, unknown>) => params.action === "cancel" && params.dry === "0";

describe("sending", () => {
  test("a case is sent once, whoever asks meanwhile, and its result counts every cost", async () => {
    const { open, approved, desk, terminal, opens, team } = await teamCore({}, { commission: 7 });
    const id = await approved();
    // The delay keeps the first order on its way while the second execute and the attempt to end
    // the case come in. Without it the first might be through before anybody else asks.
    terminal.fault("trade", { delay: 60, match: isOpening });
    const asked = [desk.execute(id), desk.execute(id, { byUser: true })];
    await terminal.next("trade");
    expect(() => team.move(id, end("expired", "late"))).toThrow("not known yet");
    const answers = await Promise.allSettled(asked);
    expect(answers.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
    await expect(desk.cancel(id, "no")).rejects.toThrow("open position");
    // Whoever wants another case there isn't sent to cancel this one.
    expect(() => open()).toThrow("can't be cancelled");
    // Two opens belong to one case: the plan has two targets, and its 0.1 lot is split into an
    // order for each.
    expect([opens(), team.need(id).execution]).toMatchObject([2, { lot: 0.1, price: 2000 }]);

    terminal.setPrice("XAUUSD", 2010);
    expect((await desk.track(id)).status).toBe("active");
    terminal.setPrice("XAUUSD", 2020);
    // Without costs the halves of 0.05 lot would gain 50 USD at 2010 and 100 at 2020, 150
    // together. The balance must have grown by less, and the case must report the growth of the
    // balance and not the 150.
    const gained = terminal.account.balance - 10_000;
    expect(gained).toBeLessThan(150);
    expect(await desk.track(id)).toMatchObject({
      status: "reviewing",
      outcome: "executed",
      execution: { profit: expect.closeTo(gained), r: expect.closeTo(gained / 100, 1) },
    });
  });

  test("a case is told as one that may still send an order until it has, and not at all once it is reviewed", async () => {
    const { approved, call, desk, terminal } = await teamCore();
    const id = await approved(LIMIT);
    const armed = async () => (await call("list_automations")).armed;
    expect(await armed()).toMatchObject([{ team_cases: 1, unsent_cases: 1 }]);
    // At 2000 the limit of 1995 still waits, at 1994 it has filled. In both states the case counts
    // as armed, but unsent_cases is gone, since its orders have left.
    for (const [price, status] of [
      [2000, "waiting_entry"],
      [1994, "active"],
    ] as const) {
      terminal.setPrice("XAUUSD", price);
      if (status === "waiting_entry") await desk.execute(id);
      expect((await desk.track(id)).status).toBe(status);
      const [{ team_cases, unsent_cases }] = await armed();
      expect([team_cases, unsent_cases]).toEqual([1, undefined]);
    }
    // Far under the stop of 1985, so both orders close and the case goes to its review, where it
    // no longer counts as armed.
    terminal.setPrice("XAUUSD", 1980);
    await vi.waitUntil(async () => (await desk.track(id)).status === "reviewing");
    expect(await armed()).toEqual([]);
  });

  test("after a kill, the case alone tells of its order, also of one that its user has sent", async () => {
    const { approved, desk, terminal, opens, rt, key } = await teamCore();
    const id = await approved();
    terminal.fault("trade", { delay: 60, match: isOpening });
    const sending = desk.execute(id, { byUser: true });
    // opens returns a number, so this waits for the first real order and goes on while its answer
    // is still delayed.
    await vi.waitUntil(opens);
    rt.audit.outgoing.giveUp(key);
    // The order is still unanswered here, yet the list of cut orders stays empty. The case tells
    // of it already, and a second mention would make one order look like two.
    expect(rt.audit.outgoing.cutOrders(key)).toEqual([]);
    await sending;
  });

  test("no order goes out at the prices of before a sleep; the approval is used at those of after it", async () => {
    const { approved, desk, terminal, opens } = await teamCore();
    const id = await approved();
    // The sleep falls at two different points of the sending. After each the approval must still
    // be there unused, or the third call, in which nobody sleeps, couldn't send its 2 orders.
    for (const at of ["*", "trade"]) {
      sleepAt(terminal, at);
      await expect(asProgram(() => desk.execute(id))).rejects.toThrow("the computer slept");
    }
    expect(opens()).toBe(0);
    expect([(await asProgram(() => desk.execute(id))).status, opens()]).toEqual(["active", 2]);
  });

  // The last value is the number of trade commands that reach the terminal. In DRY_RUN there are 4
  // of them, yet terminal.sent stays 0: the orders are checked and then not sent. The first two
  // cases don't ask the terminal at all.
  test.each([
    ["simulated", { hooks: {} }, { simulated: true }, 0],
    ["on a real account without leave", { hooks: { teamSendOff: () => "not here" } }, {}, 0],
    ["in DRY_RUN", { cfg: { dryRun: true } }, {}, 4],
  ])("a case %s sends nothing", async (_, options, more, checks) => {
    const { approved, desk, terminal } = await teamCore(options);
    expect(await desk.execute(await approved({}, more))).toMatchObject({ status: "done", outcome: "simulated" });
    expect([terminal.sent, terminal.commands("trade").length]).toEqual([0, checks]);
  });

  test("the order stays back when its user forbids the team this account while the terminal checks it", async () => {
    let off: string | undefined;
    const { approved, desk, terminal, opens } = await teamCore({ hooks: { teamSendOff: () => off } });
    const id = await approved();
    // Delays the check and not the order, so the permission can go away between the two. A desk
    // that asked for leave only before the check would send here.
    terminal.fault("trade", { delay: 60, match: ({ dry }) => dry === "1" });
    const sending = asProgram(() => desk.execute(id));
    await terminal.next("trade");
    off = "not here";
    expect(await sending).toMatchObject({ outcome: "failed", summary: expect.stringContaining("tidak lagi boleh") });
    expect(opens()).toBe(0);
  });

  test("an order that isn't wanted any more stays back while the terminal checks it, and its case can end", async () => {
    let why: string | undefined;
    const { approved, desk, terminal, opens, team } = await teamCore({ calledOff: () => why });
    const id = await approved();
    terminal.fault("trade", { delay: 60, match: ({ dry }) => dry === "1" });
    const sending = asProgram(() => desk.execute(id));
    await terminal.next("trade");
    why = "its watch is off";
    // The case stays approved and isn't failed, as it is when the account is forbidden. That is
    // why it can still be ended below with the reason of whoever called it off.
    expect([(await sending).status, opens()]).toEqual(["approved", 0]);
    expect(team.move(id, end("cancelled", why)).outcome).toBe("cancelled");
  });

  // With dry "1" the cancel comes during the check, so no order is out and the case ends as
  // cancelled. With dry "0" one of the two is at the broker already: the cancel is refused with
  // that count, but it still keeps the second from leaving.
  test.each([
    ["before the first order has left", "1", 0],
    ["after the first order has left", "0", 1],
  ])("a cancel that comes %s keeps the others from leaving", async (_, dry, sent) => {
    const { approved, desk, terminal, opens, team } = await teamCore();
    const id = await approved();
    terminal.fault("trade", { delay: 60, match: (params) => params.action === "open" && params.dry === dry });
    const sending = asProgram(() => desk.execute(id));
    await vi.waitUntil(() => terminal.commands("trade").some(({ params }) => params.dry === dry));
    // Asked without waiting for the answer, since the sending is still running. Both promises are
    // looked at afterwards, in the order in which they can settle.
    const cancelled = desk.cancel(id, "no");
    if (sent) await expect(cancelled).rejects.toThrow("1 of the 2 orders");
    else expect((await cancelled).outcome).toBe("cancelled");
    await sending;
    expect([opens(), team.need(id).execution?.tickets.length ?? 0]).toEqual([sent, sent]);
  });

  test("the lock's hold stops the order that the team sends by itself, and not the user's press", async () => {
    const { approved, desk, opens } = await teamCore({
      hooks: { rules: () => ({ ...PAPER_RULES, holdsOrders: true }) },
    });
    const why = expect.stringContaining("selama ZUV terkunci");
    expect(await desk.execute(await approved())).toMatchObject({ outcome: "failed", summary: why });
    expect(opens()).toBe(0);
    // In advisor mode the user presses the button. The same hold is in force, and the 2 orders go
    // out.
    const pressed = await approved({}, { mode: "advisor" });
    expect([(await desk.execute(pressed, { byUser: true })).status, opens()]).toEqual(["active", 2]);
  });

  test.each([
    ["by itself", {}, false],
    ["by its user's press", { mode: "advisor" }, true],
  ] as const)("the pause stops what the team sends %s, also the rest of an entry", async (_, more, byUser) => {
    const { approved, desk, rt, terminal, opens, told } = await teamCore();
    const stopped = await approved({}, more);
    // Paused before anything has left, the case fails as a whole and sends nothing, even for the
    // user's own press.
    rt.setAiPause(true, "user");
    const why = expect.stringContaining("Tidak ada yang dikirim");
    expect([await desk.execute(stopped, { byUser }), opens()]).toMatchObject([{ outcome: "failed", summary: why }, 0]);

    rt.setAiPause(false, "user");
    const id = await approved({}, more);
    terminal.fault("trade", { delay: 60, match: isOpening });
    const sending = desk.execute(id, { byUser });
    await vi.waitUntil(opens);
    // The pause now comes after the first order is out. That order keeps its ticket in the
    // execution, the second is held back, and the last note says that 1 of 2 arrived.
    rt.setAiPause(true, "user");
    expect([(await sending).execution?.tickets.length, opens()]).toEqual([1, 1]);
    expect(told(id).at(-1)).toBe(
      "Hanya 1 dari 2 order sampai di broker: Order dari AI sedang dijeda, jadi sisanya tidak dikirim.",
    );
  });

  test("the audit log names the case whose order it was", async () => {
    const { approved, desk, rt } = await teamCore();
    // With one target there is one order, so the newest entry of the log must be the one asked
    // for.
    const id = await approved({ tps: [2010] });
    await desk.execute(id);
    expect(rt.audit.recent(1)).toMatchObject([{ outcome: "executed", source: `team:executor:${id}` }]);
  });

  test.each(["auto", "advisor"] as const)(
    "a case (%s) asks before it adds to what was opened by hand since",
    async (mode) => {
      const { approved, desk, opens, team, terminal, told } = await teamCore();
      const hand = { symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, tp: 2010 } as const;
      // Opened a minute before the case, so the team's plan could take it into account and it is
      // no reason to ask.
      terminal.open({ ...hand, time: terminal.market.clock.server() - 60 });
      const id = await approved({}, { mode });
      team.move(id, remember({ was_auto: true }));
      // Its times are whole seconds.
      const time = terminal.market.clock.server() + 1;
      // A position of the other side since then is not what the order would add to. The BUY on the
      // next line is, and the question names its 0.1 lot alone.
      terminal.open({ ...hand, time, side: "SELL", sl: 2010, tp: 1990 });
      terminal.open({ ...hand, time });
      const press = () => desk.execute(id, { byUser: true });
      // The two modes ask in different ways. A press is rejected with the question, while an
      // automatic case turns into an advisor case that waits for a press. In both, the press after
      // that is taken as the answer and sends.
      if (mode === "advisor") await expect(press()).rejects.toThrow("already has BUY 0.1 XAUUSD");
      else {
        expect(await asProgram(() => desk.execute(id))).toMatchObject({ status: "approved", mode: "advisor" });
        expect(told(id).at(-1)).toMatch(/^Anda sudah punya BUY 0,1 lot XAUUSD\. Order ini menambahnya/);
      }
      // Asking also clears was_auto, which was set by hand above to see that it doesn't outlive
      // the question.
      expect([opens(), team.need(id).hand.was_auto]).toEqual([0, undefined]);
      expect([(await press()).status, opens()]).toEqual(["active", 2]);
    },
  );

  test.each([
    ["by itself", {}, false],
    ["by its user's press", { mode: "advisor" }, true],
  ] as const)("a case sends nothing %s where the stops would end the day beyond its limit", async (_, more, byUser) => {
    const { approved, desk, opens, call } = await teamCore({ limits: { max_daily_loss_usd: 150 } });
    const id = await approved({}, more);
    // This order loses 100 USD at its stop and the case's own another 100. Together that is 200
    // against a limit of 150, though each alone would be inside it.
    const other = { symbol: "XAUUSD", side: "SELL", volume: 0.1, sl: 2010, tps: [1990] };
    expect(await call("place_bracket_order", other)).toMatchObject({ executed: true });
    expect(await desk.execute(id, { byUser })).toMatchObject({
      outcome: "failed",
      summary: expect.stringMatching(/menjadi −200 USD; batas rugi harian 150 USD/),
    });
    // The one open is the bracket order from above; the case has added none.
    expect(opens()).toBe(1);
  });

  // The pause lasts 30 minutes after the news. At 20 minutes it has 10 left and the case waits for
  // a press; at 5 it has 25 left, and the case fails at once.
  test.each([
    ["auto", 20],
    ["advisor", 20],
    ["auto", 5],
    ["advisor", 5],
  ] as const)(
    "the pause around news stands in the checks (%s, %d min after it), and the order waits if it ends in time",
    async (mode, minutes) => {
      const { approved, desk, opens, terminal, team } = await teamCore({ limits: { news_block_minutes: 30 } });
      const release = (minutes: number) => {
        const now = terminal.market.clock.server();
        // An hour away, so it lies outside the 30 minutes and doesn't pause anything by itself. It
        // is still named in the failed check, which looks at the whole time of the plan.
        const next = { ...CPI, event: "FOMC", time: now + 3600 };
        terminal.setCalendar([{ ...CPI, time: now - minutes * 60 }, next]);
      };
      release(minutes);
      const id = await approved({}, { mode });
      const failed = team.need(id).risk.checks.filter(({ ok }) => !ok);
      const why = `Berita besar USD (CPI) ${minutes} menit lalu. Order baru dijeda 30 menit sebelum dan sesudahnya.`;
      expect(failed.map(checkTexts)).toEqual([
        { name: "Berita besar selama rencana", found: `${why} USD FOMC, 60 menit lagi` },
      ]);
      const press = () => desk.execute(id, { byUser: true });
      const sent = mode === "auto" ? desk.execute(id) : press();
      if (minutes === 5)
        return expect(await sent).toMatchObject({ outcome: "failed", summary: expect.stringContaining(why) });
      if (mode === "auto") expect(await sent).toMatchObject({ status: "approved", mode: "advisor" });
      else await expect(sent).rejects.toThrow("is 20 min ago");
      expect(opens()).toBe(0);
      // One minute past the pause. The same approval is now sent without another review.
      release(31);
      expect([(await press()).status, opens()]).toEqual(["active", 2]);
    },
  );

  // The candle falls to 1984, under the market plan's stop of 1990 and the limit plan's of 1985.
  // Dated an hour ahead it lies after the plan and ends both. The breakout enters at 2005, which
  // the candle's high of 2000 never reached, so its stop didn't count yet. A candle from before
  // the plan says nothing about it.
  test.each<[string, Partial<TeamPlan>, number, unknown[]]>([
    ["a market order's stop since its plan", {}, 1, ["expired", 0]],
    ["a limit order's stop since its plan", LIMIT, 1, ["expired", 0]],
    ["a breakout's stop before its entry", { order_type: "stop", entry_from: 2005, entry_to: 2005 }, 1, [null, 2]],
    ["a stop before the plan was made", {}, -1, [null, 2]],
  ])("the late press of its user, once the price has met %s and come back", async (_, plan, hours, after) => {
    // With no offset the broker's time is UTC, so the candle's time can be worked out from
    // Date.now().
    const { approved, desk, terminal, opens } = await teamCore({}, { utcOffset: 0 });
    const id = await approved(plan, { mode: "advisor" });
    const time = Math.floor(Date.now() / 1000) + hours * 3600;
    const candle = { time, open: 2000, high: 2000, low: 1984, close: 2000, tick_volume: 9, spread: 0 };
    terminal.fault("candles", { answer: [candle] });
    expect([(await desk.execute(id, { byUser: true })).outcome, opens()]).toEqual(after);
  });

  // The approval was for 0.1 lot, 100 USD at the stop and 1% of 10,000. With 5,000 left the same
  // share is 50 USD, which buys 0.05 lot. With 1,500 it is 15 USD, or 0.015 lot, and the case goes
  // back to its review with nothing sent.
  test.each([
    [5000, "0,05"],
    [1500, undefined],
  ])("with %d left, an approval that has waited sends no more than its risk still buys", async (left, lot) => {
    const { approved, desk, terminal, opens, told, team } = await teamCore();
    const id = await approved({}, { mode: "advisor" });
    // A negative deposit takes money out, so the balance is exactly left.
    terminal.deposit(left - 10_000);
    const after = await desk.execute(id, { byUser: true });
    if (lot === undefined) return expect([after.status, opens()]).toEqual(["risk_review", 0]);
    expect(after.execution?.lot).toBe(0.05);
    expect(team.notes(id).find(({ kind }) => kind === "filled")?.data).toMatchObject({ lot: 0.05, was: 0.1 });
    expect(told(id).join()).toContain(`jadi lotnya ${lot}, bukan 0,1.`);
  });

  test("a price outside the range sends the case back once, and then it has expired", async () => {
    const { approved, desk, terminal, call } = await teamCore();
    const id = await approved();
    terminal.setPrice("XAUUSD", 2003);
    // The old approval goes with its lock, so the case can't be sent again until the risk role has
    // decided anew.
    expect(await desk.execute(id)).toMatchObject({ status: "risk_review", risk: { lock: null, decision: null } });
    await begin(callerNamed(`team:risk:${id}`), () =>
      call("submit_risk_review", { decision: "approve", reason: "go" }),
    );
    // The price is still at 2003. The case has had its one return, so this time it ends.
    expect([(await desk.execute(id)).outcome, terminal.sent]).toEqual(["expired", 0]);
  });

  test("an approval that comes back for another review never buys more than its user has read of", async () => {
    const { open, team, desk, terminal, told } = await teamCore();
    const id = open({ mode: "advisor" });
    const decide = async (decision: "approve" | "approve_reduced", max_lot?: number) => {
      await desk.riskChecks(id);
      return team.move(id, submitRiskReview("risk", { decision, max_lot, reason: "So." })).risk;
    };
    team.move(id, start());
    team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
    // The user reads 0.02 lot here, and this is the number that the lock must keep through the
    // second review.
    await decide("approve_reduced", 0.02);
    terminal.setPrice("XAUUSD", 2003);
    expect((await desk.execute(id, { byUser: true })).status).toBe("risk_review");
    terminal.setPrice("XAUUSD", 2000);
    // The second review approves in full, and its own lot is 0.1. The lock stays at 0.02 all the
    // same, and the decision is turned into a reduced one, so that the press below can't buy five
    // times what was read.
    expect(await decide("approve")).toMatchObject({ decision: "approve_reduced", lot: 0.1, lock: { lot: 0.02 } });
    expect(told(id)).toContain("Lotnya tetap 0,02 seperti disetujui sebelumnya, bukan 0,1.");
    expect((await desk.execute(id, { byUser: true })).execution?.lot).toBe(0.02);
  });

  test.each([false, true])(
    "a broker is let no further than the entry range, and the case tells of one that went (lost answer: %s)",
    async (isLost) => {
      const { approved, desk, terminal, told } = await teamCore();
      const id = await approved({ entry_to: 2000.4, tps: [2010] });
      terminal.account.slippage = 3;
      if (isLost) terminal.fault("trade", { drop: "after", times: 1, match: isOpening });
      await desk.execute(id);
      await vi.waitUntil(async () => (await desk.recover(id)).status === "active");
      const sent = terminal.commands("trade").find(({ params }) => isOpening(params));
      // The price is 2000 and the range ends at 2000.4. The room of 0.4 is passed to the broker as
      // 40 points of 0.01.
      expect(sent?.params.deviation).toBe("40");
      // The lot is 0.09. Planned to 2000.4, its stop at 1990 costs 0.09 * 100 * 10.4 = 93.60 USD.
      // With the slippage of 3 it filled at 2003, and 0.09 * 100 * 13 is 117.
      expect(told(id).join()).toContain("rugi di stop sekarang 117 USD, bukan 93,60 USD");
    },
  );

  test("the order stays back when the price leaves its range while the terminal checks it", async () => {
    const { approved, desk, terminal, opens, told } = await teamCore();
    const id = await approved();
    terminal.fault("trade", { delay: 60, match: ({ dry }) => dry === "1" });
    const sending = desk.execute(id);
    await terminal.next("trade");
    // Just past the end of the range at 2000 while the check is under way. The price has to be
    // looked at again after the check, since the one read before it was still good.
    terminal.setPrice("XAUUSD", 2001, 0);
    expect([(await sending).status, opens()]).toEqual(["risk_review", 0]);
    expect(told(id).at(-1)).toContain("melewati batas entry yang direncanakan (2000)");
  });

  test("with one order refused, the case holds the lots that were sent and says so", async () => {
    const { approved, desk, terminal, told } = await teamCore();
    const id = await approved();
    terminal.fault("trade", { refuse: "no money", match: (params) => isOpening(params) && params.tp === "2020" });
    // The order with the target of 2020 is refused, so the execution has one ticket and half of
    // the lots.
    expect((await desk.execute(id)).execution).toMatchObject({ lot: 0.05, tickets: [expect.any(Number)] });
    expect(told(id).at(-1)).toMatch(/^Hanya 1 dari 2 order.*no money/);
    terminal.setPrice("XAUUSD", 1990);
    // 0.05 lot loses 50 USD over the 10 to the stop. R is measured by the risk of what was sent,
    // so this is -1; measured by the planned 0.1 lot it would be -0.5.
    expect((await desk.track(id)).execution).toMatchObject({ profit: -50, r: -1 });
  });

  test("an order whose answer was lost is found by its comment, also when it shows late, and is protected", async () => {
    const { approved, desk, terminal, opens, told } = await teamCore();
    const id = await approved({ tps: [2010], breakeven_at: 4 });
    // The order is carried out and only its answer is lost. The desk can't know that, so it has to
    // search for it and must not send again.
    terminal.fault("trade", { drop: "after", match: isOpening });
    // The faults ask this at each request, so the lists are answered as usual until the order is
    // out and are then empty twice. The first looks find nothing, and that must not count as a
    // refusal.
    const lost = () => opens() > 0;
    terminal.fault("positions", { answer: [], times: 2, match: lost });
    terminal.fault("history", { answer: [], times: 2, match: lost });
    await desk.execute(id);
    await vi.waitUntil(async () => (await desk.recover(id)).status !== "approved");
    expect([opens(), told(id).at(-1)]).toEqual([1, "Aturan pengaman dipasang di EA: SL ke entry di +4."]);
  });

  test("an order of which a part was closed before it was found counts with all its lots", async () => {
    const { approved, desk, terminal } = await teamCore();
    const id = await approved({ tps: [2010] });
    terminal.fault("trade", { drop: "after", match: isOpening });
    // Used for what it does and not for its result: it returns false, so the list is answered as
    // usual, but a part is closed just before. The volume is tested to let that happen once.
    const closesPart = () => {
      const [position] = terminal.account.positions.values();
      if (position?.volume === 0.1) terminal.close(position.ticket, 0.01);
      return false;
    };
    terminal.fault("positions", { answer: [], match: closesPart });
    await desk.execute(id);
    // The list shows 0.09 by now. The case must count the 0.1 that was bought, or its lot would be
    // too small by what was closed in between.
    expect((await desk.recover(id)).execution).toMatchObject({ lot: 0.1 });
    expect([...terminal.account.positions.values()]).toMatchObject([{ volume: 0.09 }]);
  });

  test.each(["", " and lost the answer"])(
    "levels that the broker left out%s are set right after the fill",
    async (lost) => {
      const { approved, desk, terminal, told } = await teamCore();
      const id = await approved();
      terminal.account.takesLevels = false;
      if (lost) terminal.fault("trade", { drop: "after", times: 1, match: isOpening });
      await desk.execute(id);
      await vi.waitUntil(async () => (await desk.recover(id)).status === "active");
      const positions = [...terminal.account.positions.values()];
      // How many positions there are depends on the answer: a lost one keeps the second order from
      // being sent at once. Cutting the targets to the number of positions lets one expectation
      // serve both.
      expect(positions).toMatchObject([2010, 2020].slice(0, positions.length).map((tp) => ({ sl: 1990, tp })));
      expect(told(id).filter((text) => text.includes("ZUV sudah memasangnya"))).toHaveLength(1);
      expect((await desk.track(id)).status).toBe("active");
      // The levels were set by the program, and this one wasn't. A stop at 1980 is the user's,
      // which shows that the earlier change from none to 1990 wasn't taken for theirs.
      positions[0].sl = 1980;
      await vi.waitUntil(async () => (await desk.track(id)).outcome === "taken_over");
    },
  );

  test("levels that the broker left out are set while the order's answer is still awaited", async () => {
    const { approved, desk, terminal, rt, key, told } = await teamCore();
    const id = await approved();
    terminal.account.takesLevels = false;
    // The second order is filled but never answered, so execute keeps waiting and can't set the
    // levels itself. The separate look for missing levels has to do it meanwhile.
    terminal.fault("trade", { silent: true, match: (params) => isOpening(params) && params.tp === "2020" });
    const sending = desk.execute(id);
    const positions = () => [...terminal.account.positions.values()];
    await vi.waitUntil(() => positions().length === 2);
    const again = () => asProgram(() => lookForMissing(rt.accounts.get(key)!), rt.accounts.get(key));
    await vi.waitUntil(() => again().then(() => positions().every(({ sl }) => sl)), { timeout: 5000 });
    expect(positions()).toMatchObject([2010, 2020].map((tp) => ({ sl: 1990, tp })));
    // Breaking the connection ends the wait for the silent answer. The case then finds both
    // positions with their levels and must not report them as unprotected.
    terminal.drop();
    expect((await sending).status).toBe("active");
    expect(told(id).join()).not.toContain("TANPA");
    expect(told(id).join()).toContain("ZUV sudah memasangnya");
  });

  test("a position that is closed for its missing levels while its answer is awaited is told so", async () => {
    const { approved, desk, terminal, told } = await teamCore({ hooks: { waitingOrdersMs: 100 } });
    const id = await approved({ tps: [2010] });
    terminal.account.takesLevels = false;
    terminal.fault("trade", { silent: true, times: 1, match: isOpening });
    const sending = desk.execute(id);
    await vi.waitUntil(() => terminal.account.positions.size);
    // Under the planned stop of 1990 while the position has none. A stop can't be set above the
    // price any more, so closing is what is left.
    terminal.setPrice("XAUUSD", 1985, 0);
    await vi.waitUntil(() => terminal.account.positions.size === 0, { timeout: 5000 });
    terminal.drop();
    await sending;
    await vi.waitUntil(async () => (await desk.recover(id)).execution);
    // The case learns of the position and of its end only now, in two steps: recover finds the
    // order, and track then finds it closed. The note about the closing must appear once, though
    // two ways lead to it.
    await vi.waitUntil(async () => (await desk.track(id)).outcome);
    expect(told(id).filter((text) => text.includes("ZUV sudah menutup posisinya"))).toHaveLength(1);
  });

  test("levels that the broker refuses are tried again until they are set, and the case says how it stands", async () => {
    const { approved, desk, terminal, told, rt, key, team } = await teamCore();
    const id = await approved({ tps: [2010] });
    terminal.account.takesLevels = false;
    // fault returns a function that takes the fault away again, so calling isFixed below lets the
    // broker accept the levels from then on.
    const isFixed = terminal.fault("trade", { refuse: "Invalid stops", match: ({ action }) => action === "modify" });
    await desk.execute(id);
    await desk.track(id);
    expect(team.need(id)).toMatchObject({ status: "active", summary: expect.stringContaining("TANPA stop loss") });
    isFixed();
    const [position] = terminal.account.positions.values();
    // Does by hand what the program does from time to time. It is repeated until the stop is
    // there, since one call needn't try again.
    const again = () => asProgram(() => lookForMissing(rt.accounts.get(key)!), rt.accounts.get(key));
    await vi.waitUntil(() => again().then(() => position.sl), { timeout: 8000 });
    expect(position).toMatchObject({ sl: 1990, tp: 2010 });
    // A summary of null tells that the warning is gone. The case has stayed active throughout, so
    // a stop that comes late doesn't look like the user's.
    await vi.waitUntil(async () => (await desk.track(id)).summary === null);
    expect([team.need(id).status, told(id).at(-1)]).toEqual([
      "active",
      `SL dan TP posisi #${position.ticket} sekarang terpasang.`,
    ]);
  });

  test("in simulation no stop is set, and what still has none is listed until its user has set it", async () => {
    const { approved, desk, terminal, rt, key } = await teamCore();
    const id = await approved({ tps: [2010] });
    terminal.account.takesLevels = false;
    const isFixed = terminal.fault("trade", { refuse: "Invalid stops", match: ({ action }) => action === "modify" });
    await desk.execute(id);
    // Simulation is switched on after the real order has filled. From then on no stop may be set
    // for it either, although the broker would take it again once the fault is gone.
    rt.setDryRun(true);
    isFixed();
    const [position] = terminal.account.positions.values();
    const look = () => asProgram(() => lookForMissing(rt.accounts.get(key)!), rt.accounts.get(key));
    const bare = () => armedAccounts(rt).find(({ account }) => account === key)?.positions_without_stop;
    await look();
    // The position is still without a stop and its ticket is listed, so that the user can act on
    // it.
    expect([position.sl, bare()]).toEqual([0, [position.ticket]]);
    position.sl = 1990;
    await vi.waitUntil(() => look().then(() => !bare()));
  });

  // 1985 is under the stop of 1990 and 2015 over the target of 2010. On either side the position
  // should have been closed already, so setting the level now would be of no use.
  test.each([1985, 2015])("without its levels, a position whose price is past them at %d is closed", async (price) => {
    const { approved, desk, terminal, told } = await teamCore();
    const id = await approved({ tps: [2010], trail_distance: 5 });
    terminal.account.takesLevels = false;
    // Moves the price as soon as there is a position, at the very request that lists it. It
    // returns false, so the list itself is answered as usual.
    const runs = () => {
      if (terminal.account.positions.size > 0) terminal.setPrice("XAUUSD", price, 0);
      return false;
    };
    terminal.fault("positions", { match: runs });
    await desk.execute(id);
    expect(terminal.account.positions.size).toBe(0);
    expect(told(id).join()).toContain("ZUV sudah menutup posisinya");
    // The plan also had a trailing stop. A position that is closed at once must not get the rule,
    // nor a note that says so.
    expect(told(id).join()).not.toContain("Aturan pengaman");
    expect((await desk.track(id)).outcome).toBe("executed");
  });

  test("while its levels are refused, a position is closed as soon as the price is past them, all of it", async () => {
    const { approved, desk, terminal, rt, key, told: noted } = await teamCore();
    const { account } = terminal;
    const id = await approved({ tps: [2010] });
    account.takesLevels = false;
    terminal.fault("trade", { refuse: "Modification disabled", match: ({ action }) => action === "modify" });
    await desk.execute(id);
    const again = () => asProgram(() => lookForMissing(rt.accounts.get(key)!), rt.accounts.get(key));
    terminal.setPrice("XAUUSD", 1989, 0);
    // The broker closes 0.4 of what is asked: 0.04 of 0.1 lot, which leaves 0.06. The next look
    // must go on with the rest and not take the position as done.
    account.filledPart = 0.4;
    await again();
    expect([...account.positions.values()]).toMatchObject([{ volume: 0.06 }]);
    account.filledPart = 1;
    await again();
    expect(account.positions.size).toBe(0);
    const told = rt.events.recent({ account: key, kind: "warning", limit: 2 });
    // The newest comes first: the second close, which finished it, and then the one that closed
    // 0.04 of 0.1.
    expect(told.map(({ data }) => data.why)).toMatchObject([
      [{ code: "closed_past_level", facts: { level: 1990 } }],
      [{ code: "closed_in_part", facts: { filled: 0.04, volume: 0.1 } }],
    ]);
    await desk.track(id);
    expect(noted(id).slice(-2)).toEqual([expect.stringContaining("ZUV sudah menutup posisinya"), "Position closed"]);
  });

  test("an order that never arrived is called refused only after six looks", async () => {
    const { approved, desk, terminal, rt, key, opens, team } = await teamCore();
    const id = await approved();
    // Lost before it reaches the broker, so the lists are empty because there is no order. The
    // desk can't tell this from an order that shows late, hence the repeated looks.
    terminal.fault("trade", { drop: "before", match: isOpening });
    const looks = vi.spyOn(rt.resolve(key).broker, "getPendingOrders");
    await desk.execute(id);
    await vi.waitUntil(async () => (await desk.recover(id)).outcome === "failed");
    expect(looks.mock.calls.length).toBeGreaterThanOrEqual(6);
    expect(team.need(id).summary).toBe("Order tidak terkirim: sambungan terputus");
    // The one open is the command that was lost. The second order wasn't sent after it, and the
    // first wasn't repeated.
    expect([opens(), terminal.account.positions.size]).toEqual([1, 0]);
  });

  test("the empty lists of a terminal without its broker don't make a lost order a refused one", async () => {
    const { approved, desk, terminal, opens, key } = await teamCore();
    const id = await approved({ tps: [2010] });
    terminal.fault("trade", { drop: "after", match: isOpening });
    const away = () => !terminal.account.brokerConnected;
    // Without its broker the terminal answers with empty lists that look like those after a
    // refusal. Up to 99 of them are given here, many more than the looks after which an order
    // counts as refused.
    for (const list of ["positions", "history"] as const) terminal.fault(list, { answer: [], times: 99, match: away });
    const sending = desk.execute(id);
    // Looks each millisecond, to cut the broker off after the fill and before the desk has
    // searched for the order.
    await vi.waitUntil(() => terminal.account.positions.size, { interval: 1 });
    terminal.account.brokerConnected = false;
    await sending;
    await vi.waitUntil(() => desk.reaches(key));
    // The case stays undecided, and its summary names the comment by which the user can find the
    // order.
    expect(await desk.recover(id)).toMatchObject({ status: "approved", summary: expect.stringContaining(`tim#${id}`) });

    terminal.account.brokerConnected = true;
    await vi.waitUntil(async () => (await desk.recover(id)).status === "active", { timeout: 5000 });
    expect(opens()).toBe(1);
  });

  test("an order that its user cancelled while it was being sent is withdrawn once it is found", async () => {
    const { approved, desk, terminal, key } = await teamCore();
    const id = await approved({ ...LIMIT, tps: [2010] });
    terminal.fault("trade", { drop: "after", match: isOpening });
    const sending = desk.execute(id);
    await vi.waitUntil(() => terminal.account.orders.size, { interval: 1 });
    await terminal.offline();
    await sending;
    // Refused for now, since nobody knows whether there is an order to withdraw. The wish itself
    // is kept: below, without another cancel, the order is withdrawn once it is found, and the
    // case ends with the reason given here.
    await expect(desk.cancel(id, "no")).rejects.toThrow("not known yet");
    await terminal.online();
    await vi.waitUntil(() => desk.reaches(key));
    await desk.recover(id);
    await desk.track(id);
    expect(await desk.track(id)).toMatchObject({ outcome: "cancelled", summary: "no" });
    expect(terminal.account.orders.size).toBe(0);
  });

  test("while the line stays away the case is neither failed, sent again nor cancelled; then it has its result", async () => {
    const { approved, desk, terminal, opens, key } = await teamCore();
    const id = await approved({ tps: [2010] });
    terminal.fault("trade", { silent: true, match: isOpening });
    const sending = desk.execute(id);
    await vi.waitUntil(opens);
    await terminal.offline();
    expect(await sending).toMatchObject({ status: "approved", summary: expect.stringContaining(`tim#${id}`) });
    // While the fate of the order is open, a second execute could buy twice and a cancel could
    // leave a live order without its case. Both are refused until the line is back.
    await expect(desk.execute(id)).rejects.toThrow("already sent");
    await expect(desk.cancel(id, "no")).rejects.toThrow("not known yet");

    // The target is reached while the program is cut off. The result has to come from the broker's
    // history: 0.1 lot over 10 is 100 USD, or 1 R.
    terminal.setPrice("XAUUSD", 2010);
    await terminal.online();
    await vi.waitUntil(() => desk.reaches(key));
    await desk.recover(id);
    expect(await desk.track(id)).toMatchObject({
      outcome: "executed",
      summary: null,
      execution: { profit: 100, r: 1 },
    });
    expect(opens()).toBe(1);
  });
});

describe("a waiting entry", () => {
  // Gives a case whose limit orders lie at the broker. The orders are the terminal's own objects,
  // so a test that changes one plays the user who edits it in MT5.
  async function waiting(plan = {}) {
    const core = await teamCore();
    const id = await core.approved({ ...LIMIT, ...plan });
    expect((await core.desk.execute(id)).status).toBe("waiting_entry");
    return { ...core, id, orders: [...core.terminal.account.orders.values()] };
  }

  // At 1995 the stop of 1985 is 10 away and costs 100 USD. In the jump it fills at 1990, 5 from
  // the stop, and costs 50. Both are -1 R, since the risk is counted from the real fill price.
  test.each([
    ["at its price", 1995, { profit: -100, r: -1 }],
    ["in a jump", 1990, { profit: -50, r: -1 }],
  ])("that fills %s and closes between two looks has its result", async (_, price, result) => {
    const { id, desk, terminal } = await waiting();
    terminal.setPrice("XAUUSD", price);
    terminal.setPrice("XAUUSD", 1985);
    expect(await desk.track(id)).toMatchObject({ outcome: "executed", execution: { price, ...result } });
  });

  test.each(["takes", "refuses"])(
    "that fills without its levels, which the broker then %s, stays the team's",
    async (how) => {
      const { id, desk, terminal, told, rt, key, team } = await waiting({ tps: [2010, 2020] });
      await desk.track(id);
      const refuse = "Modification disabled";
      // Either the function that ends the refusal or false. It serves below as the test for the
      // second variant too.
      const isTaken =
        how === "refuses" && terminal.fault("trade", { refuse, match: ({ action }) => action === "modify" });
      terminal.setPrice("XAUUSD", 1995, 0);
      const positions = [...terminal.account.positions.values()];
      // Takes the levels off right after the fill, as a broker does that opens the position
      // without them. The desk must see this as missing and not as the user's doing.
      for (const position of positions) Object.assign(position, { sl: 0, tp: 0 });
      await desk.track(id);
      expect((await desk.track(id)).status).toBe("active");
      if (isTaken) {
        expect(team.need(id).summary).toContain("TANPA stop loss");
        isTaken();
        const again = () => asProgram(() => lookForMissing(rt.accounts.get(key)!), rt.accounts.get(key));
        await vi.waitUntil(() => again().then(() => positions.every(({ sl }) => sl)), { timeout: 8000 });
        await vi.waitUntil(async () => (await desk.track(id)).summary === null);
      }
      expect(positions).toMatchObject([
        { sl: 1985, tp: 2010 },
        { sl: 1985, tp: 2020 },
      ]);
      expect([team.need(id).status, told(id).join()]).toEqual([
        "active",
        expect.stringMatching(/sudah memasangnya|sekarang terpasang/),
      ]);
      // A stop moved after the levels were restored is the user's again, so the allowance for
      // missing levels doesn't last.
      positions[0].sl = 1980;
      await vi.waitUntil(async () => (await desk.track(id)).outcome === "taken_over");
    },
  );

  test("whose price is jumped over tells once what all of it risks by now", async () => {
    const stop = { order_type: "stop", entry_from: 2005, entry_to: 2005, sl: 1995 } as const;
    const { id, desk, terminal, told, rt, key } = await waiting(stop);
    rt.resolve(key).guard.limits.max_risk_per_trade_usd = 110;
    await desk.track(id);
    // The stop order of 2005 fills at 2009, 14 over its stop of 1995: 0.1 * 100 * 14 = 140 USD,
    // past the 110 allowed. The second look must not say it again.
    terminal.setPrice("XAUUSD", 2009);
    await desk.track(id);
    await desk.track(id);
    expect(told(id).filter((text) => text.includes("di atas batas risiko per order (110 USD)"))).toEqual([
      expect.stringContaining("rugi di stop sekarang 140 USD"),
    ]);
  });

  test("that fills while it is being cancelled is an open position", async () => {
    const { id, desk, terminal, team, told } = await waiting();
    // Lets the price reach the entry at the moment of the real cancel. The broker then has a
    // position and no order, and the case has to follow that instead of ending as cancelled.
    const fills = (params: Record<string, unknown>) => {
      if (cancels(params)) terminal.setPrice("XAUUSD", 1995);
      return false;
    };
    terminal.fault("trade", { match: fills });
    await expect(desk.cancel(id, "no")).rejects.toThrow("open position");
    expect([team.need(id).status, told(id).at(-1)]).toEqual([
      "active",
      "Order sudah terisi sebelum sempat dibatalkan.",
    ]);
  });

  test("is cancelled at the broker; a refusal leaves the case as it was", async () => {
    const { id, desk, terminal, rt } = await waiting();
    rt.setDryRun(true);
    await expect(desk.cancel(id, "no")).rejects.toThrow("simulation (DRY_RUN) is on");
    rt.setDryRun(false);
    // Both orders still lie there. The refused cancel has neither ended the case nor left a wish
    // behind that would cancel them at this look.
    expect([(await desk.track(id)).status, terminal.account.orders.size]).toEqual(["waiting_entry", 2]);
    expect(await desk.cancel(id, "no")).toMatchObject({ outcome: "cancelled", summary: "no" });
    expect(terminal.account.orders.size).toBe(0);
  });

  test.each([
    ["at its end", "belum bisa dibatalkan", { outcome: "expired" }],
    ["for its user", "no", { outcome: "cancelled", summary: "no" }],
  ])("that the broker doesn't let go %s is cancelled as soon as it does", async (when, text, ended) => {
    const { id, desk, terminal, clock, rt } = await waiting();
    const refuse = "order rejected by the broker: retcode 10029 Order or position frozen";
    const mend = terminal.fault("trade", { refuse, match: cancels });
    const tries = () => terminal.commands("trade").filter(({ params }) => cancels(params)).length;
    if (when === "for its user") await expect(desk.cancel(id, "no")).rejects.toThrow("goes on cancelling it");
    else clock.ahead = 3_600_000;
    for (let i = 0; i < 3; i++) {
      const { status, summary } = await desk.track(id);
      // Two tries, one for each order, and no more over three looks: the clock stands still, and a
      // refused cancel isn't repeated until some time has passed.
      expect([status, summary, tries()]).toEqual(["waiting_entry", expect.stringContaining(text), 2]);
    }
    mend();
    rt.setDryRun(true);
    // Far enough for another try, but in simulation nothing may be cancelled at the broker. Once
    // that is off, the next look does it, and the case ends for the reason it had from the start.
    clock.ahead += 10_000;
    expect([(await desk.track(id)).status, terminal.account.orders.size]).toEqual(["waiting_entry", 2]);
    rt.setDryRun(false);
    expect([await desk.track(id), terminal.account.orders.size]).toEqual([expect.objectContaining(ended), 0]);
  });

  test("that fills after its cancel was refused is an open position with the plan's rule", async () => {
    const { id, desk, terminal, clock } = await waiting({ tps: [2010], breakeven_at: 5, trail_distance: 6 });
    const refuse = "order rejected by the broker: retcode 10029 Order or position frozen";
    terminal.fault("trade", { refuse, match: cancels });
    clock.ahead = 3_600_000;
    await desk.track(id);
    // Past its time and with a refused cancel, the order still fills. It must be treated like any
    // other position, with its rule set and the summary about the cancel cleared.
    terminal.setPrice("XAUUSD", 1995);
    expect(await desk.track(id)).toMatchObject({ status: "active", summary: null });
    expect(terminal.expert.autos.size).toBe(1);
  });

  test("is cancelled at once while another case sends its orders", async () => {
    const { id, approved, desk, terminal, opens, team } = await waiting();
    terminal.setPrice("EURUSD", 1.1, 0);
    const euro = { entry_from: 1.099, entry_to: 1.101, sl: 1.09, tps: [1.11, 1.12] };
    const other = await approved(euro, { symbol: "EURUSD" });
    // Keeps the other case in the middle of its sending for 300 ms. If the desk did one case after
    // another, the cancel would have to wait for that.
    terminal.fault("trade", { delay: 300, times: 1, match: isOpening });
    const sending = desk.execute(other);
    // Two of the opens are this case's own limit orders; the third is the first of the other case.
    await vi.waitUntil(() => opens() > 2);
    expect((await desk.cancel(id, "no")).outcome).toBe("cancelled");
    expect([terminal.account.orders.size, team.need(other).status]).toEqual([0, "approved"]);
    expect((await sending).status).toBe("active");
  });

  test("expires in time, also under the pause and when the answer is lost, and the user is not blamed", async () => {
    const { id, desk, terminal, clock, rt, key } = await waiting({ tps: [2010] });
    // By the computer's clock alone no time is over.
    clock.wrong = 12 * 3_600_000;
    expect([(await desk.track(id)).status, terminal.account.orders.size]).toEqual(["waiting_entry", 1]);
    clock.wrong = 0;
    rt.setAiPause(true, "user");
    clock.ahead = 3_600_000;
    // The cancel is carried out but its answer is lost, so this look fails. Later looks find the
    // order gone and must see it as expired, not as deleted by the user.
    terminal.fault("trade", { drop: "after", match: cancels });
    await expect(desk.track(id)).rejects.toThrow();
    await vi.waitUntil(() => desk.reaches(key));
    await desk.track(id);
    expect([(await desk.track(id)).outcome, terminal.account.orders.size]).toEqual(["expired", 0]);
  });

  test("is removed by the broker when the program wasn't there to cancel it, and has then expired", async () => {
    const { id, desk, terminal, clock, orders } = await waiting();
    const life = orders.map(({ time_expiration, time_setup }) => (time_expiration - time_setup) / 60);
    // The broker gets 62 minutes and the program cancels at 60. The two minutes between leave the
    // program time to do it first; the broker's limit is for when it isn't running.
    expect(life).toEqual([expect.closeTo(62, 0), expect.closeTo(62, 0)]);
    terminal.account.orders.clear();
    clock.ahead = 62 * 60_000;
    await desk.track(id);
    expect((await desk.track(id)).outcome).toBe("expired");
  });

  test.each(["as it was", "by its user"])(
    "outlives a start of its terminal that lists nothing at first, %s",
    async (whose) => {
      const { id, desk, terminal, key, orders } = await waiting({ breakeven_at: 5 });
      await desk.track(id);
      // Makes the stop differ from the plan, so the case ends as taken over. It is still followed
      // for the break-even that its orders are owed, and that must outlive the start as well.
      if (whose === "by its user") for (const { ticket } of orders) terminal.account.orders.get(ticket)!.sl -= 1;
      const { outcome, hand } = await desk.track(id);
      expect(outcome).toBe(whose === "by its user" ? "taken_over" : null);
      await terminal.offline();
      await sleep(2100);
      // A terminal that has just started: no snapshot, and lists that are empty though the orders
      // are there. Four looks must not conclude that somebody deleted them.
      const load = [
        terminal.fault("snapshot", { refuse: "busy" }),
        terminal.fault("orders", { answer: [] }),
        terminal.fault("positions", { answer: [] }),
      ];
      await terminal.online();
      await vi.waitUntil(() => desk.reaches(key));
      for (let look = 0; look < 4; look++) await desk.track(id);
      for (const end of load) end();
      const now = await desk.track(id);
      // The tickets still owed a rule must be the same too; losing them would leave a later fill
      // without its break-even.
      expect([now.outcome, now.hand.owed]).toEqual([outcome, hand.owed]);
    },
  );

  test("on a symbol that takes no order with an end is sent without one, and tells when it filled too late", async () => {
    const { approved, desk, terminal, opens, clock, told } = await teamCore();
    const id = await approved(LIMIT);
    const refuse = "broker check failed: retcode 10022 Invalid expiration";
    // Refuses just the commands that carry an expiration, so the same order without one goes
    // through.
    terminal.fault("trade", { refuse, match: ({ expiration }) => expiration !== undefined });
    expect([(await desk.execute(id)).status, opens()]).toEqual(["waiting_entry", 2]);
    await desk.track(id);
    expect(told(id).at(-1)).toContain("tidak menerima batas waktu");
    // With nobody there to cancel it.
    clock.ahead = 3 * 3_600_000;
    terminal.setPrice("XAUUSD", 1995);
    expect([(await desk.track(id)).status, told(id).at(-1)]).toEqual([
      "active",
      expect.stringContaining("setelah batas waktunya (60 menit) lewat"),
    ]);
  });

  test("that fills and closes while the program is away has its broker's times", async () => {
    const minute = 60_000;
    const away = { ahead: 0 };
    // The terminal gets a clock of its own here, so the price can move at chosen times while the
    // desk notices nothing.
    const { approved, desk, terminal, clock, team } = await teamCore({}, { clock: () => Date.now() + away.ahead });
    const id = await approved({ ...LIMIT, tps: [2010] });
    const { execution: sent } = await desk.execute(id);
    away.ahead = 30 * minute;
    terminal.setPrice("XAUUSD", 1995);
    away.ahead = 90 * minute;
    terminal.setPrice("XAUUSD", 2010);
    away.ahead = 5 * 24 * 60 * minute;
    clock.ahead = away.ahead;
    const { execution } = await desk.track(id);
    const minutesIn = (at?: string | null) => Math.round((Date.parse(at ?? "") - Date.parse(sent!.sent_at)) / minute);
    const steps = team.notes(id).flatMap(({ kind, at }) => (/filled|closed/.test(kind) ? minutesIn(at) : []));
    // The look comes five days later. The fill and the close must still stand at 30 and 90
    // minutes, in the execution as well as in the notes, and not at the time of the look.
    expect([minutesIn(execution?.filled_at), minutesIn(execution?.closed_at), ...steps]).toEqual([30, 90, 30, 90]);
  });

  test("whose orders fill apart is protected as they fill, and the rest is cancelled in time", async () => {
    const { id, desk, terminal, clock, orders } = await waiting({ tps: [2010, 2020, 2030], trail_distance: 30 });
    const rules = () =>
      terminal.commands("trade").filter(({ params }) => params.action === "auto" && params.dry === "0");
    // Fills two of the three orders one at a time, by hand, since a price would fill them
    // together. After the first there must be 1 rule and 2 orders left, after the second 2 rules
    // and 1 order.
    for (const [filled, { ticket, symbol, volume, sl, tp, magic, comment }] of orders.slice(0, 2).entries()) {
      terminal.account.orders.delete(ticket);
      terminal.account.fill({
        ticket,
        symbol,
        side: "BUY",
        volume,
        price: 1995,
        sl,
        tp,
        magic,
        comment,
        own: true,
        reason: "EXPERT",
      });
      await desk.track(id);
      expect([(await desk.track(id)).status, rules().length, terminal.account.orders.size]).toEqual([
        "active",
        filled + 1,
        2 - filled,
      ]);
    }
    // The hour is over for the third order, which is cancelled. The case stays active for the two
    // that filled.
    clock.ahead = 3_600_000;
    expect([(await desk.track(id)).status, terminal.account.orders.size]).toEqual(["active", 0]);
  });

  test("whose price reached the break-even and turned before anybody looked has its stop there, and goes on", async () => {
    const { id, desk, terminal } = await waiting({ breakeven_at: 8 });
    // The fill is at 1995 and break-even is due 8 above it, at 2003. The price of 2004 reached it,
    // so the stop belongs at the entry though the price is at 1998 by the first look.
    for (const price of [1995, 2004, 1998]) terminal.setPrice("XAUUSD", price);
    const positions = [...terminal.account.positions.values()];
    // The second of the opening tells nothing.
    for (const position of positions) position.time -= 5;
    for (let look = 0; look < 2; look++) expect((await desk.track(id)).status).toBe("active");
    expect(positions.map(({ sl, price_open }) => sl - price_open)).toEqual([0, 0]);
  });

  test("whose price had turned past the entry by then says so, until its stop can go there", async () => {
    const { id, desk, terminal, team, told, rt, key } = await waiting({ breakeven_at: 8 });
    // At 1990 the price is under the entry, where a stop for a BUY can't be set. The stop stays at
    // 1985 and the case says where it should be.
    for (const price of [1995, 2004, 1990]) terminal.setPrice("XAUUSD", price);
    const positions = [...terminal.account.positions.values()];
    for (const position of positions) position.time -= 5;
    await desk.track(id);
    const why = expect.stringMatching(/SL seharusnya di 1\.?995.* tetap di 1\.?985.*tutup posisinya\.$/);
    expect([team.need(id).summary, told(id).at(-1), positions[0].sl]).toEqual([why, why, 1985]);

    terminal.setPrice("XAUUSD", 2000);
    // At 2000 there is room above 1995 again. The look for owed stops moves it there, and the
    // warning goes away with it.
    await asProgram(() => lookForOwedStops(rt.resolve(key)));
    await vi.waitUntil(async () => (await desk.track(id)).summary === null);
    const moved = expect.stringContaining("ZUV sudah memindahkan SL ke");
    expect([team.need(id).status, told(id).at(-1), positions[0].sl]).toEqual(["active", moved, 1995]);
  });

  test("that opened and closed with a loss while nobody looked tells that its rule was never set", async () => {
    const { id, desk, terminal, told } = await waiting({ breakeven_at: 8 });
    // Break-even was due at 2003, but nobody set it before the price fell to the stop. The case
    // tells of this, since a user would expect a result near zero there.
    for (const price of [1995, 2004, 1985]) terminal.setPrice("XAUUSD", price);
    await desk.track(id);
    expect((await desk.track(id)).outcome).toBe("executed");
    expect(told(id).join()).toContain("sebelum break-even atau trailing stop");
  });

  test.each([
    ["break-even", { breakeven_at: 5 }, 1990],
    ["trailing stop", { trail_distance: 5 }, 1997],
  ])("whose stop the user has moved before anybody looked keeps it, though its %s is due", async (_, plan, sl) => {
    const { id, desk, terminal } = await waiting({ tps: [2050], ...plan });
    // At 2010 break-even would put the stop at 1995, and trailing by 5 at 2005. The user has set
    // 1990 or 1997 before the first look, so neither may be applied.
    for (const price of [1995, 2010]) terminal.setPrice("XAUUSD", price);
    const [position] = terminal.account.positions.values();
    position.sl = sl;
    expect((await desk.track(id)).outcome).toBe("taken_over");
    terminal.setPrice("XAUUSD", 2011);
    expect([position.sl, terminal.expert.autos.size]).toEqual([sl, 0]);
  });

  test.each(["seen open", "closed before anybody looked"])(
    "that fills in part and then stops out, %s, doesn't leave its rest waiting",
    async (when) => {
      const { id, desk, terminal, orders } = await waiting({ tps: [2010] });
      const { account } = terminal;
      const [{ ticket, volume }] = orders;
      terminal.fillPart(ticket, 0.01);
      if (when === "seen open") {
        expect([(await desk.track(id)).status, account.orders.size]).toEqual(["active", 1]);
      }
      // Closes the part of 0.01 lot at its stop while the rest of the same order still waits. Left
      // alone, that rest could open a new position for a trade that is already over.
      terminal.close(ticket, undefined, "SL");
      expect(volume).toBeGreaterThan(0.01);
      expect(await desk.track(id)).toMatchObject({
        status: "reviewing",
        outcome: "executed",
        execution: { lot: 0.01 },
      });
      expect([account.orders.size, account.positions.size]).toEqual([0, 0]);
    },
  );

  test("that fills in part tells how much of it still waits, until that is gone", async () => {
    const { id, desk, terminal, orders, call } = await waiting();
    const [{ ticket, volume }, other] = orders;
    terminal.fillPart(ticket, 0.01);
    const told = async () => {
      await desk.track(id);
      const refusal = await desk.cancel(id, "no").catch(String);
      // Asks for the waiting lots in two places, the case's own field and the text of the refused
      // cancel, which must agree.
      return [(await call("get_team_case", { id })).still_waiting_lot, /[\d.]+ lot/.exec(String(refusal))?.[0]];
    };
    // Two orders of 0.05 less the 0.01 that filled leave 0.09. fixed rounds away what the
    // subtraction adds in floating point.
    const rest = fixed(volume + other.volume - 0.01, 2);
    expect(await told()).toEqual([rest, `${rest} lot`]);
    terminal.account.orders.clear();
    expect(await told()).toEqual([undefined, undefined]);
    expect(terminal.account.positions.size).toBe(1);
  });

  test("that fills in part keeps the stop that its guard then sets, also once the rest has filled", async () => {
    const { id, desk, terminal, orders, call } = await waiting({ tps: [2010] });
    const [{ ticket, volume }] = orders;
    terminal.fillPart(ticket, 0.01);
    await desk.track(id);
    await begin(callerNamed(`team:guard:${id}`), () => call("guard_move_stop", { sl: 1988, reason: "tighter" }));
    expect((await desk.track(id)).status).toBe("active");
    // Fills the rest at the entry price. The position now has the full volume and must keep the
    // guard's 1988, not go back to the 1985 of the plan, nor look like a change by the user.
    terminal.setPrice("XAUUSD", 1995, 0);
    expect([...terminal.account.positions.values()]).toMatchObject([{ volume, sl: 1988 }]);
    expect((await desk.track(id)).status).toBe("active");
  });

  test("that fills in part, and whose position its user then changes, goes on waiting as they were told, and is theirs", async () => {
    const { id, desk, terminal, orders, rt, key, clock } = await waiting({ breakeven_at: 5 });
    const [{ ticket }, other] = orders;
    // No rule can be set, so both orders are still owed one when the user steps in.
    terminal.fault("trade", { refuse: "market closed", match: ({ action }) => action === "auto" });
    terminal.fillPart(ticket, 0.01);
    await desk.track(id);
    const { guard } = rt.resolve(key);
    const preview = await guard.previewModify(ticket, 1988);
    // The position and the unfilled rest share a ticket, so a new stop for one moves the other.
    // The user is told before confirming.
    expect(isFor(preview.why, "order_rest_moves")).toBe(true);
    await guard.confirm(preview.confirm_token);
    // Also where their time is over by the next look.
    clock.ahead = 3_600_000;
    const { outcome, summary, hand } = await desk.track(id);
    expect([outcome, summary]).toEqual([
      "taken_over",
      expect.stringContaining("tidak dibatalkan dan sekarang milik Anda"),
    ]);
    // The first order has taken the user's stop and the second still has the plan's.
    expect([...terminal.account.orders.values()].map(({ sl }) => sl)).toEqual([1988, 1985]);
    // Its user's own stop gets no rule any more.
    expect(hand.owed).toEqual([other.ticket]);
  });

  test("whose only filled part is closed is cancelled, and whoever closes that is told so before", async () => {
    const { id, desk, terminal, orders, call } = await waiting();
    const [first, second] = orders;
    for (const { ticket } of orders) terminal.fillPart(ticket, 0.01);
    const byAi = <T>(work: () => T) => begin(callerNamed("mcp", "Claude"), work);
    const close = async ({ ticket }: { ticket: number }) => {
      const { confirm_token, why = [] } = await byAi(() => call("preview_close_position", { ticket }));
      const { result } = await byAi(() => call("confirm_trade", { confirm_token }));
      return [...why, ...(result.why ?? [])].map(({ code }: Reason) => code);
    };
    // After the first close another filled part is still open, so the rest waits on. The second
    // close takes the last one, and the caller learns that the case's orders end with it.
    expect(await close(first)).toEqual(["order_rest_waits"]);
    expect(await close(second)).toEqual(["case_orders_end"]);
    const listed = await call("get_pending_orders", {});
    expect(listed.orders[0].team_case_tickets).toEqual([first.ticket, second.ticket]);
    await desk.track(id);
    expect(terminal.account.orders.size).toBe(0);
  });

  // Both ways go through a preview and a confirmation under the other AI's name. The case keeps
  // that name, so the note blames neither the user nor the team.
  test.each([
    ["modify_order", { sl: 1988 }],
    ["cancel_order", {}],
  ])("that another AI has taken from the team by %s names that AI", async (change, levels) => {
    const { id, desk, orders, call, told } = await waiting({ tps: [2010] });
    await desk.track(id);
    const preview = () => call(`preview_${change}`, { ticket: orders[0].ticket, ...levels });
    await begin(callerNamed("mcp", "Claude"), async () =>
      call("confirm_trade", { confirm_token: (await preview()).confirm_token }),
    );
    await desk.track(id);
    const { outcome, hand } = await desk.track(id);
    expect([outcome, hand.taken_by]).toEqual(["taken_over", "mcp:Claude"]);
    expect(told(id).at(-1)).toMatch(/^AI “Claude” mengambil alih peluang ini\. Order tim/);
  });

  test("of which the user deleted one order has the lots of the others, also in its result", async () => {
    const { id, desk, terminal, orders } = await waiting();
    terminal.account.orders.delete(orders[0].ticket);
    expect((await desk.track(id)).execution).toMatchObject({ lot: orders[1].volume });
    terminal.setPrice("XAUUSD", 1995);
    terminal.setPrice("XAUUSD", 1985);
    await desk.track(id);
    // The loss is -1 R by the risk of the order that remained, not by that of the two planned.
    expect((await desk.track(id)).execution).toMatchObject({ lot: orders[1].volume, r: -1 });
  });

  test("tells the lots that were last open, not those of an order deleted just before the others filled", async () => {
    const { id, desk, terminal, orders, call } = await waiting();
    const told = async () => {
      await desk.track(id);
      return (await call("get_team_case", { id })).last_open_lot;
    };
    expect(await told()).toBeUndefined();
    terminal.account.orders.delete(orders[0].ticket);
    // Deletion and fill both fall between two looks. The case has never seen the smaller set of
    // orders waiting, and must still report the lots of the position alone.
    terminal.setPrice("XAUUSD", 1995);
    expect(await told()).toBe(orders[1].volume);
    terminal.close(orders[1].ticket);
    // Another look is to tell that nothing more comes of the deleted one.
    expect(await told()).toBe(orders[1].volume);
  });

  test("that the user moved is theirs", async () => {
    const { id, desk, orders, terminal } = await waiting();
    orders[1].price_open = 1994;
    expect(await desk.track(id)).toMatchObject({ status: "done", outcome: "taken_over" });
    // Taking over leaves both orders at the broker, the moved one and the untouched one.
    expect(terminal.account.orders.size).toBe(2);
  });

  test.each([
    ["before the look that ends its time", 2],
    ["while another is cancelled since its time is over", 1],
  ])("that the user moved %s is theirs", async (_, left) => {
    const { id, desk, orders, terminal, clock, told } = await waiting();
    clock.ahead = 3_600_000;
    // Holds the first cancel for 150 ms, long enough to move the second order in between. The desk
    // has to look at an order again right before it cancels it.
    terminal.fault("trade", { delay: 150, times: 1, match: cancels });
    // Moved before the look, neither order is cancelled and 2 remain. Moved during the first
    // cancel, that one is gone and 1 remains, which the note then says.
    if (left === 2) orders[1].price_open = 1994;
    const looked = desk.track(id);
    if (left === 1) {
      await vi.waitUntil(() => terminal.commands("trade").some(({ params }) => cancels(params)));
      orders[1].price_open = 1994;
    }
    expect((await looked).outcome).toBe("taken_over");
    expect([terminal.account.orders.size, told(id).includes("1 order yang belum terisi dibatalkan.")]).toEqual([
      left,
      left === 1,
    ]);
  });

  test.each([
    ["target", { tp: 2012 }],
    ["target, to the next one of the plan,", { tp: 2020 }],
    ["stop", { sl: 1984 }],
    ["price", { price_open: 1994 }],
    ["end", { time_expiration: 0 }],
  ])("whose %s the user changed is theirs, and its positions still get the plan's rule", async (_, change) => {
    const { id, desk, orders, terminal, team, clock } = await waiting({ breakeven_at: 5, trail_distance: 6 });
    await desk.track(id);
    Object.assign(orders[0], change);
    expect(await desk.track(id)).toMatchObject({ status: "done", outcome: "taken_over" });
    const { summary } = team.need(id);
    expect(summary).toContain("tetap dipasang");
    terminal.brokerUp(false);
    await desk.track(id);
    terminal.brokerUp(true);
    // The case has ended for the team but is still followed, since its positions are owed the
    // break-even and the trailing stop. A look while the broker was away must not have ended that.
    expect(team.followed().map((one) => one.id)).toEqual([id]);

    const mend = terminal.fault("trade", { refuse: "market closed", match: ({ action }) => action === "auto" });
    // 1993 fills both orders, also the one moved to 1994, and 2002 brings the break-even of 5 into
    // reach while the rule is still being refused.
    for (const price of [1993, 2002]) terminal.setPrice("XAUUSD", price);
    await vi.waitUntil(async () => (await desk.track(id)).hand.unruled, 5000);
    mend();
    clock.ahead = 60_000;
    expect((await desk.track(id)).hand.owed).toBeUndefined();
    // Both positions have their rule, the summary hasn't changed, and the case is no longer
    // followed.
    expect([terminal.expert.autos.size, team.need(id).summary, team.followed()]).toEqual([2, summary, []]);
  });

  test("that its user changed gets the plan's rule also where its position is listed late", async () => {
    const { id, desk, orders, terminal } = await waiting({ tps: [2010], breakeven_at: 5 });
    await desk.track(id);
    orders[0].tp = 2012;
    expect((await desk.track(id)).outcome).toBe("taken_over");
    // The position exists but isn't listed for four looks. The debt of the rule has to last until
    // it is, or it would stay without one.
    const list = terminal.fault("positions", { answer: [] });
    terminal.setPrice("XAUUSD", 1993);
    for (let look = 0; look < 4; look++) await desk.track(id);
    list();
    await desk.track(id);
    expect(terminal.expert.autos.size).toBe(1);
  });

  const STOP = { order_type: "stop", entry_from: 2005, entry_to: 2005 } as const;
  // A limit of 1995 can't fill at 1999 and a stop of 2005 can't fill at 2002, so there the order
  // was moved. When a limit fills at 1990, the price before decides: at 1992 the plan's order
  // would have filled already, so it was moved; at 2000 the price simply jumped over it. The stop
  // at 2009 is judged alike by 2008 and 2000.
  test.each<[string, Partial<TeamPlan>, number | undefined, { fill: number; before: number }, string | null]>([
    ["limit, moved nearer,", {}, 1999, { fill: 1999, before: 2000 }, "taken_over"],
    ["limit, moved to where the price comes past the plan's,", {}, 1990, { fill: 1990, before: 1992 }, "taken_over"],
    ["limit that the price jumps over", {}, undefined, { fill: 1990, before: 2000 }, null],
    ["stop, moved nearer,", STOP, 2002, { fill: 2002, before: 2001 }, "taken_over"],
    ["stop, moved to where the price comes past the plan's,", STOP, 2009, { fill: 2009, before: 2008 }, "taken_over"],
    ["stop that the price jumps over", STOP, undefined, { fill: 2009, before: 2000 }, null],
  ])("a %s and filled before the next look ends as it should", async (_, plan, moved, { fill, before }, outcome) => {
    const { id, desk, orders, terminal, told } = await waiting({ tps: [2020], ...plan });
    await desk.track(id);
    if (moved) orders[0].price_open = moved;
    terminal.setPrice("XAUUSD", fill);
    const [position] = terminal.account.positions.values();
    const sent = position.time;
    // Puts a minute between sending and fill, so that there is a candle from the time when the
    // order still waited.
    position.time += 60;
    const candle = (time: number, price: number) => ({
      time,
      open: price,
      high: price,
      low: price,
      close: price,
      tick_volume: 9,
      spread: 0,
    });
    const answer = [candle(sent - 9, 2000), candle(sent + 30, before), candle(position.time, fill)];
    terminal.fault("candles", { answer });
    expect([position.price_open, (await desk.track(id)).outcome]).toEqual([fill, outcome]);
    expect(told(id).some((text) => text.includes("sebelum terisi"))).toBe(outcome !== null);
  });

  test("that fills long after its end had one of its user's", async () => {
    const { id, desk, orders, terminal } = await waiting({ tps: [2010] });
    await desk.track(id);
    terminal.setPrice("XAUUSD", 1995);
    // Ten minutes past the expiration the broker would have removed the team's order. A fill that
    // late means that somebody gave it another end.
    for (const position of terminal.account.positions.values()) position.time = orders[0].time_expiration + 600;
    expect((await desk.track(id)).outcome).toBe("taken_over");
  });

  test("that its user moves in the program and that fills at once is theirs, with the plan's rule", async () => {
    const { id, desk, orders, terminal, rt, key } = await waiting({ tps: [2010], trail_distance: 30 });
    const { guard } = rt.resolve(key);
    await guard.confirm((await guard.previewModifyOrder(orders[0].ticket, { price: 1994 })).confirm_token);
    terminal.setPrice("XAUUSD", 1994);
    expect([(await desk.track(id)).outcome, terminal.expert.autos.size]).toEqual(["taken_over", 1]);
  });

  // The number tells how many looks come between the change and the fill. The list holds the stops
  // that differ from the user's 1988: 1995 is the entry, where break-even puts it. A change made
  // in MT5 that nobody saw before the fill gets none, and the summary has to say so.
  test.each([
    ["in the program, and that nobody has looked at since", true, 0, [1995]],
    ["in the program, and that is theirs by then", true, 1, [1995]],
    ["in MT5, and that is theirs by then", false, 1, [1995]],
    ["in MT5, and that nobody has looked at since", false, 0, []],
  ])("whose levels its user changed %s, has the plan's break-even or tells of it", async (...row) => {
    const [, inProgram, looks, stops] = row;
    const { id, desk, orders, terminal, team, rt, key } = await waiting({ tps: [2020], breakeven_at: 5 });
    await desk.track(id);
    const levels = { sl: 1988, tp: 2025 };
    const { guard } = rt.resolve(key);
    if (inProgram) await guard.confirm((await guard.previewModifyOrder(orders[0].ticket, levels)).confirm_token);
    else Object.assign(orders[0], levels);
    for (let look = 0; look < looks; look++) await desk.track(id);
    // The price is past the break-even before anybody sees the position.
    for (const price of [1995, 2001]) terminal.setPrice("XAUUSD", price, 0);
    // Brings the number of looks to two in each row, however many came before the fill.
    for (let look = looks; look < 2; look++) await desk.track(id);
    terminal.setPrice("XAUUSD", 2001.5, 0);
    const secured = [...terminal.account.positions.values()].map(({ sl }) => sl).filter((sl) => sl !== levels.sl);
    expect([team.need(id).outcome, secured]).toEqual(["taken_over", stops]);
    expect(team.need(id).summary?.includes("tidak dipasang di #")).toBe(stops.length === 0);
  });

  test("that is listed late goes on, and is cancelled once it is listed", async () => {
    const { id, desk, terminal } = await waiting();
    const list = terminal.fault("orders", { answer: [] });
    // The list is empty though the orders exist. Three looks in a row leave the case waiting,
    // since it has not seen its orders listed before.
    for (let look = 0; look < 3; look++) expect((await desk.track(id)).status).toBe("waiting_entry");
    // The cancel can't reach orders that aren't listed, but the wish is kept. The first look that
    // sees them cancels them.
    await expect(desk.cancel(id, "No more")).rejects.toThrow();
    list();
    expect([(await desk.track(id)).outcome, terminal.account.orders.size]).toEqual(["cancelled", 0]);
  });

  test("that the user deleted ends at the second look, but not while the terminal has no broker", async () => {
    const { id, desk, terminal } = await waiting();
    await desk.track(id);
    terminal.account.orders.clear();
    // The orders are gone for good, but without a broker an empty list proves nothing. The two
    // looks here don't count, so the case needs two more once the broker is back.
    terminal.brokerUp(false);
    await desk.track(id);
    await desk.track(id);
    terminal.brokerUp(true);
    expect((await desk.track(id)).status).toBe("waiting_entry");
    expect((await desk.track(id)).summary).toContain("dibatalkan di luar tim");
  });
});

test.each([
  ["at the market", {}, 2000],
  ["at a limit", LIMIT, 1995],
])("the log names the team for the automatic stops of an entry %s, and the case tells of them", async (...row) => {
  const [, entry, price] = row;
  const { approved, desk, terminal, rt, key, told } = await teamCore();
  const id = await approved({ ...entry, breakeven_at: 5 });
  await asProgram(() => desk.execute(id));
  terminal.setPrice("XAUUSD", price);
  await asProgram(() => desk.track(id));
  const rules = rt.audit
    .byAi(key, new Date(0), new Date(Date.now() + 1000), 100)
    .filter(({ action }) => action === "auto");
  expect(new Set(rules.map(({ source }) => source))).toEqual(new Set([`team:executor:${id}`]));
  // One rule for each of the two positions, and a single note for both.
  expect(rules.filter(({ outcome }) => outcome === "executed")).toHaveLength(2);
  expect(told(id).filter((text) => text.startsWith("Aturan pengaman dipasang"))).toHaveLength(1);
});

describe("an open position", () => {
  async function active(plan = {}, options?: Parameters<typeof teamCore>[0]) {
    const core = await teamCore(options);
    const id = await core.approved(plan);
    await core.desk.execute(id);
    // Calls a tool under the name of this case's guard, which decides what the tool may touch and
    // what the log gives as its source.
    const asGuard = (tool: string, args = {}) => begin(callerNamed(`team:guard:${id}`), () => core.call(tool, args));
    return { ...core, id, asGuard, positions: [...core.terminal.account.positions.values()] };
  }

  test("outlives one empty list, though its first target has closed", async () => {
    const { id, desk, terminal } = await active();
    terminal.setPrice("XAUUSD", 2010);
    // The fault holds for one request, so an empty list and a full one take turns. Two empty ones
    // with a full one between them must not add up to a closed position.
    for (let round = 0; round < 2; round++) {
      terminal.fault("positions", { answer: [], times: 1 });
      expect([(await desk.track(id)).status, (await desk.track(id)).status]).toEqual(["active", "active"]);
    }
  });

  test("outlives a start of its terminal, which lists neither positions nor deals at first", async () => {
    const { id, desk, terminal, rt, key } = await active();
    await desk.track(id);
    const now = async () => (await rt.resolve(key).broker.getAccount()).server_time;
    // Waits until the program has noted both fills. The start that follows then takes away
    // something known, unlike a position that was never listed.
    await vi.waitUntil(async () => rt.events.tradesBetween(0, await now(), key).length === 2, 5000);
    const load = [terminal.fault("positions", { answer: [] }), terminal.fault("history", { answer: [] })];
    for (let look = 0; look < 4; look++) expect((await desk.track(id)).status).toBe("active");
    for (const end of load) end();
    terminal.setPrice("XAUUSD", 2020);
    expect(await desk.track(id)).toMatchObject({ status: "reviewing", execution: { profit: expect.any(Number) } });
  });

  test.each(["its deals", "nothing"])("that is listed late lives, with %s told meanwhile", async (told) => {
    const { approved, desk, terminal, rt, key } = await teamCore();
    const id = await approved({ breakeven_at: 5 });
    const undo = [terminal.fault("positions", { answer: [] })];
    if (told === "nothing") undo.push(terminal.fault("history", { answer: [] }));
    await desk.execute(id);
    // Both positions are noted as owed their levels or rule while they aren't listed. The debt is
    // what sets the two rules once the list is back.
    await expect.poll(() => rt.audit.owed.lateLevels(key).length, { timeout: 5000 }).toBe(2);
    for (let look = 0; look < 4; look++) expect((await desk.track(id)).status).toBe("active");
    for (const end of undo) end();
    await desk.track(id);
    expect(terminal.expert.autos.size).toBe(2);
    terminal.setPrice("XAUUSD", 2020);
    expect(await desk.track(id)).toMatchObject({ status: "reviewing", execution: { profit: expect.any(Number) } });
  });

  // The entry is 2000, the price 2005, and the second position's target 2020. Trailing by 4
  // explains a stop at 2001 but not at 2002. A break-even of 30 isn't due before 2030, and one of
  // 4 puts the stop at 2000, not 2001. Trailing by 30 would mean 1975, so it doesn't explain 1992.
  // What no rule explains is the user's.
  test.each([
    ["stop", {}, { sl: 1992 }, "taken_over"],
    ["stop, which its rule has moved,", { trail_distance: 4 }, {}, null],
    ["stop, which its rule would leave farther away,", { trail_distance: 4 }, { sl: 2002 }, "taken_over"],
    ["stop, to the entry before break-even is due,", { breakeven_at: 30 }, { sl: 2000 }, "taken_over"],
    ["stop, which break-even moves to the entry alone,", { breakeven_at: 4 }, { sl: 2001 }, "taken_over"],
    ["stop, which no rule leaves short of the entry,", { trail_distance: 30 }, { sl: 1992 }, "taken_over"],
    ["stop, which no rule removes,", { breakeven_at: 30 }, { sl: 0 }, "taken_over"],
    ["target", { trail_distance: 30 }, { tp: 2050 }, "taken_over"],
    ["target, to the other one of the plan,", {}, { tp: 2010 }, "taken_over"],
  ])("whose %s has changed ends as %s", async (_, plan, change, outcome) => {
    const { id, desk, terminal, positions } = await active(plan);
    await desk.track(id);
    terminal.setPrice("XAUUSD", 2005);
    Object.assign(positions[1], change);
    const ended = await desk.track(id);
    expect(ended.outcome).toBe(outcome);
    expect(ended.summary?.includes(`TANPA stop loss: #${positions[1].ticket}.`) ?? false).toBe(positions[1].sl === 0);
  });

  // Trailing by 8 from the best price gives 2012 - 8 = 2004 for the BUY and 1988 + 8 = 1996 for
  // the SELL. The present price would give 1997 and 2003, so the desk has to judge the stop by the
  // best price since the fill. A stop 0.3 nearer is beyond what the rule can do.
  test.each([
    ["BUY", { tps: [2050] }, [2012, 2005], 2004, 2004.3],
    ["SELL", { side: "SELL", entry_from: 2000, entry_to: 2001, sl: 2010, tps: [1950] }, [1988, 1995], 1996, 1995.7],
  ] as const)("whose stop was trailed stays the team's after the price has turned: %s", async (...row) => {
    const [, plan, prices, stop, nearer] = row;
    const { id, desk, terminal, positions } = await active({ ...plan, trail_distance: 8 });
    const [position] = positions;
    // The second of the fill also holds the price of before.
    await vi.waitUntil(() => terminal.market.clock.server() > position.time, 2000);
    for (const price of prices) terminal.setPrice("XAUUSD", price);
    expect([position.sl, (await desk.track(id)).outcome]).toEqual([stop, null]);
    position.sl = nearer;
    expect((await desk.track(id)).outcome).toBe("taken_over");
  });

  test("whose stop is moved by an automatic stop that somebody else has set stays the team's", async () => {
    const { id, desk, terminal, positions, rt, key } = await active();
    const { guard } = rt.resolve(key);
    const give = async (rule: AutoRule) =>
      guard.confirm((await guard.previewAuto(positions[0].ticket, rule)).confirm_token);
    await give({ be_trigger: 4, be_offset: 0.5 });
    await vi.waitUntil(() => terminal.market.clock.server() > positions[0].time, 2000);
    // At 2005 the trigger of 4 is passed and the stop goes to 2000 + 0.5. The rule is then
    // replaced by one that could not have done this, and the old one must still count as the
    // reason.
    for (const price of [2005, 2001]) terminal.setPrice("XAUUSD", price);
    await give({ trail: 30 });
    expect([positions[0].sl, (await desk.track(id)).outcome]).toEqual([2000.5, null]);
    // The other one has no such rule.
    positions[1].sl = 2000.5;
    expect((await desk.track(id)).outcome).toBe("taken_over");
  });

  test("gets its refused rule once the broker takes it, and the case says meanwhile that the stop doesn't move", async () => {
    const { approved, desk, terminal, clock, told, team } = await teamCore();
    const mend = terminal.fault("trade", { refuse: "market closed", match: ({ action }) => action === "auto" });
    const id = await approved({ trail_distance: 8, tps: [2050] });
    const asked = () => terminal.commands("trade").filter(({ params }) => params.action === "auto").length;
    await desk.execute(id);
    const summary = expect.stringMatching(/^SL belum digeser.*market closed/);
    expect([team.need(id), asked()]).toMatchObject([{ status: "active", summary }, 1]);
    // Three looks bring one more try, 2 in all, so a refused rule isn't asked for at each look.
    // The note about it is written once.
    for (const seconds of [5, 11, 15]) {
      clock.ahead = seconds * 1000;
      await desk.track(id);
    }
    expect([asked(), told(id).filter((text) => text.includes("tidak terpasang")).length]).toEqual([2, 1]);

    mend();
    clock.ahead = 60_000;
    expect((await desk.track(id)).summary).toBeNull();
    expect([told(id).at(-1), terminal.expert.autos.size]).toEqual(["Aturan pengaman dipasang di EA, trailing 8.", 1]);
  });

  test("gets no late rule once its user has moved its stop", async () => {
    const { approved, desk, terminal, clock, told, rt, key } = await teamCore();
    const mend = terminal.fault("trade", { refuse: "market closed", match: ({ action }) => action === "auto" });
    const id = await approved({ trail_distance: 8, tps: [2050] });
    await desk.execute(id);
    mend();
    // Moved before the rule could be set. Trailing would now act on the user's own stop, so the
    // late try must be dropped though the broker would take it.
    for (const position of terminal.account.positions.values()) position.sl = 1995;
    await vi.waitUntil(async () => (await rt.resolve(key).broker.getPositions())[0].sl === 1995);
    clock.ahead = 60_000;
    expect([(await desk.track(id)).outcome, terminal.expert.autos.size]).toEqual(["taken_over", 0]);
    expect(told(id).join()).not.toContain("tetap berjalan");
  });

  test("is its user's at once when they move its stop in the program to where a rule might, and no guard closes it", async () => {
    const { id, asGuard, terminal, rt, key, positions, told } = await active({ trail_distance: 8, tps: [2050] });
    terminal.setPrice("XAUUSD", 2012);
    // The EA's rule has moved the stop to 2012 - 8. The user's 2009 is a place where the rule
    // could put it later, so the value alone wouldn't tell who moved it.
    await vi.waitUntil(() => positions[0].sl === 2004);
    const { guard } = rt.resolve(key);
    const preview = await guard.previewModify(positions[0].ticket, 2009);
    expect(isFor(preview.why, "ends_team_case")).toBe(true);
    await guard.confirm(preview.confirm_token);
    // The case ends with the confirmation and not at the next look. Otherwise the guard could
    // close a position in between that is no longer the team's.
    await expect(asGuard("guard_close_position", { reason: "out" })).rejects.toThrow("no open position");
    expect([terminal.account.positions.size, rt.team.need(id).outcome]).toEqual([1, "taken_over"]);
    expect(told(id)).toContain("Aturan pengaman di EA tetap berjalan dan masih bisa memindahkan SL.");
  });

  test("wakes the guard once for its stop and once for news; the guard only tightens, and closes only its own", async () => {
    const { id, desk, terminal, team, asGuard, positions } = await active();
    const users = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.3 });
    const woken = async () => guardPending(team.notes((await desk.guardWatch(id)).id))?.data?.kind;
    // The stop is 10 under the entry, and the guard is woken once 7 of them are lost: not yet at
    // 1993.1, but at 1993.
    terminal.setPrice("XAUUSD", 1993.1);
    expect(await woken()).toBeUndefined();
    terminal.setPrice("XAUUSD", 1993);
    expect(await woken()).toBe("near_stop");
    // 1989 is farther than the present stop and 1993 is the price itself. A new stop must lie
    // between the two.
    for (const sl of [1989, 1993]) {
      await expect(asGuard("guard_move_stop", { sl, reason: "x" })).rejects.toThrow("above 1990 and below 1993");
    }
    await asGuard("guard_move_stop", { sl: 1991, reason: "tighter" });
    expect([await woken(), ...positions.map(({ sl }) => sl)]).toEqual([undefined, 1991, 1991]);
    expect((await desk.track(id)).status).toBe("active");

    const time = terminal.market.clock.server() + 600;
    terminal.setCalendar([{ ...CPI, time }]);
    expect(await woken()).toBe("news");
    await asGuard("guard_close_position", { reason: "out" });
    expect([...terminal.account.positions.keys()]).toEqual([users.ticket]);
    // Closed at 1993, 0.1 lot loses 70 USD. This is -0.7 R by the first stop of 1990, though the
    // guard had moved it to 1991 since.
    expect((await desk.track(id)).execution).toMatchObject({ profit: -70, r: -0.7 });
  });

  test.each([
    ["has gone far in its favour since its guard read it, that one is told first", "get_positions", 2008, true],
    ["has gone far in its favour since its guard was called, that one is told first", "get_team_case", 2008, true],
    ["has gone on towards the stop, its guard closes it at once", "get_positions", 1991, false],
  ])("when the price %s", async (_, read, price, isTold) => {
    const { id, call, desk, terminal } = await active({ tps: [2050] });
    // The calls of one guard share this object, which ties the price it has read to the close that
    // it asks for later.
    const thread = {};
    const asGuard = (tool: string, args = {}) =>
      begin(callerNamed(`team:guard:${id}`), () => call(tool, args), { thread });
    terminal.setPrice("XAUUSD", 1992);
    await desk.guardWatch(id);
    await asGuard(read);
    terminal.setPrice("XAUUSD", price);
    const close = () => asGuard("guard_close_position", { reason: "It falls to the stop." });
    // The guard decided at 1992, so at 2008 its reason no longer holds and it is told the new
    // price first. The same call again is then taken as an informed one. A fall to 1991 only
    // confirms the reason, and a question would cost time there.
    if (isTold) {
      await expect(close()).rejects.toThrow("stands at 2008 by now, no longer at 1992");
      expect(terminal.account.positions.size).toBe(1);
    }
    await close();
    expect(terminal.account.positions.size).toBe(0);
  });

  // The number tells how often onDeclined is called. A close by the user, in MT5 or by a press
  // here, counts as a no; one by the guard or the stop doesn't. EXPERT alone doesn't tell them
  // apart, so by_user and ai are noted too.
  test.each([
    ["its user", 1, { reason: "CLIENT" }],
    ["its user's press here", 1, { reason: "EXPERT", own: true, by_user: true }],
    ["its guard", 0, { reason: "EXPERT", own: true, ai: expect.stringMatching(/^team:guard/) }],
    ["its stop", 0, { reason: "SL" }],
  ])(
    "that %s has closed says so, and tells whoever opened the case of its user's no: %i",
    async (who, times, closer) => {
      const onDeclined = vi.fn();
      const { id, call, desk, terminal, asGuard, positions, team } = await active({}, { onDeclined });
      await desk.track(id);
      if (who === "its user") for (const { ticket } of positions) terminal.close(ticket);
      else if (who === "its user's press here") await call("close_all_now");
      else if (who === "its guard") await asGuard("guard_close_position", { reason: "out" });
      else terminal.setPrice("XAUUSD", 1990);
      await vi.waitUntil(async () => (await desk.track(id)).outcome === "executed");
      expect(onDeclined).toHaveBeenCalledTimes(times);
      const closers = positions.map(({ ticket }) => ({ ticket, ...closer }));
      expect(team.notes(id).at(-1)).toMatchObject({ kind: "closed", data: { closers } });
    },
  );

  test("that has closed in parts tells how many lots went in which way", async () => {
    const { id, desk, terminal, positions, team } = await active({ tps: [2050] });
    const [{ ticket, volume }] = positions;
    terminal.close(ticket, 0.01);
    await desk.track(id);
    terminal.setPrice("XAUUSD", 1990);
    await vi.waitUntil(async () => (await desk.track(id)).outcome === "executed");
    const closers = [
      { ticket, reason: "CLIENT", lot: 0.01 },
      { ticket, reason: "SL", lot: Math.round(100 * volume - 1) / 100 },
    ];
    expect(team.notes(id).at(-1)).toMatchObject({ kind: "closed", data: { closers } });
  });

  test("that its guard's close leaves open in part says so", async () => {
    const { id, terminal, asGuard, told } = await active();
    terminal.account.filledPart = 0.4;
    await asGuard("guard_close_position", { reason: "out" });
    // Two positions, each closed to 0.4 of its lots, so the note appears for each of them.
    expect(told(id).filter((text) => text.includes("Sisanya masih terbuka"))).toHaveLength(2);
  });

  test("wakes the guard for its stop again after a recovery, and when the guard couldn't be asked, after a pause", async () => {
    const { id, desk, terminal, team, asGuard, clock } = await active();
    const wokenAt = async (price: number, minutesLater = 0) => {
      terminal.setPrice("XAUUSD", price);
      clock.ahead += minutesLater * 60_000;
      return guardPending(team.notes((await desk.guardWatch(id)).id)) !== undefined;
    };
    const hold = () => asGuard("report_guard", { text: "wait" });
    // The skip is noted at the desk's time, which the test has moved; with the computer's the
    // pauses below would be measured wrongly.
    const skip = () => team.move(id, guardSkip("out of reach"), clock.now());
    expect(await wokenAt(1993)).toBe(true);
    await hold();
    // After the guard has answered, the same fall doesn't wake it again, not even 600 minutes
    // later. 1999 isn't enough of a recovery; 2001, above the entry, is, and so the return to 1993
    // wakes it.
    expect([await wokenAt(1999), await wokenAt(1992, 600), await wokenAt(2001), await wokenAt(1996)]).not.toContain(
      true,
    );
    expect(await wokenAt(1993)).toBe(true);
    skip();
    // After a skip it is quiet at 9 minutes and woken at 11. After the second skip in a row it is
    // quiet at 19 and woken at 21, so the pause grows.
    expect([await wokenAt(1992, 9), await wokenAt(1992, 2)]).toEqual([false, true]);
    skip();
    expect([await wokenAt(1992, 19), await wokenAt(1992, 2)]).toEqual([false, true]);
    await hold();
    expect(await wokenAt(1992, 600)).toBe(false);
  });

  // 1990 is the plan's own stop. After the guard has moved it to 1991, going back there can't be
  // taken for the team's doing.
  test.each([1985, 1990])("is its user's as soon as they put the guard's stop back to %d", async (sl) => {
    const { id, desk, asGuard, positions } = await active();
    await asGuard("guard_move_stop", { sl: 1991, reason: "tighter" });
    positions[0].sl = sl;
    const { outcome, hand } = await desk.track(id);
    expect([outcome, hand.taken_by]).toEqual(["taken_over", undefined]);
  });

  const isTrade = (action: string, dry: string) => (params: Record<string, unknown>) =>
    params.action === action && params.dry === dry;

  // The guard handles the two positions in turn, and the delay lets the user change the second
  // meanwhile. At a real command the first has already been closed or moved, and a note says so.
  // At a check nothing has been done yet, so there is no note. The second must keep the user's
  // 1980 in each row.
  test.each([
    ["closes another", "close", "0", "in MT5", 1, "Penjaga sudah menutup posisi"],
    ["is about to close it", "close", "1", "in the program", 2, undefined],
    ["moves the stop of another", "modify", "0", "in the program", 2, "Penjaga sudah menggeser SL posisi"],
    ["is about to move its stop", "modify", "1", "in MT5", 2, undefined],
  ])("that its user takes over while the guard %s stays as it is", async (_, action, dry, where, left, did) => {
    const { id, asGuard, terminal, positions, rt, key, told } = await active();
    const [first, second] = positions;
    terminal.setPrice("XAUUSD", 1992);
    terminal.fault("trade", { delay: 500, times: 1, match: isTrade(action, dry) });
    const asked =
      action === "close"
        ? asGuard("guard_close_position", { reason: "out" })
        : asGuard("guard_move_stop", { sl: 1991, reason: "out" });
    // Attached before the rejection can come; otherwise it would go unhandled while the test waits
    // for the command.
    const refused = expect(asked).rejects.toThrow("taken over");
    await vi.waitUntil(() => terminal.commands("trade").some(({ params }) => isTrade(action, dry)(params)));
    const { guard } = rt.resolve(key);
    if (where === "in MT5") second.sl = 1980;
    else await guard.confirm((await guard.previewModify(second.ticket, 1980)).confirm_token);
    await refused;
    expect([second.sl, terminal.account.positions.size, rt.team.need(id).outcome]).toEqual([1980, left, "taken_over"]);
    expect(told(id).find((text) => text.startsWith("Penjaga"))).toEqual(
      did && expect.stringMatching(`^${did} #${first.ticket}.*: out$`),
    );
  });

  test("gets no rule if its user moves its stop while another gets it", async () => {
    const { approved, desk, terminal } = await teamCore();
    const id = await approved({ trail_distance: 8 });
    const isRule = isTrade("auto", "0");
    terminal.fault("trade", { delay: 150, times: 1, match: isRule });
    const sending = desk.execute(id);
    // The first position's rule is on its way for 150 ms. The second has to be looked at again
    // before it gets its own, since its stop was still the team's when the sending began.
    await vi.waitUntil(() => terminal.commands("trade").some(({ params }) => isRule(params)));
    const [first, second] = terminal.account.positions.values();
    second.sl = 1980;
    await sending;
    expect([...terminal.expert.autos.keys()]).toEqual([first.ticket]);
    expect((await desk.track(id)).outcome).toBe("taken_over");
  });

  test("that its guard closes without an answer is noted as closed once the broker shows it", async () => {
    const { asGuard, terminal, rt } = await active({ tps: [2010] });
    terminal.fault("trade", { drop: "after", times: 1, match: isTrade("close", "0") });
    await expect(asGuard("guard_close_position", { reason: "out" })).rejects.toThrow("No answer");
    const [{ token, source }] = rt.audit.recent(1);
    // The close went through but nobody knows yet, so the fate is unknown and not refused. It
    // turns into sent once the broker's lists show the closed position.
    expect([source, rt.outcomeOf(token!)]).toMatchObject(["team:guard:1", { ok: false, fate: "unknown" }]);
    await expect
      .poll(() => rt.outcomeOf(token!), { timeout: 5000 })
      .toMatchObject({ ok: true, data: { fate: "sent" } });
  });

  // A close at 1991 proves that the lost move arrived, so the note says that the guard moved the
  // stop. A close at the target proves nothing about it, so the note says only that it was asked
  // for. The lost close is shown by the closed position itself.
  test.each([
    ["at that stop", "guard_move_stop", { sl: 1991 }, 1990.9, /^Penjaga sudah menggeser SL posisi #\d+ ke 1991: out$/],
    ["at its target", "guard_move_stop", { sl: 1991 }, 2010, /^Penjaga meminta SL .* ke 1991, tetapi .*: out$/],
    ["by that", "guard_close_position", {}, 2000, /^Penjaga sudah menutup posisi #\d+: out$/],
  ])("that closes %s before the answer to its guard comes tells the guard's reason", async (...row) => {
    const [, tool, args, price, told] = row;
    const { id, asGuard, terminal, desk, key, told: notes } = await active({ tps: [2010] });
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    await expect(asGuard(tool, { ...args, reason: "out" })).rejects.toThrow("No answer");
    terminal.setPrice("XAUUSD", price);
    await vi.waitUntil(() => desk.reaches(key));
    expect((await desk.track(id)).status).toBe("reviewing");
    expect(notes(id).slice(-2)).toEqual([expect.stringMatching(told), "Position closed"]);
  });

  test("does not take the guard's stop for the user's when its answer was lost", async () => {
    const { id, desk, terminal, asGuard, key } = await active();
    terminal.fault("trade", {
      drop: "after",
      times: 1,
      match: ({ action, dry }) => action === "modify" && dry === "0",
    });
    // The stop is at 1995 at the broker, though the guard was told of no answer. The desk has to
    // remember what was asked for, or it would see a stop that nobody on the team has confirmed
    // and give the case to the user.
    await expect(asGuard("guard_move_stop", { sl: 1995, reason: "x" })).rejects.toThrow("No answer");
    await vi.waitUntil(() => desk.reaches(key));
    expect((await desk.track(id)).status).toBe("active");
    // The same stop once more must not be refused, since a guard that got no answer will ask
    // again.
    await asGuard("guard_move_stop", { sl: 1995, reason: "again" });
  });
});
