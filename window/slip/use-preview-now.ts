import { useRef } from "react";
import { useTool } from "../base/data/use-tool.ts";
import { movedPrice } from "./moved-price.tsx";
import { marketEntry, type SlipPreview } from "./preview.ts";
import { closedTickets, followsEntry, lostAtStop, previewNow } from "./preview-now.ts";
import { previewOf, type SlipPhase } from "./session.ts";

const EVERY_MS = 1000;
/** The day's result takes more reading. */
const DAY_EVERY_MS = 2000;

/** What the slip shows: it follows its entry while it asks, and keeps what was shown when its button was pressed. */
export function usePreviewNow(
  phase: SlipPhase,
  account: string | undefined,
  currency: string,
): SlipPreview | undefined {
  const preview = previewOf(phase);
  const shown = useRef<SlipPreview>(undefined);
  const follows = phase.at === "ready" && followsEntry(phase.preview);
  const { action = "", symbol = "" } = preview?.about ?? {};
  const changes = follows && ["modify", "modify_order", "auto"].includes(action);
  const listed = useTool("get_positions", { account }, EVERY_MS, follows);
  // With a note, a list is only what was last known: what is missing there may be open.
  const positions = listed.stale || listed.data?.note ? undefined : listed.data?.positions;
  const isOfOrders = ["open", "grid", "modify_order", "cancel"].includes(action) || preview?.bulk_action !== undefined;
  const orders = useTool("get_pending_orders", { account }, EVERY_MS, follows && isOfOrders).data?.orders;
  const closesGrid = follows && preview?.grid_id !== undefined && closedTickets(phase.preview).length > 0;
  const grids = useTool("list_grids", { account }, EVERY_MS, closesGrid).data;
  const grid = closesGrid ? grids?.find(({ grid_id }) => grid_id === preview.grid_id) : undefined;
  const atMarket = follows && marketEntry(phase.preview) !== undefined;
  const isGrid = follows && action === "grid";
  const quote = useTool("get_symbol_info", { symbol, account }, EVERY_MS, changes || atMarket || isGrid);
  const facts = quote.data;
  const summary = useTool("get_account_summary", { account }, EVERY_MS, isGrid);
  const funds = summary.stale || summary.data?.note ? undefined : summary.data;
  const moved = atMarket && quote.data && !quote.stale ? movedPrice(phase.preview, quote.data, currency) : undefined;
  const order = follows ? lostAtStop(phase.preview, moved) : undefined;
  const budget = useTool("get_risk_budget", { account, order }, DAY_EVERY_MS, order !== undefined);
  // A price that has left the preview asks anew with each move; until the answer is there, the one before it holds.
  const day = budget.data && (moved || !budget.stale) ? (budget.data.why ?? []) : undefined;
  const around = { positions, orders, facts, grid, day, funds, currency };
  if (follows) shown.current = previewNow(phase.preview, around) ?? shown.current;
  return preview && (shown.current ?? preview);
}
