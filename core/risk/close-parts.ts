import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because, Refusal, reasonsOf } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { isEatenBySwap } from "../analysis/positions.ts";
import { exact, sum } from "../analysis/sum.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { Position, TradeReply, TradeRequest } from "../bridge/records.ts";
import { infosFor } from "../broker/symbol-infos.ts";
import { addWarnings } from "./filled.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import type { HeldPosition } from "./previews/prepared.ts";
import { heldProblems } from "./recheck.ts";
import { partsOf } from "./volume.ts";

type CloseRequest = Extract<TradeRequest, { action: "close" }>;
export type CloseManyRequest = Extract<TradeRequest, { action: "close_many" }>;

/** The expert waits for no broker when it closes several positions: by then it has refused one that is too large. */
const REFUSED_MS = 250;

/**
 * Sends the close of one position: where that is more than the broker takes at once, in parts, one after the other. In
 * simulation the first of them is checked.
 */
export function sendClose(
  guard: TradeGuard,
  preview: StoredPreview,
  request: CloseRequest,
  dryRun: boolean,
): Promise<TradeReply> {
  const parts = request.volume ? partsOf(request.volume, preview.lots) : [];
  if (parts.length < 2) return guard.broker.trade(request, dryRun);
  if (dryRun) return guard.broker.trade({ ...request, volume: parts[0] }, true);
  return closeParts(guard, preview, request, parts, preview.held);
}

/**
 * What has closed stays closed: if a later part is refused, the answer tells the rest. If its answer is lost, nobody knows what
 * became of the whole.
 */
async function closeParts(
  guard: TradeGuard,
  preview: StoredPreview,
  request: CloseRequest,
  parts: readonly number[],
  held: HeldPosition | undefined,
): Promise<TradeReply> {
  const { ticket } = request;
  const replies: TradeReply[] = [];
  let why: readonly Reason[] = [];
  for (const volume of parts) {
    try {
      const problems = replies.length > 0 ? await whyNoMore(guard, preview, ticket, held) : [];
      if (problems.length > 0) throw new Refusal(problems);
      replies.push(await guard.broker.trade({ ...request, volume }, false));
    } catch (error) {
      if (replies.length === 0 || error instanceof NoAnswerError) throw error;
      why = [because("rest_not_closed", { ticket, why: reasonsOf(error) })];
      break;
    }
  }
  const closed = replies.map(({ fill_price = 0 }, i) => ({ volume: parts[i], fill_price }));
  const filled_volume = exact(sum(closed, ({ volume }) => volume));
  const isPriced = closed.every(({ fill_price }) => fill_price > 0);
  const worth = sum(closed, ({ volume, fill_price }) => volume * fill_price);
  const deals = replies.flatMap(({ deal }) => deal ?? []);
  const reply: TradeReply = { ...(isPriced && { fill_price: exact(worth / filled_volume) }), filled_volume, deals };
  addWarnings(reply, why);
  return reply;
}

/** Why nothing more of it may go: its user may have said no meanwhile, or others have changed it. */
async function whyNoMore(
  { broker, previews }: TradeGuard,
  { declined, era }: StoredPreview,
  ticket: number,
  held: HeldPosition | undefined,
): Promise<Reason[]> {
  if (declined) return [declined];
  if (!previews.isOfMode(era)) return [previews.whyOver(era)];
  // A list that can't be read must not keep the rest open.
  const listed = await broker.getPositions().catch((): Position[] => []);
  const now = listed.find((position) => position.ticket === ticket);
  return now && held ? heldProblems(held, now) : [];
}

/**
 * For positions that were to close together: closes in parts those that the broker refuses for their size, since the expert
 * hears of no refusal. Answers why each of those stays open, if it does.
 */
export async function closeTooLarge(
  guard: TradeGuard,
  preview: StoredPreview,
  { only_profit, tickets: _, ...request }: CloseManyRequest,
  tickets: readonly number[],
): Promise<ReadonlyMap<number, readonly Reason[]>> {
  const { broker, opts } = guard;
  const listed = async () => (await broker.getPositions()).filter(({ ticket }) => tickets.includes(ticket));
  const open = await listed();
  const infos = await infosFor(broker, open);
  const partsOfAll = ({ symbol, volume }: Position) => partsOf(volume, infos.get(symbol));
  const isTooLarge = (position: Position) => partsOfAll(position).length > 1;
  if (!open.some(isTooLarge)) return new Map();
  await sleep(REFUSED_MS);
  const meant = (await listed()).filter(
    (position) => isTooLarge(position) && (!only_profit || (position.profit > 0 && !isEatenBySwap(position))),
  );
  const close = async (position: Position): Promise<readonly Reason[]> => {
    const { ticket, volume } = position;
    const one: CloseRequest = { ...request, action: "close", ticket, volume };
    try {
      const held = preview.heldEach?.of.get(ticket);
      const problems = await whyNoMore(guard, preview, ticket, held);
      if (problems.length > 0) throw new Refusal(problems);
      return (await closeParts(guard, preview, one, partsOfAll(position), held)).why ?? [];
    } catch (error) {
      // Whether it is open in the end is looked for anyway.
      opts.log?.(`position ${ticket} could not be closed in parts:`, errorText(error));
      return error instanceof NoAnswerError ? [] : [because("close_refused", { ticket, why: reasonsOf(error) })];
    }
  };
  return new Map(await Promise.all(meant.map(async (one) => [one.ticket, await close(one)] as const)));
}
