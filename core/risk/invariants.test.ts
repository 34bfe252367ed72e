import { expect, test } from "vitest";
import type { AiPause } from "../../shared/status.ts";
import { callSource, withAuditSource } from "../accounts/context.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { TradeRequest } from "../bridge/records.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { paperGuard } from "./paper-account.ts";

// The gate's promises, each tried by the same storm: several callers preview, confirm (some twice), click and close at
// once, while the mode, the limits, the pause and the line change in the middle of whatever is under way.

type Promised = "confirmed" | "limits" | "once" | "mode" | "pause";

const PAUSE: AiPause = { paused: true, by: "user", reason: "", at: "2026-01-06T12:00:00.000Z" };
const HOUR_MS = 3_600_000;

function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Answers the promises that were broken, how many orders went out, and every refusal. */
async function storm(seed: number) {
  const random = seeded(seed);
  const chance = (share: number) => random() < share;
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)];

  let pause: AiPause | undefined;
  const { guard, paper, limits, clock } = paperGuard(
    { max_lot_per_order: 0.5, max_assistant_entries: 4, max_orders_per_hour: 6 },
    { aiPause: () => pause },
  );
  const broken = new Set<Promised>();
  const refusals: string[] = [];
  /** By the order's comment, which a grid's orders share. */
  const confirmed = new Set<string>();
  const sent = new Map<TradeRequest, number>();
  const tokens: { token: string; name: string }[] = [];

  const change = () => {
    const what = random();
    if (what < 0.25) {
      guard.setDryRun(guard.mode === "LIVE");
    } else if (what < 0.5) {
      pause = pause ? undefined : PAUSE;
    } else if (what < 0.75) {
      limits.max_lot_per_order = pick([0.2, 0.5]);
      limits.max_assistant_entries = pick([2, 4]);
      limits.max_orders_per_hour = pick([3, 6]);
      guard.forgetPreviews();
    } else {
      clock.now += Math.floor(random() * HOUR_MS);
    }
  };

  const judge = (request: TradeRequest) => {
    if (guard.mode === "DRY_RUN") broken.add("mode");
    if (pause && callSource() !== undefined) broken.add("pause");
    if (request.action !== "open") return;
    const lastHour = [...sent.values()].filter((at) => at > clock.now - HOUR_MS);
    if (!confirmed.has(request.comment)) broken.add("confirmed");
    if (sent.has(request)) broken.add("once");
    if (
      request.volume > limits.max_lot_per_order ||
      paper.positions.length + paper.orders.length >= limits.max_assistant_entries ||
      lastHour.length >= limits.max_orders_per_hour!
    ) {
      broken.add("limits");
    }
  };

  paper.onAsk = async (command, request) => {
    if (command === "trade" && request) {
      judge(request);
      if (chance(0.1)) throw new BridgeNotConnectedError("Paper:1");
      if (request.action === "open") sent.set(request, clock.now);
      if (chance(0.15)) {
        if (chance(0.5)) paper.carryOut(request);
        throw new NoAnswerError("MT5 bridge disconnected");
      }
    }
    for (let turns = Math.floor(random() * 6); turns > 0; turns--) await null;
    if (command !== "trade" && chance(0.04)) change();
  };

  const order = (name: string) => ({
    symbol: "XAUUSD",
    side: pick(["BUY", "SELL"] as const),
    type: "market" as const,
    volume: pick([0.1, 0.3, 0.5, 0.7]),
    comment: name,
  });
  const act = async (name: string) => {
    const what = random();
    if (what < 0.1) {
      const { side, volume } = order(name);
      const grid = { symbol: "XAUUSD", side, kind: "limit", orders: 2, step: 2, volume } as const;
      const { confirm_token, comment } = await guard.previewGrid(grid);
      tokens.push({ token: confirm_token, name: comment });
    } else if (what < 0.35) {
      const { confirm_token } = await guard.previewOpen(order(name));
      tokens.push({ token: confirm_token, name });
    } else if (what < 0.75 && tokens.length > 0) {
      const { token, name: previewed } = pick(tokens);
      confirmed.add(previewed);
      await guard.confirm(token);
    } else if (what < 0.9) {
      confirmed.add(name);
      await guard.quickOpen(order(name));
    } else if (what < 0.93) {
      await guard.closeAll();
    } else if (what < 0.96) {
      await guard.confirm((await guard.previewBulkAction({ action: "cancel_pending" })).confirm_token);
    } else {
      change();
    }
  };

  for (let round = 0; round < 40; round++) {
    const callers = Array.from({ length: 1 + Math.floor(random() * 4) }, (_, caller) =>
      withAuditSource(pick([undefined, "mcp", "chat"]), () => act(`${round}-${caller}`)).catch((error: Error) =>
        refusals.push(error.message),
      ),
    );
    await Promise.all(callers);
  }
  return { broken, sent: sent.size, refusals };
}

const storms = Promise.all(Array.from({ length: 350 }, (_, seed) => storm(seed + 1)));

test.each<[string, Promised, RegExp]>([
  ["no order without its confirmation", "confirmed", /unknown or already used/],
  ["no order above the limits", "limits", /the assistant now has \d|orders were sent in the last hour/],
  ["no order twice", "once", /No answer from MT5/],
  ["no order in DRY_RUN", "mode", /unknown or already used/],
  ["no AI's order while trading by AI is paused", "pause", /trading by AI is paused/],
])("%s", async (_, promised, refusal) => {
  const all = await storms;
  expect(all.flatMap(({ broken }, i) => (broken.has(promised) ? [`seed ${i + 1}`] : []))).toEqual([]);
  // The storm did come near: orders went out, and others were refused for this very reason.
  expect(all.reduce((sum, each) => sum + each.sent, 0)).toBeGreaterThan(1000);
  expect(all.flatMap((each) => each.refusals).filter((text) => refusal.test(text)).length).toBeGreaterThan(50);
});
