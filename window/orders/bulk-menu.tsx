import { t } from "../../shared/i18n/t.ts";
import type { ToolArgs } from "../base/data/tools.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Menu, type MenuItem } from "../base/widgets/menu.tsx";
import { useSlip } from "../slip/open-slip.ts";
import { type BulkScope, bulkCounts } from "./bulk-counts.ts";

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
  /** The one symbol that the list shows. */
  symbol?: string;
  scopeName: string;
  digits: number;
  onChanged(): void;
  /** For the bar above a table. */
  compact?: boolean;
}

/** One action on everything that a list shows, through the slip. The counts only guide: the guard says what it touches. */
export function BulkManageMenu(props: BulkManageMenuProps) {
  const { account, symbol, side, scopeName, digits, onChanged, compact = false } = props;
  const openSlip = useSlip();
  const counts = bulkCounts(props);
  const run = (title: string, action: Bulk["action"], order_types?: Bulk["order_types"]) => {
    const args = {
      account,
      action,
      ...(order_types && { order_types }),
      ...(symbol && { symbol }),
      ...(side && { side }),
    };
    openSlip({ title, tool: "preview_bulk_action", args, digits, onDone: onChanged });
  };
  const item = (label: string, count: number, act: () => void): MenuItem => ({
    label,
    note: String(count),
    when: count > 0,
    run: act,
  });
  const [firstKind, ...otherKinds] = PENDING_TYPES.map(([type, kind]) =>
    item(kind, counts.ofType(type), () => run(t("Batalkan semua {kind}", { kind }), "cancel_pending", [type])),
  );
  const items: MenuItem[] = [
    {
      heading: t("Berlaku untuk {where}", { where: side ? `${side} ${scopeName}` : scopeName }),
      ...item(t("Hapus semua TP"), counts.tp, () => run(t("Hapus semua TP"), "clear_tp")),
    },
    { danger: true, ...item(t("Hapus semua SL"), counts.sl, () => run(t("Hapus semua SL"), "clear_sl")) },
    { heading: t("Batalkan order pending"), ...firstKind },
    ...otherKinds,
    item(t("Semua order pending"), counts.pending, () => run(t("Batalkan semua order pending"), "cancel_pending")),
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
