import { t } from "../../shared/i18n/t.ts";
import type { ToolArgs } from "../base/data/tools.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Menu, type MenuItem } from "../base/widgets/menu.tsx";
import { useSlip } from "../slip/open-slip.ts";
import { type BulkScope, bulkTickets } from "./bulk-tickets.ts";

/** The kinds of pending orders that are cancelled together by kind. */
const PENDING_TYPES = [
  ["BUY_LIMIT", "Buy Limit"],
  ["SELL_LIMIT", "Sell Limit"],
  ["BUY_STOP", "Buy Stop"],
  ["SELL_STOP", "Sell Stop"],
] as const;

type Bulk = ToolArgs<"preview_bulk_action">;

interface BulkManageMenuProps extends BulkScope {
  /** The key of the account whose entries they are. */
  account: string;
  scopeName: string;
  /** The one symbol that the list shows. */
  symbol?: string;
  /** The one side that the list shows. */
  side?: "BUY" | "SELL";
  /** The kinds of orders that the list shows; none for all. */
  kinds?: Bulk["order_types"];
  digits: number;
  onChanged(): void;
  /** For the bar above a table. */
  compact?: boolean;
}

/**
 * One action on everything that a list shows, and on nothing else, through the slip. Of a grid that is being sent the list
 * shows the first orders only: whoever cancels all of them means those to come as well, so a cancel names no tickets.
 */
export function BulkManageMenu(props: BulkManageMenuProps) {
  const { account, symbol, side, kinds, scopeName, digits, onChanged, compact = false } = props;
  const openSlip = useSlip();
  const shown = bulkTickets(props);
  const where = side ? `${side} ${scopeName}` : scopeName;
  const item = (label: string, tickets: number[], what: Omit<Bulk, "account" | "side">, title = label): MenuItem => ({
    label,
    note: String(tickets.length),
    when: tickets.length > 0,
    // An entry's name alone doesn't say that it cancels.
    ai: aiConfirm("position", `${title}, ${where}`),
    run: () => {
      const args = { account, ...what, ...(side && { side }) };
      openSlip({ title, tool: "preview_bulk_action", args, digits, onDone: onChanged });
    },
  });
  const clear = (label: string, tickets: number[], action: "clear_sl" | "clear_tp") =>
    item(label, tickets, { action, tickets });
  const cancel = (label: string, tickets: number[], title: string, order_types = kinds) =>
    item(label, tickets, { action: "cancel_pending", symbol, order_types }, title);
  const [firstKind, ...otherKinds] = PENDING_TYPES.map(([type, kind]) =>
    cancel(kind, shown.ofType(type), t("Batalkan semua {kind}", { kind }), [type]),
  );
  const items: MenuItem[] = [
    {
      heading: t("Berlaku untuk {where}", { where }),
      ...clear(t("Hapus semua TP"), shown.tp, "clear_tp"),
    },
    { danger: true, ...clear(t("Hapus semua SL"), shown.sl, "clear_sl") },
    { heading: t("Batalkan order pending"), ...firstKind },
    ...otherKinds,
    cancel(t("Semua order pending"), shown.pending, t("Batalkan semua order pending")),
  ];
  return (
    <Menu
      label={t("Kelola SL, TP, dan order pending")}
      items={items}
      button={(control) => (
        <Button
          small
          kind={compact ? "quiet" : "plain"}
          title={t("Kelola SL, TP, dan order pending")}
          aria-label={t("Kelola SL, TP, dan order pending")}
          {...control}
        >
          {t("Kelola")} <Icon name="caret" size={14} />
        </Button>
      )}
    />
  );
}
