/*
 * Shows an alert that names each order listed in the app status as dropped, with one button to
 * acknowledge them. It keeps no state of its own: the button only reports the tickets through the
 * window API, and the note goes once a status arrives with an empty list.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { DroppedOrder } from "../../../shared/status.ts";
import { windowApi } from "../../base/api.ts";
import { useApp } from "../../base/app-context.ts";
import { givenPriceText, lotText } from "../../base/format.ts";
import { digitsOf } from "../../base/price-digits.ts";
import { typeName } from "../../base/type-name.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import "./unsure-note.css";

/** Never fades, and outlasts the program: whoever placed the order counts on it, as on one that hedges a position. */
export function DroppedOrdersNote() {
  const { status, accounts } = useApp();
  // Before the first status there is nothing to tell, which counts as an empty list.
  const orders = status?.droppedOrders ?? [];
  if (orders.length === 0) return null;
  const told = ({ account, symbol, type, volume, price }: DroppedOrder) => {
    // The account is named only where there are several to confuse. If its key isn't found among
    // them, the symbol stands alone.
    const label = accounts.length > 1 && accounts.find(({ key }) => key === account)?.label;
    return t("{type} {lot} lot {symbol} di {price} hilang dan TIDAK membuka posisi.", {
      type: typeName(type),
      lot: lotText(volume),
      symbol: label ? `${symbol} (${label})` : symbol,
      price: givenPriceText(price, digitsOf(symbol)),
    });
  };
  // The button reports all the tickets at once, since the text above it has named every one of
  // them.
  return (
    <div className="unsure-note" role="alert" {...AI_DENY}>
      <Icon name="t-warn" size={18} />
      <p className="copyable">
        <b>{orders.map(told).join(" ")}</b>{" "}
        {t("Harganya tercapai. Bila bukan dibatalkan di MT5, broker menolaknya, biasanya karena margin bebas kurang.")}
      </p>
      <Button small onClick={() => void windowApi.droppedSeen(orders.map(({ ticket }) => ticket))}>
        {t("Mengerti")}
      </Button>
    </div>
  );
}
