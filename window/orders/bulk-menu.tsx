import { t } from "../../shared/i18n/t.ts";
import type { ToolArgs } from "../base/data/tools.ts";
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
  /** The one side that the list shows. */
  side?: "BUY" | "SELL";
  digits: number;
  onChanged(): void;
  /** For the bar above a table. */
  compact?: boolean;
}

/** One action on everything that a list shows, and on nothing else, through the slip. */
export function BulkManageMenu(props: BulkManageMenuProps) {
  const { account, side, scopeName, digits, onChanged, compact = false } = props;
  const openSlip = useSlip();
  const shown = bulkTickets(props);
  const item = (
    label: string,
    tickets: number[],
    action: Bulk["action"],
    title = label,
    order_types?: Bulk["order_types"],
  ): MenuItem => ({
    label,
    note: String(tickets.length),
    when: tickets.length > 0,
    run: () => {
      const args = { account, action, tickets, ...(order_types && { order_types }), ...(side && { side }) };
      openSlip({ title, tool: "preview_bulk_action", args, digits, onDone: onChanged });
    },
  });
  const [firstKind, ...otherKinds] = PENDING_TYPES.map(([type, kind]) =>
    item(kind, shown.ofType(type), "cancel_pending", t("Batalkan semua {kind}", { kind }), [type]),
  );
  const items: MenuItem[] = [
    {
      heading: t("Berlaku untuk {where}", { where: side ? `${side} ${scopeName}` : scopeName }),
      ...item(t("Hapus semua TP"), shown.tp, "clear_tp"),
    },
    { danger: true, ...item(t("Hapus semua SL"), shown.sl, "clear_sl") },
    { heading: t("Batalkan order pending"), ...firstKind },
    ...otherKinds,
    item(t("Semua order pending"), shown.pending, "cancel_pending", t("Batalkan semua order pending")),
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
