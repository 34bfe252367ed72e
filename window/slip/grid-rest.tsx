import { t } from "../../shared/i18n/t.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { type SlipPreview, stepTickets } from "./preview.ts";

type Grid = Pick<ToolAnswer<"list_grids">[number], "waiting" | "coming"> & { positions: readonly { ticket: number }[] };

/** What is left of a grid once the positions that its slip names are closed: orders of it may have filled since. */
export function gridRestTexts({ steps }: Pick<SlipPreview, "steps">, { positions, waiting, coming }: Grid): string[] {
  const closed = stepTickets(steps);
  const others = positions.filter(({ ticket }) => !closed.includes(ticket)).length;
  return [
    ...(others > 0 ? [t("{n} posisi lain tetap terbuka.", { n: others })] : []),
    ...(waiting > 0 || coming ? [toUser(because("grid_orders_stay", { orders: waiting, coming }))] : []),
  ];
}

/** Whoever closes a grid's positions is told, before and after, what of the grid goes on. */
export function SlipGridRest({ preview, account }: { preview: SlipPreview; account: string | undefined }) {
  const closes = preview.grid_action === "close";
  const grids = useTool("list_grids", { account }, 1000, closes).data;
  if (!closes) return null;
  const grid = grids?.find(({ grid_id }) => grid_id === preview.grid_id);
  // Until the grid is read, what its preview said.
  const told = grids ? [] : (preview.why ?? []).filter((reason) => isFor([reason], "grid_orders_stay")).map(toUser);
  const texts = grid ? gridRestTexts(preview, grid) : told;
  return (
    texts.length > 0 && (
      <p className="slip-caution" role="status">
        {texts.join("\n")}
      </p>
    )
  );
}
