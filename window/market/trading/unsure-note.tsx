/*
 * Shows one alert about the quick orders whose answers were lost, and rewords it as their outcome
 * becomes known. The orders come from the stored list, which `toldUnsure` narrows to those worth
 * telling; a change in that list renders the note again. Its button hands over to `checkedUnsure`
 * for all of them at once.
 */
import { useEffect } from "react";
import type { TradeReply } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { problemLine } from "../../base/errors.ts";
import { lotText } from "../../base/format.ts";
import { sideName } from "../../base/type-name.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { failureText } from "../../slip/failure.ts";
import { checkedUnsure, followClosing, followUnsure } from "./senders.ts";
import { toldUnsure, type UnsureOrder, unsureOrders } from "./unsure-orders.ts";
import "./unsure-note.css";

/** Never fades, and stands also while the terminal is gone: that is when answers get lost. */
export function UnsureOrdersNote() {
  const orders = toldUnsure(unsureOrders.use());
  const { accounts } = useApp();
  // Both effects stand before the early return: hooks must run in the same order at every render,
  // and following goes on while there is nothing to tell.
  useEffect(followUnsure, []);
  useEffect(followClosing, []);
  if (orders.length === 0) return null;
  const told = ({ account, symbol, side, lot, answer }: UnsureOrder) => {
    // With one account, or one that is no longer listed, the symbol stands without a label.
    const label = accounts.length > 1 && accounts.find(({ key }) => key === account)?.label;
    const what = { name: sideName(side), lot: lotText(lot), symbol: label ? `${symbol} (${label})` : symbol };
    if (!answer) return t("{name} {lot} lot {symbol} MUNGKIN SUDAH terkirim.", what);
    if (!answer.ok) return t("{name} {lot} lot {symbol} ternyata tidak terkirim.", what);
    const { order: ticket, why }: TradeReply = answer.data?.result ?? {};
    const sent = t("{name} {lot} lot {symbol} ternyata sudah terkirim: #{ticket}.", { ...what, ticket: ticket! });
    return [sent, problemLine({ why })].filter(Boolean).join(" ");
  };
  // The general failure text stays while even one order has no answer.
  return (
    <div className="unsure-note" role="alert" {...AI_DENY}>
      <Icon name="t-warn" size={18} />
      <p className="copyable">
        <b>{orders.map(told).join(" ")}</b> {orders.some(({ answer }) => !answer) && failureText("", true)}
      </p>
      <Button small onClick={checkedUnsure}>
        {t("Sudah saya periksa")}
      </Button>
    </div>
  );
}
