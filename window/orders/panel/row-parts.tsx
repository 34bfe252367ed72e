/*
 * Builds what cards and table rows have in common: the attributes of the row, its symbol, its
 * close and cancel buttons, and the mark of an entry that can only be viewed. Most functions
 * return props to spread onto an element, so both forms behave alike. Presses go out through the
 * `actions` of the row's props; nothing here keeps state of its own.
 */
import type { MouseEvent } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { because, toUser } from "../../../shared/refusals/refusals.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { formatSigned } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { aiConfirm, aiManages } from "../../base/widgets/ai-marks.ts";
import { Icon } from "../../base/widgets/icons.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import {
  closeKindText,
  entriesText,
  foreignMode,
  type ListedOrder,
  type ListedPosition,
} from "../../closing/position-rules.ts";
import { closeName } from "../../closing/receipts.ts";
import type { PositionRowProps, RowProps } from "./props.ts";

type Entry = ListedPosition | ListedOrder;

/** Of a card or a table's row. A click beside its buttons brings its symbol onto the chart. */
export function rowAttributes(entry: Entry, { name, onChart, actions }: RowProps, more?: string) {
  const { ticket, symbol } = entry;
  // False on the chart's own symbol, and dropped from the title by the filter below, as is a
  // missing `more`.
  const hint = !onChart && t("Klik untuk membuka {symbol} di chart", { symbol: name });
  return {
    ...aiConfirm("position", entriesText([entry])),
    ...aiManages([entry]),
    "data-ticket": ticket,
    "data-on-chart": onChart,
    // Takes the focus from its close button, which is off while the broker answers.
    tabIndex: -1,
    title: [t("Tiket #{ticket}", { ticket }), more, hint].filter(Boolean).join(". "),
    onClick: ({ target }: MouseEvent) => {
      // Clicks that land in a button, or on an icon within it, are left to that button. Without
      // this check, closing a position would also switch the chart.
      if (!onChart && target instanceof Element && !target.closest("button")) actions.onOpenSymbol(symbol);
    },
  };
}

/** A button where it leads somewhere: the keyboard's way to what a click on the row does. */
export function RowSymbol({ symbol, row: { name, onChart, actions } }: { symbol: string; row: RowProps }) {
  // Already on the chart there is nowhere to go, so it is plain text and no extra stop for the Tab
  // key.
  if (onChart) return <b className="row-symbol">{name}</b>;
  return (
    <button type="button" className="row-symbol" onClick={() => actions.onOpenSymbol(symbol)}>
      {name}
    </button>
  );
}

export const closeWord = (position: ListedPosition): string => closeName(closeKindText(position));

export function closeAttributes({ position, currency, busy, actions }: PositionRowProps) {
  // Holds the current profit, so the tooltip and the spoken name change as the price does.
  const name = `${closeWord(position)} ${formatSigned(position.profit)} ${currency}`;
  const onClick = () => actions.onClose(position.ticket);
  // `SINGLE_PRESS` is spread last, so whatever it sets wins over a prop of the same name above it.
  return {
    title: name,
    "aria-label": name,
    disabled: busy,
    onClick,
    ...SINGLE_PRESS,
  };
}

/**
 * Hands on the digits of this row along with the ticket, since the receiver gets no order to
 * derive them from.
 */
export function cancelAttributes({ ticket }: ListedOrder, { digits, actions }: RowProps) {
  const name = t("Batalkan order #{ticket}", { ticket });
  const onClick = () => actions.onCancelOrder(ticket, digits);
  return { title: name, "aria-label": name, onClick };
}

/** What holds for the results at the levels of a position. */
export const estimateNote = ({ symbol, levels_to_be_replaced }: ListedPosition): string =>
  joined(
    " ",
    t("Perkiraan, dengan swap sampai sekarang, tanpa komisi."),
    levels_to_be_replaced && toUser(because("netting_replaces", { symbol })),
  );

export function ViewOnly() {
  const { data: limits } = useTool("get_trade_limits", undefined, 30_000);
  // The mode "ea" has its own reason to tell; otherwise the plain text stands, that the entry
  // isn't the assistant's.
  const why = foreignMode(limits) === "ea" ? toUser(because("others_need_ea")) : t("Hanya lihat: bukan milik asisten");
  // The role and label give the icon a spoken name, while the reason is in the tooltip.
  return (
    <span className="view-only" role="img" aria-label={t("Hanya lihat")} title={why}>
      <Icon name="t-lock" size={15} />
    </span>
  );
}
