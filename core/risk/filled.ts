import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { because, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { sum } from "../analysis/sum.ts";
import type { TradeReply } from "../bridge/records.ts";
import type { Bundle } from "./bundles/bundle.ts";
import { EPS } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { lossInUsd } from "./loss.ts";
import type { StoredPreview } from "./open-previews.ts";
import type { NewOrder } from "./previews/new-order.ts";
import { fixed } from "./volume.ts";

/** Whoever has sent an order waits no longer for a look at what became of it. */
const LOOK_MS = 1000;

interface Carried {
  reply: Pick<TradeReply, "order" | "deal" | "fill_price" | "filled_volume">;
  /** What was asked for, if it was a new order. */
  order?: Asked;
}

type Asked = Pick<NewOrder, "symbol" | "volume" | "price" | "sl">;
type Stopped = Asked & Pick<Carried, "reply"> & { sl: number };

type Outside = Pick<TradeGuard, "broker" | "limits" | "opts">;

/**
 * Notes in these replies how many lots their orders have filled by now: it may be less than was asked for. Answers what
 * their user must know of positions that opened otherwise than promised, and tells it them as well: some brokers open an
 * order without its stop, or at a price that is worse than quoted. `carried` is one trade.
 */
export async function noteFilled(guard: Outside, carried: readonly Carried[]): Promise<Reason[]> {
  const stopped = carried.flatMap(({ reply, order }) =>
    reply.order && order?.sl ? { reply, ...order, sl: order.sl } : [],
  );
  const [opened] = await Promise.all([
    stopped.some(({ reply }) => reply.deal) ? openedAs(guard, stopped[0].symbol) : undefined,
    ...carried.map(({ reply }) => noteVolume(guard, reply)),
  ]);
  const trouble = opened ? troubleOf(guard, stopped, opened) : [];
  if (trouble.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol: stopped[0].symbol, why: trouble });
  const parts = carried.flatMap(({ order, reply: { filled_volume: filled } }) =>
    order && filled && filled < order.volume - EPS ? because("filled_in_part", { filled, volume: order.volume }) : [],
  );
  return [...trouble, ...parts];
}

function troubleOf(
  { limits }: Outside,
  stopped: readonly Stopped[],
  { positions, account, info }: NonNullable<Awaited<ReturnType<typeof openedAs>>>,
): Reason[] {
  const positionOf = ({ order }: Carried["reply"]) => positions.find(({ ticket }) => ticket === order);
  const bare = stopped.flatMap(({ reply }) => positionOf(reply) ?? []).filter(({ sl }) => sl === 0);
  if (bare.length > 0) return [because("opened_without_stop", { tickets: bare.map(({ ticket }) => ticket) })];
  const most = limits.max_risk_per_trade_usd;
  if (most === null || !account || !info) return [];
  const loss = sum(stopped, ({ reply, volume, price, sl }) => {
    const position = positionOf(reply);
    const entry = position?.price_open ?? reply.fill_price ?? price ?? sl;
    const lots = position?.volume ?? reply.filled_volume ?? volume;
    return lossInUsd(account.currency, info, lots, Math.abs(entry - sl)) ?? 0;
  });
  return loss > most + EPS ? [because("filled_above_risk", { loss: fixed(loss, 2), most })] : [];
}

async function noteVolume({ broker, opts }: Outside, reply: Carried["reply"]): Promise<void> {
  if (!reply.deal) return;
  try {
    const volume = await broker.getFilledVolume(reply.deal);
    if (volume) reply.filled_volume = volume;
  } catch (error) {
    // The order is through, whether or not its deal can be read.
    opts.log?.(`the volume of deal ${reply.deal} could not be read:`, errorText(error));
  }
}

/** What is open now, and what the loss at a stop is worked out from where that has a limit. */
async function openedAs({ broker, limits, opts }: Outside, symbol: string) {
  const limited = limits.max_risk_per_trade_usd !== null;
  const look = Promise.all([
    broker.getPositions(),
    limited ? broker.getAccount() : undefined,
    limited ? broker.getSymbolInfo(symbol) : undefined,
  ]).then(
    ([positions, account, info]) => ({ positions, account, info }),
    (error) => opts.log?.("a position that was just opened could not be read:", errorText(error)),
  );
  return (await Promise.race([look, sleep(LOOK_MS, undefined, { ref: false })])) ?? undefined;
}

/** The same for what was confirmed with one token; what its user must know then stands in the answer's result. */
export async function noteConfirmed(
  guard: Outside,
  preview: StoredPreview | Bundle | undefined,
  { result }: ConfirmResult<TradeReply>,
): Promise<void> {
  const previews = preview && "legs" in preview ? preview.legs.map((leg) => leg.preview) : [preview];
  const carried = (result.steps ?? [result]).map((reply, i): Carried => {
    const request = previews[i]?.request;
    return { reply, ...(request?.action === "open" && { order: request }) };
  });
  const why = await noteFilled(guard, carried);
  if (why.length === 0) return;
  result.warning = [result.warning, ...why.map(toAi)].filter(Boolean).join("; ");
  result.why = [...(result.why ?? []), ...why];
}
