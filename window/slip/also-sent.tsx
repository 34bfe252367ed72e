import { getLang, t } from "../../shared/i18n/t.ts";
import type { SentOrder } from "../../shared/orders.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { joined } from "../base/joined.ts";
import { sentLine } from "./order-line.ts";

interface SlipAlsoSentProps {
  /** Gone out while this one waits. */
  sent: readonly SentOrder[];
  /** What its user calls the AI that prepared this one. */
  sender: string | undefined;
  /** The key of the slip's account. */
  account: string | undefined;
}

/**
 * An AI that corrects itself leaves its first order behind: pressed as well, it would be a second one. So would an order that
 * another AI, or the user, has sent already.
 */
export function SlipAlsoSent({ sent, sender = "AI", account }: SlipAlsoSentProps) {
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  const lineOf = (order: SentOrder) => {
    const other = order.account === account ? undefined : accounts.find(({ key }) => key === order.account);
    const notes = joined(", ", other && accountName(other, hidden), order.unsure && t("MUNGKIN, MT5 tidak menjawab"));
    return joined(" ", sentLine(order), notes && `(${notes})`);
  };
  const textOf = (by: string | undefined, lines: readonly string[]) => {
    const orders = lines.join(", ");
    if (by !== undefined) {
      return t(
        "Sementara itu sudah dikirim ke broker, dari {sender}: {orders}. Kirim yang ini hanya kalau Anda mau menambahnya.",
        { orders, sender: senderText(by, getLang()) },
      );
    }
    return lines.length === 1
      ? t(
          "Sementara itu {order} sudah dikirim ke broker, juga dari {sender}. Kirim yang ini hanya kalau Anda mau keduanya.",
          { order: orders, sender },
        )
      : t(
          "Sementara itu {orders} sudah dikirim ke broker, juga dari {sender}. Kirim yang ini hanya kalau Anda mau semuanya.",
          { orders, sender },
        );
  };
  const setText = (by: string | undefined, lines: readonly string[]) =>
    t(
      "Sementara itu dipasang order bersyarat, dari {sender}: {orders}. Kirim yang ini hanya kalau Anda mau menambahnya.",
      { orders: lines.join(", "), sender: by === undefined ? sender : senderText(by, getLang()) },
    );
  const told = (orders: readonly SentOrder[], text: typeof textOf) =>
    [...new Set(orders.map(({ by }) => by))].map((by) => (
      <p key={by ?? ""} className="slip-caution" role="status">
        {text(by, orders.filter((order) => order.by === by).map(lineOf))}
      </p>
    ));
  return (
    <>
      {told(
        sent.filter(({ condition }) => !condition),
        textOf,
      )}
      {told(
        sent.filter(({ condition }) => condition),
        setText,
      )}
    </>
  );
}
