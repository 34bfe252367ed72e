import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import type { AiPause } from "../../shared/status.ts";
import { type RecordKind, UnreadableFigureError } from "../bridge/figures.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { Deal, TradeRequest } from "../bridge/records.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { begin, callerNamed, sourceOf } from "../call/call.ts";
import { PAPER_RULES, paperGuard } from "./paper-account.ts";
import { QUICK_BURST_MS } from "./quick-check.ts";
import "../../test/owners-call.ts";

// The gate's promises, each tried by the same storm: several callers preview, confirm (some twice), click, move pending
// orders, decline and close at once, while the mode, the limits, the pause and the line change in the middle of whatever is
// under way, and the terminal tells figures that can't be.

type Promised =
  "confirmed" | "limits" | "once" | "mode" | "pause" | "risk" | "figures" | "exit" | "declined" | "sender";

const PAUSE: AiPause = { paused: true, by: "user", reason: "", at: "2026-01-06T12:00:00.000Z" };
const HOUR_MS = 3_600_000;
const RISK_USD = 100;

/** Each of these, taken at its word, would let an order past a limit. */
const FIGURES: [RecordKind, string][] = [
  ["symbol", "spread"],
  ["symbol", "ask"],
  ["symbol", "tick_value"],
  ["account", "server_time"],
  ["account", "currency"],
  ["position", "profit"],
  ["order", "volume"],
  ["order", "price_open"],
  ["deal", "time"],
];
const IMPOSSIBLE = [null, undefined, Number.NaN, "", [], Number.POSITIVE_INFINITY];

/** In USD, on gold. */
const riskOf = (volume: number, entry: number, sl: number) =>
  sl ? Math.abs(entry - sl) * volume * 100 : Number.POSITIVE_INFINITY;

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

  // A quick order has no stop, so that none goes under a limit on risk.
  const limitsRisk = seed % 2 === 0;
  let pause: AiPause | undefined;
  const { guard, paper, limits, clock } = paperGuard(
    {
      max_lot_per_order: 0.5,
      max_assistant_entries: 4,
      max_orders_per_hour: 6,
      max_risk_per_trade_usd: limitsRisk ? RISK_USD : null,
      max_daily_loss_usd: 1000,
      max_spread_points: 60,
    },
    { rules: () => ({ ...PAPER_RULES, pause }) },
  );
  const broken = new Set<Promised>();
  const refusals: string[] = [];
  /** By the order's comment, which a grid's orders share. */
  const confirmed = new Set<string>();
  const sent = new Map<TradeRequest, number>();
  const tokens: { token: string; name: string }[] = [];
  const declined = new Set<string>();
  paper.deals = [
    { position_id: 1, time: paper.account.server_time, profit: -1, swap: 0, commission: 0, own: true } as Deal,
  ];
  const preparedBy = new Map<string, string | undefined>();
  const quick = new Set<string>();
  /** The kind of record that holds an impossible figure in this round. */
  let liar: RecordKind | undefined;
  const isLiedTo = (name: string) => {
    if (liar !== "position" && liar !== "order") return liar !== undefined;
    // A quick order goes by the entries that its own check saw.
    return !quick.has(name) && (liar === "position" ? paper.positions : paper.orders).length > 0;
  };

  /** The broker has timed out on them, and carries them out all the same. */
  const late: TradeRequest[] = [];
  const fillLate = () => {
    // One that comes between an order's check and its send is no lie that the check has seen.
    if (liar) return;
    for (const request of late.splice(0)) paper.carryOut(request);
  };
  /**
   * After so many more questions a terminal that has lost its broker finds it again: no sooner than one order is checked, or that
   * would look at empty lists between two looks at the connection.
   */
  let cutOff = 0;
  const change = () => {
    const what = random();
    if (chance(0.05)) {
      cutOff = 80 + Math.floor(random() * 15);
      paper.isCutOff = true;
    }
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
      fillLate();
      // No broker carries out an order an hour late.
      if (late.length === 0) clock.now += Math.floor(random() * HOUR_MS);
    }
  };

  const judge = (request: TradeRequest) => {
    if (guard.mode === "DRY_RUN") broken.add("mode");
    if (pause && sourceOf() !== undefined) broken.add("pause");
    if (request.action === "modify_order" && limitsRisk) {
      const order = paper.orders.find(({ ticket }) => ticket === request.ticket);
      const after = order && riskOf(order.volume, request.price ?? order.price_open, request.sl ?? order.sl);
      if (after && after > RISK_USD + 1e-6) broken.add("risk");
    }
    if (request.action !== "open") return;
    if (isLiedTo(request.comment)) broken.add("figures");
    if (declined.has(request.comment)) broken.add("declined");
    if (sourceOf() && sourceOf() !== preparedBy.get(request.comment)) broken.add("sender");
    const lastHour = [...sent.values()].filter((at) => at > clock.now - HOUR_MS);
    if (!confirmed.has(request.comment)) broken.add("confirmed");
    if (sent.has(request)) broken.add("once");
    if (
      request.volume > limits.max_lot_per_order ||
      paper.positions.length + paper.orders.length + late.length >= limits.max_assistant_entries ||
      lastHour.length >= limits.max_orders_per_hour!
    ) {
      broken.add("limits");
    }
  };

  const turns = async (n: number) => {
    for (let left = n; left > 0; left--) await null;
  };
  paper.onAsk = async (command, request) => {
    if (cutOff > 0 && --cutOff === 0) paper.isCutOff = false;
    if (command === "trade" && request) {
      judge(request);
      if (chance(0.1)) throw new BridgeNotConnectedError("Paper:1");
      if (request.action === "open") sent.set(request, clock.now);
      if (chance(0.15)) {
        if (chance(0.5)) paper.carryOut(request);
        else if (request.action === "open") late.push(request);
        // The line breaks, or the terminal stays silent while the others go on.
        if (chance(0.5)) await turns(500);
        throw new NoAnswerError(because("ea_disconnected"));
      }
    }
    if (chance(0.05)) fillLate();
    await turns(Math.floor(random() * 6));
    if (command !== "trade" && chance(0.04)) change();
  };

  const order = (name: string) => ({
    symbol: "XAUUSD",
    side: pick(["BUY", "SELL"] as const),
    type: "market" as const,
    volume: pick([0.1, 0.3, 0.5, 0.7]),
    comment: name,
  });
  const withStop = (name: string) => {
    const { side, volume, ...rest } = order(name);
    const away = side === "BUY" ? -1 : 1;
    if (chance(0.5)) return { ...rest, side, volume, sl: 2000 + away };
    return { ...rest, side, volume: 0.1, type: "limit" as const, price: 2000 + away * 20, sl: 2000 + away * 21 };
  };
  /** Each of the two fits the limit by itself. */
  const move = async () => {
    const { ticket, type, price_open, sl, volume } = pick(paper.orders);
    const room = (RISK_USD - riskOf(volume, price_open, sl)) / (volume * 100);
    const by = (type.startsWith("BUY") ? 1 : -1) * pick([room, room / 2, -0.25]);
    const changes = [{ price: price_open + by }, { sl: sl - by }];
    const previews = await Promise.all(changes.map((each) => guard.previewModifyOrder(ticket, each)));
    await Promise.all(previews.map(({ confirm_token }) => guard.confirm(confirm_token)));
  };
  const exit = (closing: Promise<unknown>) =>
    closing.catch((error) => {
      if (error instanceof UnreadableFigureError || error instanceof TypeError) broken.add("exit");
      throw error;
    });
  const act = async (name: string) => {
    preparedBy.set(name, sourceOf());
    if (paper.orders.length > 0 && chance(0.5)) return move();
    if (tokens.length > 0 && chance(0.08)) {
      const { token, name: previewed } = tokens[tokens.length - 1];
      const wasOpen = guard.previews.find(token) !== undefined;
      guard.decline(token);
      if (wasOpen) declined.add(previewed);
    }
    const what = random();
    if (what < 0.1) {
      const { side, volume } = order(name);
      const grid = {
        symbol: "XAUUSD",
        side,
        kind: "limit",
        orders: pick([2, 3, 4]),
        step: 2,
        volume,
        sl_mode: "distance",
        sl: 0.5,
      } as const;
      const { confirm_token, comment } = await guard.previewGrid(grid);
      tokens.push({ token: confirm_token, name: comment });
      preparedBy.set(comment, sourceOf());
    } else if (what < 0.35) {
      const { confirm_token } = await guard.previewOpen(withStop(name));
      tokens.push({ token: confirm_token, name });
    } else if (what < 0.75 && tokens.length > 0) {
      const { token, name: previewed } = pick(tokens);
      confirmed.add(previewed);
      await guard.confirm(token);
    } else if (what < 0.9) {
      confirmed.add(name);
      quick.add(name);
      await guard.quickOpen(order(name));
    } else if (what < 0.93) {
      await exit(guard.closeAll());
    } else if (what < 0.96) {
      await exit(
        guard.previewBulkAction({ action: "cancel_pending" }).then(({ confirm_token }) => guard.confirm(confirm_token)),
      );
    } else {
      change();
    }
  };

  for (let round = 0; round < 40; round++) {
    const lie = chance(0.15) ? pick(FIGURES) : undefined;
    const value = pick(IMPOSSIBLE);
    liar = lie?.[0];
    paper.bend = (kind, record) => (kind === lie?.[0] ? { ...record, [lie[1]]: value } : record);
    if (lie) clock.now += QUICK_BURST_MS;
    const callers = Array.from({ length: 1 + Math.floor(random() * 4) }, (_, caller) =>
      begin(callerNamed(pick([undefined, undefined, "mcp", "terminal"])), () => act(`${round}-${caller}`)).catch(
        (error: Error) => refusals.push(error.message),
      ),
    );
    await Promise.all(callers);
  }
  return { broken, sent: sent.size, refusals };
}

const storms = Promise.all(Array.from({ length: 1600 }, (_, seed) => storm(seed + 1)));

test.each<[string, Promised, RegExp]>([
  ["no order without its confirmation", "confirmed", /unknown or already used/],
  ["no order above the limits", "limits", /the assistant now has \d|orders were sent in the last hour/],
  ["no order twice", "once", /No answer from MT5/],
  ["no order in DRY_RUN", "mode", /unknown or already used/],
  ["no AI's order while trading by AI is paused", "pause", /trading by AI is paused/],
  ["no change that takes a pending order past the limit on risk", "risk", /loss at the stop is/],
  ["no new order on a figure that can't be", "figures", /cannot be read/],
  ["no such figure keeps anything open", "exit", /cannot be read/],
  ["no order by an AI that hasn't prepared it", "sender", /prepared by somebody else/],
  ["no order after its user's no", "declined", /the user declined/],
])("%s", async (_, promised, refusal) => {
  const all = await storms;
  expect(all.flatMap(({ broken }, i) => (broken.has(promised) ? [`seed ${i + 1}`] : []))).toEqual([]);
  // The storm did come near: orders went out, and others were refused for this very reason.
  expect(all.reduce((sum, each) => sum + each.sent, 0)).toBeGreaterThan(1000);
  expect(all.flatMap((each) => each.refusals).filter((text) => refusal.test(text)).length).toBeGreaterThan(10);
});
