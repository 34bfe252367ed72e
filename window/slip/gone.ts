import { goesBy } from "../../core/analysis/positions.ts";
import { deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import { filledInPart } from "../../shared/refusals/filled-in-part.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { useTool } from "../base/data/use-tool.ts";
import { joined } from "../base/joined.ts";
import { ticketsText } from "./figures.ts";
import { type SlipPendingOrder, type SlipPosition, type SlipPreview, stepTickets } from "./preview.ts";
import { lastsNot } from "./preview-now.ts";
import { ticketsOf } from "./superseded.ts";

type Subject = "position" | "positions" | "order" | "orders";

/** What lies at the broker and is closed, changed or cancelled by a yes. */
function subjectOf({ about, ...preview }: SlipPreview): Subject | undefined {
  const { action, ticket } = about;
  if (preview.held) return "positions";
  if (!ticket) return preview.steps && (deedOf({ about }) === "cancel" ? "orders" : "positions");
  if (action === "cancel" || action === "modify_order") return "order";
  return ["close", "modify", "auto"].includes(action) ? "position" : undefined;
}

/** Tells what a yes can't reach any more. An order that has filled goes on as a position of its number. */
export function goneText(
  preview: SlipPreview,
  positions: readonly Pick<SlipPosition, "ticket" | "mt5_ticket" | "type" | "volume" | "price_open" | "symbol">[],
  orders: readonly Pick<SlipPendingOrder, "ticket">[],
): string | undefined {
  const { ticket = 0 } = preview.about;
  const waits = (one: number) => orders.some((order) => order.ticket === one);
  const position = positions.find((one) => goesBy(one, ticket));
  switch (subjectOf(preview)) {
    case "position": {
      const why = position ? lastsNot(preview, position) : because("position_gone", { ticket });
      return why && toUser(why);
    }
    case "positions": {
      if (isAllGone(preview, positions, orders)) return toUser(allGone(preview));
      const why = positions.flatMap((one) => lastsNot(preview, one) ?? []);
      return why.length > 0 ? why.map(toUser).join(" ") : undefined;
    }
    case "order": {
      if (waits(ticket)) return position && toUser(filledInPart(position, preview.about.action));
      if (!position) return toUser(because("order_gone", { ticket }));
      const { type, volume, symbol } = position;
      return toUser(because("order_filled", { ticket, type, volume, symbol }));
    }
    case "orders": {
      const steps = stepTickets(preview.steps).filter((one) => !waits(one));
      const isOpen = (one: number) => positions.some((open) => open.ticket === one);
      const inPart = positions.filter((one) => waits(one.ticket) && stepTickets(preview.steps).includes(one.ticket));
      const [filled, others] = [steps.filter(isOpen), steps.filter((one) => !isOpen(one))];
      const text = joined(
        " ",
        filled.length > 0 &&
          t("Sudah terisi dan sekarang posisi terbuka: {tickets}. Ini tidak ikut dibatalkan.", {
            tickets: ticketsText(filled),
          }),
        others.length > 0 &&
          t("Tidak menunggu lagi (mungkin sudah terpicu atau dibatalkan): {tickets}.", {
            tickets: ticketsText(others),
          }),
        ...inPart.map((one) => toUser(filledInPart(one, "cancel"))),
      );
      return text || undefined;
    }
    default:
      return undefined;
  }
}

const allGone = ({ grid_id: grid, grid_action }: SlipPreview): Reason =>
  grid
    ? because(grid_action === "close" ? "grid_without_positions" : "grid_gone", { grid })
    : because("positions_gone");

/** Nothing of what a yes is about is open or waits any more. */
export const isAllGone = (
  preview: SlipPreview,
  positions: readonly Pick<SlipPosition, "ticket" | "mt5_ticket">[],
  orders: readonly Pick<SlipPendingOrder, "ticket">[],
): boolean => !ticketsOf(preview).some((ticket) => [...positions, ...orders].some((one) => goesBy(one, ticket)));

interface Gone {
  text: string;
  isAll: boolean;
  /** What a yes is about is another position by now: the order has filled, or what was to be closed isn't there any more. */
  isOver: boolean;
  /** A change was prepared for what the position held before others added to it or turned it round. */
  isRemade: boolean;
}

/** While the slip asks: that the position or order which a yes is about isn't there any more, or has filled. */
export function useGone(preview: SlipPreview | undefined, account: string | undefined): Gone | undefined {
  const subject = preview && subjectOf(preview);
  // A close of several may cancel what waits beside them.
  const ofOrders = subject !== undefined && subject !== "position";
  const positions = useTool("get_positions", { account }, 1000, subject !== undefined);
  const orders = useTool("get_pending_orders", { account }, 1000, ofOrders);
  // With a note, a list is only what was last known.
  const isRead = [positions, ...(ofOrders ? [orders] : [])].every(({ data, stale }) => data && !stale && !data.note);
  if (!subject || !isRead) return undefined;
  const open = positions.data?.positions ?? [];
  const text = goneText(preview, open, orders.data?.orders ?? []);
  if (!text) return undefined;
  const isAbout = ({ ticket }: { ticket: number }) => ticket === preview.about.ticket;
  // The rest of an order that has filled in part still waits for the yes.
  const waits = subject === "order" && orders.data?.orders.some(isAbout);
  const isAll = isAllGone(preview, open, orders.data?.orders ?? []);
  const isOver = subject === "positions" || (open.some(isAbout) && !waits);
  return { text, isAll, isOver, isRemade: isOver && ["modify", "auto"].includes(preview.about.action) };
}
