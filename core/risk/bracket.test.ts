/*
 * Checks an entry that is split over several targets: how its volume and break-even rule are
 * spread over the orders, what ends the sending of the rest and what the answer then says, and how
 * the orders count as one trade for the risk limit. The tests get their own paper account and
 * guard, and most disturb the sending midway. `onAsk` runs before a command is carried out, and
 * can delay it, fail it or change the account first; a replaced `carryOut` changes what an order
 * does or when its reply comes. `paper.sent` doesn't yet hold a command while `onAsk` sees it, but
 * does once `carryOut` runs. The legs in the answer are then compared with what the account holds.
 */
import { describe, expect, test, vi } from "vitest";
import { because, refuse } from "../../shared/refusals/refusals.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { Deal } from "../bridge/records.ts";
import { begin, callerNamed } from "../call/call.ts";
import type { BracketRequest } from "./bracket.ts";
import type { TradeGuard } from "./guard.ts";
import { PAPER_RULES, paperGuard } from "./paper-account.ts";
import "../../test/owners-call.ts";

describe("a bracket", () => {
  const bracket = { symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, tps: [2010, 2020, 2030] } as const;
  // Below the market for a BUY, so these orders stay pending and don't open at once.
  const waits = { type: "limit", price: 1999 } as const;

  test("splits the volume and protects each position as soon as it is open", async () => {
    const { guard, paper } = paperGuard();
    const rules = () => paper.sent.filter(({ action }) => action === "auto").length;
    // Holds back the third order until two rules have been sent. If the rules waited for the last
    // order, neither would ever come and the test would run out of time.
    paper.onAsk = async (command, request) => {
      // The broker takes long for the last order.
      if (command === "trade" && request?.action === "open" && request.tp === 2030)
        await vi.waitUntil(() => rules() === 2);
    };
    const answer = await guard.bracket({ ...bracket, be_trigger: 5 });
    expect(answer).toMatchObject({ executed: true, total_volume: 0.1 });
    // 0.1 lot over three targets is 0.03 each, and the 0.01 left over goes to the first leg.
    expect(answer.legs.map((leg) => [leg.volume, leg.tp, leg.sent, leg.break_even?.be_trigger])).toEqual([
      [0.04, 2010, true, 5],
      [0.03, 2020, true, 5],
      [0.03, 2030, true, 5],
    ]);
    expect(rules()).toBe(3);
  });

  test.each(["terminal", "team:executor:1"])("of %s goes to break-even at its first target", async (source) => {
    const { guard } = paperGuard();
    const answer = await begin(callerNamed(source), () => guard.bracket({ ...bracket, be_trigger: 12 }));
    expect(answer.legs.map(({ sent }) => sent)).toEqual([true, true, true]);
    // The first leg closes at 2010, before a trigger 12 away from the entry near 2000 is reached.
    // The rule matters for the two legs that stay open after it.
    expect(answer.legs.slice(1).map(({ break_even }) => break_even?.be_trigger)).toEqual([12, 12]);
    expect(answer.break_even_notes).toBeUndefined();
  });

  test.each([
    ["goes on where it fits them", { max_orders_per_hour: 50 }, undefined],
    ["names the one that it no longer fits", { max_risk_per_trade_usd: 50 }, "risk_above_limit"],
  ])("that is being sent while limits are saved %s", async (_, saved, code) => {
    const { guard, paper, limits } = paperGuard();
    // The new limits are saved while the first order is already on its way, so that one still goes
    // out. The check of `era` keeps the later orders from saving them again.
    paper.onAsk = (command) => {
      if (command !== "trade" || guard.era > 0) return;
      Object.assign(limits, saved);
      guard.forgetPreviews();
    };
    const { legs } = await guard.bracket(bracket);
    // At 100 ounces a lot, the second leg's 0.03 lot would lose about 30 USD, which fits the new
    // limit of 50. It is refused because the whole entry, at about 100 USD, no longer does.
    expect(legs.map(({ sent }) => sent)).toEqual([true, !code, !code]);
    expect(legs[1].why?.[0].code).toBe(code);
  });

  test.each([
    ["a tick", 0.1, [true, true, true]],
    ["so far that all of it would risk too much", 3, [true, false, false]],
  ])("whose price runs by %s once its first order is open", async (_, by, sent) => {
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 105 });
    const { ask } = paper.gold;
    // Counts from the price before the first order, so the move doesn't add up from one order to
    // the next. It comes after the first leg has passed its checks, so that leg is sent in both
    // cases. A run of 3 on 0.1 lot adds 30 USD at 100 ounces a lot, well beyond the 105 allowed.
    paper.onAsk = (command) => {
      if (command === "trade") paper.gold.ask = ask + by;
    };
    const { legs, warning } = await guard.bracket(bracket);
    expect(legs.map((leg) => leg.sent)).toEqual(sent);
    // Its AI isn't told to send what the limit has just refused.
    if (sent.includes(false)) expect(warning).toContain("send neither the missing part nor the whole entry again");
  });

  test("that its user cuts by sending the terminal's orders themselves says that no slip waits for the rest", async () => {
    let terminalSends = true;
    const { guard, paper } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, terminalSends }) });
    // The permission goes as the first order is about to be carried out. That one is sent; the
    // next two have to find the changed rules, which shows that they are read again between the
    // legs.
    paper.onAsk = (command) => {
      if (command === "trade") terminalSends = false;
    };
    const { legs, warning } = await begin(callerNamed("terminal"), () => guard.bracket(bracket));
    expect(legs.map(({ sent }) => sent)).toEqual([true, false, false]);
    expect(warning).toContain("The rest was not sent, and no slip is open for this");
  });

  test("whose last targets a desk has left out keeps its break-even rule", async () => {
    const { guard } = paperGuard();
    // With a single target left, a trigger of 12 lies behind the target at 2010 and can't be
    // reached before it. For a desk this must not refuse the entry.
    const plan = { ...bracket, tps: [2010], be_trigger: 12 };
    expect(await begin(callerNamed("team:executor:1"), () => guard.bracket(plan))).toMatchObject({ executed: true });
  });

  // The BUY opens at 2000.5 while the bid is 2000, and its first target is at 2010.
  test.each([
    ["before the first target", 9, undefined],
    ["a spread behind it", 10, [expect.stringContaining("set be_trigger 9 on them")]],
    ["well behind it", 12, undefined],
  ])("says so if its break-even just misses the first target: %s", async (_, be_trigger, notes) => {
    const { guard, paper } = paperGuard();
    const { carryOut } = paper;
    // From a fill at 2000.5 a trigger of 9 is reached at 2009.5, before the target. One of 10
    // needs 2010.5, which a price that turns at 2010 misses by half a dollar, so the note proposes
    // 9. One of 12 is so far behind the target that nothing is said.
    paper.carryOut = (request) => ({ ...carryOut.call(paper, request), fill_price: 2000.5 });
    expect((await guard.bracket({ ...bracket, be_trigger })).break_even_notes).toEqual(notes);
  });

  test("tells of a position that it could not protect", async () => {
    const { guard, paper } = paperGuard();
    const { carryOut } = paper;
    // Takes the order number out of the second leg's reply. The position is open, but without a
    // ticket there is nothing to which the rule could be given.
    paper.carryOut = (request) => {
      const { order, ...reply } = carryOut.call(paper, request);
      return request.action === "open" && request.tp === 2020 ? reply : { order, ...reply };
    };
    const { legs, break_even_notes } = await guard.bracket({ ...bracket, be_trigger: 5 });
    expect(legs.map((leg) => leg.break_even !== undefined)).toEqual([true, false, true]);
    expect(break_even_notes).toEqual([expect.stringContaining("target 2: break-even not set (MT5 gave no ticket")]);
  });

  test.each([
    ["has closed again", true, undefined],
    ["isn't listed yet", false, 3],
  ])("whose positions can't get their break-even says when they get it: one that %s", async (_, hasClosed, notes) => {
    const { guard, paper } = paperGuard();
    // Refuses the break-even rule of each position as if the position were gone. With a closing
    // deal in the history there is nothing left to protect and no note; without one, each of the
    // three legs gets its note.
    paper.onAsk = (command, request) => {
      if (command !== "trade" || request?.action !== "auto") return;
      const { ticket } = request;
      if (hasClosed) paper.deals.push({ position_id: ticket, type: "SELL", entry: "OUT", volume: 0.02 } as Deal);
      throw refuse("ea_position_gone", { ticket });
    };
    const { break_even_notes } = await guard.bracket({ ...bracket, be_trigger: 5 });
    expect(break_even_notes?.length).toBe(notes);
  });

  test("leaves a position the automatic stop that somebody has given it meanwhile, and says so", async () => {
    const { guard, paper } = paperGuard();
    const { carryOut } = paper;
    // The trailing stop of 7 is there as soon as the first order has been carried out, and so
    // before the bracket can send its own rule for it. Sending that rule anyway would replace what
    // somebody else has set.
    paper.carryOut = (request) => {
      const reply = carryOut.call(paper, request);
      const [{ ticket }] = paper.positions;
      paper.autos = [{ ticket, symbol: "XAUUSD", be_trigger: 0, be_offset: 0, trail: 7 }];
      return reply;
    };
    const { legs, break_even_notes } = await guard.bracket({ ...bracket, be_trigger: 5 });
    expect(legs.map((leg) => leg.break_even !== undefined)).toEqual([false, true, true]);
    expect(break_even_notes).toEqual([expect.stringContaining("another automatic stop meanwhile (trailing 7)")]);
  });

  test("that is refused in simulation doesn't say that every leg was accepted", async () => {
    const { guard, paper } = paperGuard();
    guard.setDryRun(true);
    let checks = 0;
    paper.onAsk = (command) => {
      // After the three previews and the first leg.
      if (command === "validate" && ++checks === 5) throw new Error("no money");
    };
    // The second leg fails its check, so the warning has to take the place of the note that speaks
    // of success.
    const { warning, note } = await guard.bracket(bracket);
    expect([warning, note]).toEqual([expect.stringContaining("no money"), undefined]);
  });

  test("stops at the first leg that fails", async () => {
    const { guard, paper } = paperGuard();
    paper.onAsk = (command, request) => {
      if (command === "trade" && request?.action === "open" && request.tp === 2020) throw new Error("no money");
    };
    const { legs, executed, warning } = await guard.bracket(bracket);
    expect(executed).toBe(true);
    // The first leg has neither an error nor a note. The failed leg carries the broker's words,
    // and the one after it says that it wasn't tried.
    expect(legs.map((leg) => leg.error ?? leg.note)).toEqual([
      undefined,
      "no money",
      "not sent: an earlier leg failed",
    ]);
    // The missing part includes the leg that failed: 0.03 + 0.03 is 0.06 lot for the targets 2020
    // and 2030. Whoever sends exactly this completes the entry and doesn't double it.
    expect(warning).toMatch(
      /^not every leg was sent: no money. Check get_positions before .* volume 0.06 .* tps \[2020, 2030\]/,
    );
  });

  test.each([
    ["another mode", true, 1],
    ["the same mode", false, 3],
  ])("whose line breaks between two legs goes on when it is back in %s", async (_, isOtherMode, sent) => {
    const { guard, paper } = paperGuard();
    let cuts = 1;
    // Breaks the line once, at the first request for positions after the first order was sent.
    // `cuts` is counted down only when the conditions before it hold, so requests before that
    // don't use up the break.
    paper.onAsk = (command) => {
      if (command !== "positions" || paper.sent.length !== 1 || cuts-- <= 0) return;
      // Set before the error is thrown, so that the sending resumes in simulation. The other two
      // legs must then not count as sent, as they were planned for the real account.
      if (isOtherMode) guard.setDryRun(true);
      throw new NoAnswerError(because("ea_disconnected"));
    };
    const { legs } = await guard.bracket(bracket);
    expect([legs.filter((leg) => leg.sent).length, paper.sent.length]).toEqual([sent, sent]);
  });

  test("whose orders get no answer goes on as each is listed, and their levels are still looked at", async () => {
    const { guard, paper } = paperGuard();
    // An old one, sent with another data folder.
    paper.hold({ tp: 2010, comment: "zuvara-test" });
    let unseen: number[] = [];
    // Carries the order out and then never answers, so the position is listed while its reply
    // stays open. `unseen` is read before that, and after the third command it therefore holds the
    // first two tickets.
    paper.onAsk = (command, request) => {
      if (command !== "trade") return;
      unseen = guard.audit.owed.unseenLevels("Paper:1", -1000);
      paper.carryOut(request!);
      return new Promise(() => {});
    };
    const { legs, why } = await guard.bracket(bracket);
    // Leaves out the old position. It has the same target as the first leg and must not be taken
    // for it.
    const [, ...tickets] = paper.positions.map(({ ticket }) => ticket);
    expect(legs.map(({ fate, result }) => [fate, result?.order])).toEqual(tickets.map((ticket) => ["sent", ticket]));
    expect([unseen, why]).toEqual([tickets.slice(0, 2), undefined]);
  });

  // Takes the preview as a promise, so a test can start the whole closing in one expression and
  // let it run beside the bracket.
  const confirmed = async (guard: TradeGuard, preview: Promise<{ confirm_token: string }>) =>
    guard.confirm((await preview).confirm_token);

  // The last number is how many positions are left at the end. The unrelated one survives each way
  // of ending but `closeAll`, which closes it as well.
  test.each<[string, Partial<BracketRequest>, (guard: TradeGuard, two: number[]) => Promise<unknown>, number]>([
    ["cancelled", waits, (guard) => confirmed(guard, guard.previewBulkAction({ action: "cancel_pending" })), 1],
    ["closed", {}, (guard, two) => confirmed(guard, guard.previewCloseMany(two)), 1],
    ["closed at one press", {}, (guard) => guard.closeAll(), 0],
    [
      "closed one by one",
      {},
      async (guard, [first, second]) => {
        await confirmed(guard, guard.previewClose(first));
        return confirmed(guard, guard.previewClose(second));
      },
      1,
    ],
  ])("of which all that has come is %s while it is being sent ends there", async (_, way, end, others) => {
    const told: string[] = [];
    const { guard, paper } = paperGuard({}, { onTrouble: ({ why }) => told.push(...why.map(({ code }) => code)) });
    const other = paper.hold({});
    const come = () => [...paper.positions, ...paper.orders].filter((entry) => entry.ticket !== other.ticket);
    let ending: Promise<unknown> | undefined;
    // Starts the ending when the third order is about to be carried out, and holds that order back
    // until the first two are gone. The requests that close them come through here too; `ending`
    // is set by then, so they pass and don't wait for themselves.
    paper.onAsk = async (command) => {
      if (command !== "trade" || paper.sent.length !== 2 || ending) return;
      ending = end(
        guard,
        come().map(({ ticket }) => ticket),
      );
      // The third order arrives once those before it are gone.
      await vi.waitUntil(() => come().length === 0);
    };
    const { legs, why } = await guard.bracket({ ...bracket, ...way, volume: 0.2, tps: [2010, 2020, 2030, 2040] });
    // The third order was already on its way and arrives after the others have ended. The fourth
    // must not follow.
    expect(legs.map(({ sent }) => sent)).toEqual([true, true, true, false]);
    const ended = because("targets_ended_early");
    expect(why).toEqual([because("targets_unsent", { n: 4, unsent: 1, why: [ended] })]);
    expect(await ending).toMatchObject({ result: { why: [ended] } });
    // The late third order has to be closed or cancelled as well, or it would stay as the one part
    // of a trade that was given up. Its user is told of this where it was a position, and not
    // where it only waited.
    expect([paper.positions.length, paper.orders.length]).toEqual([others, 0]);
    expect(told).toEqual(way === waits ? [] : ["closed_after_others"]);
  });

  test.each<[string, Partial<BracketRequest>, (guard: TradeGuard, one: number) => Promise<unknown>]>([
    ["closed", {}, (guard, one) => confirmed(guard, guard.previewClose(one))],
    ["closed with all others", {}, (guard, one) => confirmed(guard, guard.previewCloseMany([one]))],
    ["cancelled", waits, (guard) => confirmed(guard, guard.previewBulkAction({ action: "cancel_pending" }))],
  ])("whose first order is %s before its answer has come ends there", async (_, way, end) => {
    const { guard, paper } = paperGuard();
    const older = paper.hold({ comment: "another" });
    const { carryOut } = paper;
    let ending: Promise<unknown> | undefined;
    // Keeps back the reply to the first order until that order is gone. The ending thus hits a
    // ticket that the bracket doesn't know yet, and has to be recognised as its own once the reply
    // comes. The closing request passes at the first check.
    paper.carryOut = (request) => {
      const reply = carryOut.call(paper, request);
      if (request.action !== "open" || ending) return reply;
      ending = end(guard, Number(reply.order));
      const gone = () => ![...paper.positions, ...paper.orders].some(({ ticket }) => ticket === reply.order);
      // The broker answers once its order is gone again.
      return vi.waitUntil(gone).then(() => reply) as never;
    };
    const { legs } = await guard.bracket({ ...bracket, ...way });
    await ending;
    expect(legs.map(({ sent }) => sent)).toEqual([true, false, false]);
    // The position that was there before stays, though it has the same symbol.
    expect([...paper.positions, ...paper.orders]).toEqual([older]);
  });

  const named = (action: "clear_sl" | "cancel_pending") => (guard: TradeGuard, one: number) =>
    guard.previewBulkAction({ action, tickets: [one] });
  // Gives only the preview. The test confirms it itself, so that it can make some previews before
  // the second order exists and confirm them afterwards.
  type Ending = (guard: TradeGuard, one: number) => Promise<{ confirm_token: string }>;
  test.each<[string, Partial<BracketRequest>, Ending, string?]>([
    ["closed", {}, (guard, one) => guard.previewClose(one)],
    ["closed by an earlier preview", {}, (guard, one) => guard.previewClose(one), "before"],
    ["closed in a list", {}, (guard, one) => guard.previewCloseMany([one])],
    ["closed in an earlier list", {}, (guard, one) => guard.previewCloseMany([one]), "before"],
    ["cancelled", waits, (guard, one) => guard.previewCancel(one)],
    ["cancelled by an earlier preview", waits, (guard, one) => guard.previewCancel(one), "before"],
    ["cancelled in a list", waits, named("cancel_pending")],
    ["left without its stop", {}, named("clear_sl")],
  ])("whose first order is %s keeps the second, which is listed without an answer", async (_, way, end, when) => {
    const { guard, paper, clock } = paperGuard();
    // The stop of 1 marks the unrelated position, and `come` leaves it out by that.
    paper.hold({ comment: "another", sl: 1 });
    const come = () => [...paper.positions, ...paper.orders].filter(({ sl }) => sl !== 1);
    const { carryOut } = paper;
    let preview: ReturnType<Ending> | undefined;
    let ending: Promise<unknown> | undefined;
    // Works only for the cases marked "before": the preview is made while the first order is
    // alone, and five seconds pass before the second is carried out. Whoever asked for it can't
    // have seen the second.
    paper.onAsk = async (command, request) => {
      if (command !== "trade" || request?.action !== "open" || request.tp !== 2020 || !when) return;
      preview = end(guard, come()[0].ticket);
      await preview;
      clock.now += 5000;
    };
    // In the other cases the preview is made here, when the second order is listed but hasn't been
    // answered. The reply then waits for a third request, the one that ends the first order.
    paper.carryOut = (request) => {
      const reply = carryOut.call(paper, request);
      if (request.action !== "open" || request.tp !== 2020) return reply;
      ending = confirmed(guard, preview ?? end(guard, come()[0].ticket));
      // The broker answers once the first one is gone.
      return vi.waitUntil(() => paper.sent.length > 2).then(() => reply) as never;
    };
    const { legs } = await guard.bracket({ ...bracket, ...way });
    await ending;
    expect(legs.map(({ sent }) => sent)).toEqual([true, true, true]);
    // Filtering by the stop also drops a first position that is still open but has lost its stop,
    // so one expectation serves all the cases. Ending one named order must leave the second and
    // still let the third go out.
    const left = come().filter(({ sl }) => sl === 1990);
    expect(left.map(({ tp }) => tp)).toEqual([2020, 2030]);
  });

  test("of which its user closes all that they saw ends there, though more is listed by then", async () => {
    const { guard, paper } = paperGuard();
    const { carryOut } = paper;
    let ending: Promise<unknown> | undefined;
    paper.carryOut = (request) => {
      const reply = carryOut.call(paper, request);
      if (request.action !== "open" || request.tp !== 2020) return reply;
      // The list names the first position alone, as in the test above. With the last argument set
      // it stands for closing the whole entry: the second is closed too, though it isn't in the
      // list, and the third isn't sent.
      ending = confirmed(guard, guard.previewCloseMany([paper.positions[0].ticket], false, false, true));
      return vi.waitUntil(() => paper.sent.length > 2).then(() => reply) as never;
    };
    expect((await guard.bracket(bracket)).legs.map(({ sent }) => sent)).toEqual([true, true, false]);
    await ending;
    expect(paper.positions).toEqual([]);
  });

  test("whose second order is closed before its answer has come goes on", async () => {
    const { guard, paper } = paperGuard();
    const { carryOut } = paper;
    paper.carryOut = (request) => {
      const reply = carryOut.call(paper, request);
      if (request.action !== "open" || request.tp !== 2020) return reply;
      // The deal is put in the history because the position is no longer listed when its reply
      // comes. The first position is still open, so the entry isn't over and the third leg goes
      // out.
      const closed = { position_id: reply.order, type: "SELL", entry: "OUT", volume: 0.03, reason: "EXPERT" } as Deal;
      paper.deals.push(closed);
      return confirmed(guard, guard.previewClose(Number(reply.order))).then(() => reply) as never;
    };
    expect((await guard.bracket(bracket)).legs.map(({ sent }) => sent)).toEqual([true, true, true]);
    expect(paper.positions.map(({ tp }) => tp)).toEqual([2010, 2030]);
  });

  test("that was sent whole between the preview of its close and the yes: what came since is told", async () => {
    const { guard, paper } = paperGuard();
    let preview: ReturnType<TradeGuard["previewCloseMany"]> | undefined;
    // Makes the preview once, when the third order is about to be carried out, and waits for it.
    // It therefore covers exactly the first two positions.
    paper.onAsk = async (command) => {
      if (command !== "trade" || paper.sent.length !== 2) return;
      preview ??= guard.previewCloseMany(paper.positions.map(({ ticket }) => ticket));
      await preview;
    };
    await guard.bracket(bracket);
    const { result } = await confirmed(guard, preview!);
    // The two positions of the preview are closed by now, so the first in the list is the third
    // leg. It stays open, as nobody agreed to close it, and has to be named.
    expect(result.why).toEqual([because("targets_opened_since", { tickets: [paper.positions[0].ticket] })]);
  });

  test("of which a part is closed while it is being sent goes on", async () => {
    const { guard, paper } = paperGuard();
    let closing: Promise<unknown> | undefined;
    // Isn't waited for, so the closing runs beside the third order. `??=` keeps the closing's own
    // request from starting another one.
    paper.onAsk = (command) => {
      if (command !== "trade" || paper.sent.length !== 2) return;
      closing ??= confirmed(guard, guard.previewClose(paper.positions[0].ticket));
    };
    expect((await guard.bracket(bracket)).legs.map(({ sent }) => sent)).toEqual([true, true, true]);
    await closing;
    expect(paper.positions).toHaveLength(2);
  });

  test.each([
    ["an AI's", undefined],
    ["a desk's", true],
  ] as const)(
    "of which somebody takes a level off meanwhile keeps it off, and no broker is blamed: %s",
    async (_, noted) => {
      const { guard, paper } = paperGuard();
      const { carryOut } = paper;
      // Takes both levels off the first position while the second order is carried out. The
      // bracket must neither put them back nor report them as levels that the broker failed to
      // set.
      paper.carryOut = (request) => {
        if (paper.sent.length === 2) Object.assign(paper.positions[0], { sl: 0, tp: 0 });
        return { ...carryOut.call(paper, request), filled_volume: 1 };
      };
      expect((await guard.bracket({ ...bracket, noted })).why).toBeUndefined();
      expect(paper.positions.map(({ sl, tp }) => [sl, tp])).toEqual([
        [0, 0],
        [1990, 2020],
        [1990, 2030],
      ]);
    },
  );

  test("that doesn't fit is refused whole", async () => {
    const { guard, paper } = paperGuard({ max_assistant_entries: 2 });
    await expect(guard.bracket(bracket)).rejects.toThrow("3 targets need 3 entries; the assistant has 0 of 2");
    // 0.02 / 3 is less than one step of 0.01, so no target would get a volume.
    await expect(guard.bracket({ ...bracket, volume: 0.02 })).rejects.toThrow(
      "0.02 lot over 3 targets is 0 lot per target",
    );
    // Both refusals come before a single leg is checked with the broker, so no part of the entry
    // can have gone out.
    expect(paper.asked).not.toContain("validate");
  });

  test.each([
    ["at the market", {}],
    ["waiting", { type: "limit", price: 1999 }],
  ] as const)("%s counts as one order for the limit on risk", async (_, way) => {
    // At 100 ounces a lot the largest leg, 0.04 lot, would lose about 40 USD and pass alone. The
    // whole 0.1 lot loses about 100 and is refused, while 0.05 lot loses about 50 and fits.
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 60 });
    await expect(guard.bracket({ ...bracket, ...way })).rejects.toThrow(
      /loss at the stop is \d+ USD; the limit is 60 USD/,
    );
    expect(paper.sent).toEqual([]);
    expect(await guard.bracket({ ...bracket, ...way, volume: 0.05 })).toMatchObject({ executed: true });
  });

  test("whose missing part is sent after all stays one order for the limit on risk", async () => {
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 105 });
    const { ask } = paper.gold;
    let fails = true;
    // Fails the second order, when one has been sent, and leaves 0.06 lot for the last two targets
    // missing.
    paper.onAsk = (command) => {
      if (command === "trade" && fails && paper.sent.length === 1) throw new Error("no money");
    };
    const { legs } = await guard.bracket(bracket);
    expect(legs.map(({ sent }) => sent)).toEqual([true, false, false]);
    fails = false;
    const rest = { ...bracket, volume: 0.06, tps: [2020, 2030] };
    // At 100 ounces a lot the missing 0.06 lot would now lose about 78 USD, which fits the limit
    // of 105 by itself. With the roughly 40 USD of the first leg it doesn't, so sending the rest
    // later can't get round the limit.
    paper.gold.ask = ask + 3;
    await expect(guard.bracket(rest)).rejects.toThrow(/missing part of an entry .* together with it would lose 1\d\d/);
    // One with a stop or a target of its own is another trade.
    const others = [{ sl: 1991 }, { tps: [2020, 2040] }];
    for (const other of others) expect(await guard.bracket({ ...rest, ...other })).toMatchObject({ executed: true });
    // Back at the old price, the rest and the first leg together lose about 100 USD again and fit.
    paper.gold.ask = ask;
    expect((await guard.bracket(rest)).legs.map(({ sent }) => sent)).toEqual([true, true]);
    // The 2020 leg of the other trade has the same stop and passes this filter too. The last two
    // tickets are those of the rest, and they must be listed with the first leg as one entry.
    const tickets = paper.positions.flatMap(({ ticket, sl, tp }) => (sl === 1990 && tp !== 2040 ? ticket : []));
    expect(guard.audit.bracketWith("Paper:1", legs[0].result!.order!)).toEqual(
      expect.arrayContaining(tickets.slice(-2)),
    );
    // All of it has left by now.
    paper.gold.ask = ask + 3;
    expect(await guard.bracket(rest)).toMatchObject({ executed: true });
  });

  test.each([
    ["open", {}],
    ["waiting", { type: "limit", price: 1999 }],
  ] as const)("whose orders are %s stays one order for the limit on risk", async (_, way) => {
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 120 });
    const { legs } = await guard.bracket({ ...bracket, ...way });
    const [first, second] = legs.map(({ result }) => result!.order as number);
    // The same moves are tried on open positions and on waiting orders, which have different
    // previews.
    const preview = (ticket: number, sl: number) =>
      paper.positions.length > 0 ? guard.previewModify(ticket, sl) : guard.previewModifyOrder(ticket, { sl });
    const move = async (ticket: number, sl: number) => guard.confirm((await preview(ticket, sl)).confirm_token);
    const refusal = /all targets of this entry together would lose \d+(\.\d+)? USD .* the limit is 120 USD/;
    // Moving the stop of 0.04 lot from 1990 to 1980 adds 40 USD at 100 ounces a lot. That brings
    // the entry from about 100 to 140, though this leg alone would lose only about 80.
    await expect(move(first, 1980)).rejects.toThrow(refusal);
    // Each of these passes beside the other's old stop.
    const [one, other] = [await preview(first, 1986), await preview(second, 1985)];
    await guard.confirm(one.confirm_token);
    // The moves add about 16 and 15 USD: either one fits within 120, both don't. The second passed
    // its preview, so its confirmation has to weigh the entry again with the stops as they are by
    // then.
    await expect(guard.confirm(other.confirm_token)).rejects.toThrow(refusal);
    // A stop at 1996 leaves the first leg about 16 USD to lose. That makes room for the second at
    // 1980, with about 60, beside the 30 of the third: some 106 in all.
    await move(first, 1996);
    await move(second, 1980);
  });
});
