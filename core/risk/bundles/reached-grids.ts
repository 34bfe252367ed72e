import { errorText } from "../../../shared/error-text.ts";
import { because, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { asProgram } from "../../call/call.ts";
import { Turns } from "../../desks/turns.ts";
import type { TradeGuard } from "../guard.ts";
import { Refused } from "../refused.ts";
import { holdBack } from "./end-sending.ts";
import { membersOf } from "./grid-target.ts";
import type { GridGroup } from "./group-grids.ts";

/** What was on its way as the target was reached, or as the program ended, may open as late as this. */
const LATE_MS = 60_000;

/** One look at an account at a time: two would close the same position. */
const turns = new Turns<TradeGuard>();
/** The grids of which something couldn't be closed. */
const refused = new Refused(500);

/**
 * The expert has closed what it knew of this grid. If that was still being sent, or was cut short by the program's end, it is
 * over: no more of it leaves, and what comes of it all the same is closed.
 */
export function endAtTarget(guard: TradeGuard, gridId: number): void {
  const { audit, opts, previews } = guard;
  const account = opts.accountKey ?? "";
  for (const grid of previews.grids()) {
    if (grid.grid_id === gridId) holdBack(grid, because("grid_target_reached"));
  }
  if (!audit.grids(account).some(({ request }) => request.grid_id === gridId)) return;
  audit.keepReached(account, gridId);
  audit.dropExpertRule(account, { action: "basket", id: gridId });
}

/**
 * Closes and cancels what is left of the grids that are over, as often as it takes. It goes by the terminal's lists: an order
 * may fill before its answer comes, or without one. Answers what stays for now; its user is told of everything else here.
 */
export function closeReached(guard: TradeGuard): Promise<Reason[]> {
  return turns.take(guard, async () => {
    const { audit, opts, previews } = guard;
    const reached = audit.reachedGrids(opts.accountKey ?? "");
    if (reached.length === 0 || guard.mode !== "LIVE" || !guard.broker.ready) return [];
    const grids = await guard.listGrids();
    const stays: Reason[] = [];
    for (const { id, at } of reached) {
      const grid = grids.find(({ grid_id }) => grid_id === id);
      const mayCome = previews.grids().some(({ grid_id }) => grid_id === id) || Date.now() - at < LATE_MS;
      if (grid) stays.push(...(await closeRest(guard, grid)));
      else if (!mayCome) audit.dropReached(opts.accountKey ?? "", id);
    }
    return stays;
  });
}

async function closeRest(guard: TradeGuard, { grid_id, symbol, positions, orders }: GridGroup): Promise<Reason[]> {
  const all = [...positions, ...orders];
  if (refused.isPausing(guard, grid_id)) {
    return [because("grid_rest_stays", { tickets: all.map(({ ticket }) => ticket), why: [] })];
  }
  const ended: number[] = [];
  const failed: number[] = [];
  const why = new Map<string, Reason>();
  const end = async ({ ticket, kind }: (typeof all)[number]) => {
    try {
      const preview = kind === "order" ? guard.previewCancel(ticket) : guard.previewClose(ticket, undefined, true);
      await guard.confirm((await preview).confirm_token);
      ended.push(ticket);
    } catch (error) {
      guard.opts.log?.(`${ticket} of a grid that is over could not be closed:`, errorText(error));
      failed.push(ticket);
      for (const reason of reasonsOf(error)) why.set(JSON.stringify(reason), reason);
    }
  };
  // One without an answer keeps none of the others open.
  await asProgram(() => Promise.all(all.map(end)));
  // One may have gone before its turn, or without an answer.
  const listed = failed.length > 0 ? await guard.listGrids() : [];
  const still = listed.filter((grid) => grid.grid_id === grid_id).flatMap(membersOf);
  const left = failed.filter((ticket) => still.includes(ticket));
  const isTold = refused.has(guard, grid_id);
  if (left.length > 0) refused.note(guard, grid_id);
  else refused.forget(guard, grid_id);
  const stays = left.length > 0 ? [because("grid_rest_stays", { tickets: left, why: [...why.values()] })] : [];
  const news = [
    ...(ended.length > 0 ? [because("grid_rest_ended", { tickets: ended })] : []),
    ...(isTold ? [] : stays),
  ];
  if (news.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol, why: news });
  return stays;
}
