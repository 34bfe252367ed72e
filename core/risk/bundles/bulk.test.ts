import { describe, expect, test } from "vitest";
import { paperGuard } from "../paper-account.ts";
import "../../../test/owners-call.ts";

describe("bulk actions", () => {
  test("clear what the limits let them clear and say what they left out", async () => {
    const { guard, paper } = paperGuard({ max_risk_per_trade_usd: 100 });
    const own = paper.hold({ sl: 1990 });
    const foreign = paper.hold({ sl: 1990, own: false });
    paper.hold({ sl: 0 });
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
    paper.hold({ sl: 1990 });
    const preview = await guard.previewBulkAction({ action: "clear_sl", tickets: [wanted.ticket, order.ticket] });
    expect(preview).toMatchObject({
      steps: [`position ${wanted.ticket}`, `order ${order.ticket}`],
      scope: { symbol: "XAUUSD" },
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

    limits.manage_foreign_positions = false;
    paper.wait({ own: false });
    await expect(guard.previewBulkAction(request)).rejects.toThrow(
      "no pending order of kind BUY_LIMIT on every symbol that the assistant may manage (1 left out: not placed by the assistant)",
    );
  });
});
