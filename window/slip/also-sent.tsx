import { t } from "../../shared/i18n/t.ts";
import type { SentOrder } from "../../shared/orders.ts";
import { accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { sentLine } from "./order-line.ts";

interface SlipAlsoSentProps {
  /** The same AI's, gone out while this one waits. */
  sent: readonly SentOrder[];
  /** What its user calls that AI. */
  sender: string | undefined;
  /** The key of the slip's account. */
  account: string | undefined;
}

/** An AI that corrects itself leaves its first order behind: pressed as well, it would be a second one. */
export function SlipAlsoSent({ sent, sender = "AI", account }: SlipAlsoSentProps) {
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  const lines = sent.map((order) => {
    const other = order.account === account ? undefined : accounts.find(({ key }) => key === order.account);
    return other ? `${sentLine(order)} (${accountName(other, hidden)})` : sentLine(order);
  });
  return (
    <p className="slip-caution" role="status">
      {lines.length === 1
        ? t(
            "Sementara itu {order} sudah dikirim ke broker, juga dari {sender}. Kirim yang ini hanya kalau Anda mau keduanya.",
            { order: lines[0], sender },
          )
        : t(
            "Sementara itu {orders} sudah dikirim ke broker, juga dari {sender}. Kirim yang ini hanya kalau Anda mau semuanya.",
            { orders: lines.join(", "), sender },
          )}
    </p>
  );
}
