import { getLang, t } from "../../../shared/i18n/t.ts";
import { lotText } from "../../base/format.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import type { ListedOrder, ListedPosition } from "../../closing/position-rules.ts";
import type { LevelChanges } from "../../orders/typed-levels.ts";
import type { SlipOrder, SlipRequest } from "../../slip/open-slip.ts";
import type { TradeLine } from "../trade-lines/trade-line.ts";
import type { LevelsTarget, TradeRef } from "./actions.ts";

/** The trade that a line belongs to; an average has none. */
export function tradeOfLine({ owner, id }: TradeLine): TradeRef | undefined {
  const [, kind, ticket] = /^([po])(\d+)(?::|$)/.exec(owner ?? id) ?? [];
  return kind === "p" || kind === "o" ? { kind, ticket: Number(ticket) } : undefined;
}

/** The translator's "posisi" is the plural, as it stands after a count. */
const kindWord = ({ kind }: TradeRef) => (kind === "o" ? "order" : getLang() === "en" ? "position" : "posisi");

export const tradeName = (trade: TradeRef): string => `${kindWord(trade)} #${trade.ticket}`;

export function modifyOrder({ kind, ticket }: TradeRef, changes: LevelChanges, account: string | undefined): SlipOrder {
  const args = { account, ticket, ...changes };
  return kind === "p" ? { tool: "preview_modify_position", args } : { tool: "preview_modify_order", args };
}

/** The slip for a line that was dropped at this price; none for a line that is no level. */
export function moveRequest(line: TradeLine, price: number, account: string | undefined): SlipRequest | undefined {
  const trade = tradeOfLine(line);
  const level = line.kind === "pending" ? "price" : line.kind === "sl" || line.kind === "tp" ? line.kind : undefined;
  // A level of 0 would remove the stop, which no drag is meant to do.
  if (!trade || !level || !(price > 0)) return undefined;
  const what = level === "price" ? t("harga") : level.toUpperCase();
  const named = { what, kind: kindWord(trade), ticket: trade.ticket };
  // The others at its price stay where they are.
  const title = line.common
    ? t("Geser {what} {kind} #{ticket} saja", named)
    : t("Geser {what} {kind} #{ticket}", named);
  // A handle for a level that the trade doesn't have stands at the entry.
  const before = level === "price" || line.reached ? line.price : 0;
  return { title, before: { [level]: before }, ...modifyOrder(trade, { [level]: price }, account) };
}

interface LineMenuHost {
  positions: readonly ListedPosition[] | undefined;
  orders: readonly ListedOrder[] | undefined;
  instantClose: boolean;
  /** The entry that copies the line's price. */
  copy: MenuItem;
  editLevels(target: LevelsTarget): void;
  closePosition(ticket: number): void;
  cancelOrder(ticket: number): void;
}

export function tradeLineMenu(line: TradeLine, host: LineMenuHost): MenuItem[] {
  const { copy } = host;
  const trade = tradeOfLine(line);
  if (!trade) return [copy];
  const { kind, ticket } = trade;
  const row = (kind === "p" ? host.positions : host.orders)?.find((one) => one.ticket === ticket);
  if (!row || !line.own) return [copy, { label: t("Hanya lihat: bukan milik asisten"), when: false, run() {} }];

  const end =
    kind === "p"
      ? { label: host.instantClose ? t("Tutup langsung") : t("Tutup posisi…"), run: () => host.closePosition(ticket) }
      : { label: t("Batalkan order…"), run: () => host.cancelOrder(ticket) };
  // Lines of several trades may share one height, and their labels don't all say whose they are.
  const heading = `${row.type.replaceAll("_", " ")} ${lotText(row.volume)} lot · #${ticket}`;
  const editLevels = () => host.editLevels({ ...trade, sl: row.sl, tp: row.tp });
  return [
    { label: t("Ubah SL / TP…"), heading, icon: "levels", run: editLevels },
    { ...end, icon: "close", danger: true },
    { ...copy, sep: true },
  ];
}
