/*
 * Runs bulk previews against a paper account and checks what they report, and in several cases
 * confirms the token and compares what was sent or what is left. The cases go from choosing
 * entries (limits, tickets, kinds, symbols) through orders that change between preview and confirm
 * to actions that start while a grid or an entry with several targets is still being sent. For
 * these last ones the paper account's onAsk hook starts the action in the middle of the sending.
 * Each test makes its own guard and account, so no entries carry over.
 */
import { describe, expect, test, vi } from "vitest";
import { deal } from "../../analysis/sample-account.ts";
import type { PendingType } from "../../bridge/records.ts";
import type { ConfirmResult } from "../confirm.ts";
import { paperGuard } from "../paper-account.ts";
import type { GridRequest } from "./grid-legs.ts";
import "../../../test/owners-call.ts";

describe("bulk actions", () => {
  test("clear what the limits let them clear and say what they left out", async () => {
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 100 });
    const own = paper.hold({ sl: 1990 });
    const foreign = paper.hold({ sl: 1990, own: false });
    // Without a stop loss there is nothing to remove, so this position is out of scope: it shows
    // up neither in the steps nor among the skipped.
    paper.hold({ sl: 0 });
    // The lower-case name is matched to the symbol of the open positions without regard to case,
    // so the texts show XAUUSD.
    const preview = await guard.previewBulkAction({ action: "clear_sl", symbol: "xauusd" });
    const skipped = `position ${own.ticket}: the stop loss cannot be removed: the limit is 100 USD of risk per order`;
    expect(preview).toMatchObject({
      order: "REMOVE THE STOP LOSS of 1 position(s) and 0 pending order(s) on XAUUSD",
      steps: [`position ${foreign.ticket}`],
      skipped: [skipped],
      warnings: [`1 left out by the risk limits: ${skipped}`],
    });
  });

  test("touch only the tickets that were named, and name their symbols", async () => {
    const { guard, paper } = paperGuard();
    const wanted = paper.hold({ sl: 1990 });
    const order = paper.wait({ sl: 1990 });
    // Has a stop loss too but isn't named, so it must not become a step.
    paper.hold({ sl: 1990 });
    const preview = await guard.previewBulkAction({ action: "clear_sl", tickets: [wanted.ticket, order.ticket] });
    expect(preview).toMatchObject({
      steps: [`position ${wanted.ticket}`, `order ${order.ticket}`],
      scope: { symbol: "XAUUSD" },
    });
  });

  test("tell of a named order that has filled", async () => {
    const { guard, paper } = paperGuard();
    // The position plays the order that has filled: its ticket is named for a cancel but isn't
    // among the waiting orders.
    const [{ ticket: filled }, { ticket }] = [paper.hold({}), paper.wait({})];
    const cancel = (tickets: number[]) => guard.previewBulkAction({ action: "cancel_pending", tickets });
    expect(await cancel([filled, ticket])).toMatchObject({
      left_out_tickets: [filled],
      why: [{ code: "order_filled", facts: { ticket: filled } }],
      steps: [`order ${ticket}`],
    });
    // With nothing left to cancel the preview is refused, and the reason that was a remark above
    // becomes part of the refusal.
    await expect(cancel([filled])).rejects.toThrow(`order ${filled} has filled`);
  });

  test("name the symbols of what they change, not of what the limits leave out", async () => {
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 100 });
    paper.symbols.set("XAGUSD", { ...paper.symbols.get("XAUUSD")!, symbol: "XAGUSD" });
    // The first position is refused by the risk limit, as in the first test; the foreign one on
    // XAGUSD passes. Both tickets are named, so the scope has to come from what is changed.
    const tickets = [{}, { symbol: "XAGUSD", own: false }].map((one) => paper.hold({ sl: 1990, ...one }).ticket);
    expect(await guard.previewBulkAction({ action: "clear_sl", tickets })).toMatchObject({
      order: "REMOVE THE STOP LOSS of 1 position(s) and 0 pending order(s) on XAGUSD",
      scope: { symbol: "XAGUSD" },
    });
  });

  test("cancel only the kinds that were named", async () => {
    const { guard, paper, limits } = paperGuard();
    const wanted = paper.wait({});
    paper.wait({ type: "SELL_STOP" });
    const request = { action: "cancel_pending", order_types: ["BUY_LIMIT"] } as const;
    const preview = await guard.previewBulkAction(request);
    expect(preview.order).toBe("CANCEL 1 pending order(s) (BUY_LIMIT) on every symbol");
    await guard.confirm(preview.confirm_token);
    expect(paper.sent).toEqual([{ action: "cancel", ticket: wanted.ticket }]);

    // The SELL_STOP still waits, but the kind rules it out before anyone asks who placed it. The
    // "1 left out" is therefore the foreign BUY_LIMIT alone.
    limits.manage_foreign_positions = false;
    paper.wait({ own: false });
    await expect(guard.previewBulkAction(request)).rejects.toThrow(
      "no pending order of kind BUY_LIMIT on every symbol that the assistant may manage (1 left out: not placed by the assistant)",
    );
  });

  test.each([
    ["only where they waited", true],
    ["wherever they wait by now", false],
  ])("cancel orders %s; named one by one: %s", async (_, isNamed) => {
    const { guard, paper, clock } = paperGuard();
    const [moved, { ticket }] = [paper.wait({ price_open: 1990 }), paper.wait({})];
    const tickets = isNamed ? [moved.ticket, ticket] : undefined;
    // In the second case `tickets` is undefined, which counts as not named at all.
    const { confirm_token } = await guard.previewBulkAction({ action: "cancel_pending", tickets });
    clock.now += 4000;
    // The order moves from 1990 to 1985 after its cancel was previewed, so the token rests on a
    // price that no longer holds.
    moved.price_open = 1985;
    const { result } = await guard.confirm(confirm_token);
    expect(paper.orders).toEqual(isNamed ? [moved] : []);
    // A first step that isn't sent doesn't hold up the second, which goes in both cases.
    const first = isNamed ? { sent: false, why: [{ code: "order_moved_since" }] } : { sent: true };
    expect(result.steps).toMatchObject([first, { sent: true }]);
  });

  test("an order that filled and closed again before its cancel is told as that, with its result", async () => {
    const { guard, paper } = paperGuard();
    const [filled, waiting] = [paper.wait({}), paper.wait({})];
    const { confirm_token } = await guard.previewBulkAction({ action: "cancel_pending" });
    // The first order vanishes from the list without a cancel. What became of it can be learned
    // only from the deals, which carry its ticket as their position_id.
    paper.orders = [waiting];
    const position_id = filled.ticket;
    paper.deals = [
      deal(0, "BUY", { position_id, commission: -0.5 }),
      deal(0, "SELL", { position_id, entry: "OUT", profit: -32 }),
    ];
    const { result } = await guard.confirm(confirm_token);
    // The result adds up both deals: a profit of -32 and a commission of -0.5 make -32.5.
    const why = [{ code: "order_closed", facts: { ticket: filled.ticket, result: -32.5, currency: "USD" } }];
    expect(result).toMatchObject({ done: 1, failed: 1, steps: [{ sent: false, why }, { sent: true }], why });
  });

  // Four targets make four entries, as many as the grid below has orders, so one expected count
  // serves both.
  const bracket = { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl: 1980, tps: [2010, 2020, 2030, 2040] } as const;
  const grid: GridRequest = {
    ...{ symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 4, step: 2, volume: 0.01 },
    ...{ sl_mode: "price", sl: 1970, tp_mode: "price", tp: 2030 },
  };

  test.each([
    ["an entry with several targets", "clear_tp", true, "targets_changed_early"],
    ["an entry with several targets", "clear_sl", true, "targets_changed_early"],
    ["a part of an entry with several targets", "clear_tp", false, undefined],
    ["a grid", "clear_tp", true, "grid_changed_early"],
  ] as const)(
    "of %s that is being sent reach what is still to come, or say that they don't: %s",
    async (what, action, isAll, code) => {
      const { guard, paper } = paperGuard();
      const come = () => [...paper.positions, ...paper.orders];
      const level = action === "clear_tp" ? "tp" : "sl";
      let clearing: Promise<readonly [object, ConfirmResult]> | undefined;
      let isPreviewed = false;
      const clear = async () => {
        // Leaving out the first ticket means that not all that has come is cleared, and then the
        // orders still to come keep their level.
        const tickets = come()
          .map(({ ticket }) => ticket)
          .slice(isAll ? 0 : 1);
        const preview = await guard.previewBulkAction({ action, tickets });
        isPreviewed = true;
        return [preview, await guard.confirm(preview.confirm_token)] as const;
      };
      paper.onAsk = async (command) => {
        // Acts once, on the trade that follows two sent ones. Later trades pass through this hook
        // as well and find `clearing` already set.
        if (command !== "trade" || paper.sent.length !== 2 || clearing !== undefined) return;
        // Not awaited here: the clearing may itself have to wait for the sending that this hook is
        // holding up.
        clearing = clear();
        // The third order has left by now, with its level. What loosens a stop waits for its turn.
        await vi.waitUntil(() => (action === "clear_sl" ? isPreviewed : come().some((entry) => entry.tp === 0)));
      };
      const sent =
        what === "a grid"
          ? (await guard.confirm((await guard.previewGrid(grid)).confirm_token)).result
          : await guard.bracket(bracket);
      const [preview, { result }] = await clearing!;
      expect(preview).toMatchObject({
        why: expect.arrayContaining([expect.objectContaining({ code: isAll ? "coming_cleared" : "coming_kept" })]),
      });
      // The sending and the clearing must both tell of the early change, or neither of them.
      for (const { why = [] } of [sent, result]) expect(why.map((reason) => reason.code)).toEqual(code ? [code] : []);
      // When all was named, the entries that came later lack the level too, which makes 4.
      // Otherwise two had come and one of them was named, which makes 1.
      expect(come().filter((entry) => entry[level] === 0)).toHaveLength(isAll ? 4 : 1);
    },
  );

  // After the request come the number of trades sent before the cancel starts, the expected remark
  // and the grid's orders left at the end. One of the grid's four orders doesn't wait: after one
  // trade none is listed, and a cancel of another kind leaves 3.
  test.each([
    ["all", {}, 3, "coming_cancelled", 0],
    ["all of its kind, of which none is listed yet", { order_types: ["BUY_LIMIT"] }, 1, "coming_cancelled", 0],
    ["another kind", { order_types: ["SELL_STOP"] }, 3, undefined, 3],
    ["one by its ticket", { tickets: true }, 3, "coming_not_cancelled", 2],
  ] as const)(
    "a cancel of waiting orders ends a grid that is being sent if all of it is meant: %s",
    async (_, { tickets, ...what }: { tickets?: true; order_types?: readonly PendingType[] }, sent, code, left) => {
      const { guard, paper } = paperGuard();
      // One waiting order of each kind gives the requests by kind something to cancel even while
      // no order of the grid is listed.
      for (const type of ["BUY_LIMIT", "SELL_STOP"] as const) paper.wait({ type });
      const ofGrid = () => paper.orders.filter(({ comment }) => comment.startsWith("ZUV grid"));
      let preview: ReturnType<typeof guard.previewBulkAction> | undefined;
      let cancelled: Promise<unknown> | undefined;
      paper.onAsk = async (command) => {
        if (command !== "trade" || paper.sent.length !== sent || preview) return;
        const named = tickets && { tickets: [ofGrid()[0].ticket] };
        // The promise is stored before the first await, so that a trade arriving meanwhile finds
        // `preview` set and doesn't start a second cancel.
        preview = guard.previewBulkAction({ action: "cancel_pending", ...what, ...named });
        // The hook waits for the preview but not for the confirmation, which runs on beside the
        // sending and is awaited at the end of the test.
        cancelled = guard.confirm((await preview).confirm_token);
      };
      await guard.confirm((await guard.previewGrid(grid)).confirm_token);
      await cancelled;
      expect((await preview)?.why?.map((reason) => reason.code)).toEqual(code && [code]);
      expect(ofGrid()).toHaveLength(left);
    },
  );
});
