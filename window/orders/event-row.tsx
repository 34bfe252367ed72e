import type { ReactNode } from "react";
import { alertKindPhrase, isMoneyKind } from "../../shared/alert-kinds.ts";
import { changedText } from "../../shared/changed-levels.ts";
import { dealCloseReason } from "../../shared/deal-reason.ts";
import { gridName, notedOrder } from "../../shared/event-names.ts";
import { getLang, t } from "../../shared/i18n/t.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { troubleText } from "../../shared/refusals/trouble-text.ts";
import { SideLabel, SignedValue } from "../account/figures.tsx";
import { useApp } from "../base/app-context.ts";
import { decimalsOf, formatNumber, lotText, serverTimeText } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { eventTime, type ListedEvent } from "./event-text.ts";

/** A number with the decimals that it came with; a price with those of its symbol at least. */
const exact = (value: unknown, digits = 0) =>
  typeof value === "number" ? formatNumber(value, Math.max(digits, decimalsOf(value))) : String(value ?? "");
const text = (value: unknown) => String(value ?? "");

const byAi = ({ ai }: ListedEvent["data"]): string =>
  typeof ai === "string" ? t("dari {ai}", { ai: senderText(ai, getLang()) }) : "";

const byConditional = ({ conditional }: ListedEvent["data"]): string =>
  conditional === undefined ? "" : t("lewat order bersyarat #{id}", { id: text(conditional) });

interface DealProps {
  data: ListedEvent["data"];
  digits: number | undefined;
}

function Deal({ data, digits }: DealProps) {
  const { entry, type, volume, symbol, price, reason, own, closed_here, stop } = data;
  // What it brought with swap and costs. Until the history has the trade, only what the price made of it is known.
  const { net = data.profit } = data;
  // "OUT_BY": closed in MT5 by a position of the other side.
  const closes = entry === "OUT" || entry === "OUT_BY";
  // "INOUT": on a netting account it closes the position and opens one of the other side.
  const turns = entry === "INOUT";
  const word = entry === "IN" ? t("Buka") : closes ? t("Tutup") : turns ? t("Dibalik oleh") : text(entry);
  // A position is closed by a deal of the other side.
  const side = closes ? (type === "BUY" ? "SELL" : "BUY") : text(type);
  const byUs = entry === "IN" ? own : closed_here;
  // Not every expert tells the reason of a deal that was made while ZUV was closed, but whose it is.
  const how = reason ?? (entry === "IN" && own === true ? "EXPERT" : undefined);
  const reasonText = typeof how === "string" ? dealCloseReason(how, closes, byUs) : "";
  const why = byConditional(data) || reasonText;
  return (
    <>
      {word} <SideLabel side={side} /> {lotText(Number(volume))} <b>{text(symbol)}</b> {t("di")} {exact(price, digits)}
      {why && `, ${why}`}
      {byAi(data) && `, ${byAi(data)}`}
      {/* It may have been moved while nobody noted it, and its price may have slipped. */}
      {typeof stop === "number" && ` ${exact(stop, digits)}`}
      {(closes || turns) && typeof net === "number" && (
        <>
          {" "}
          <SignedValue value={net} />
        </>
      )}
    </>
  );
}

function told({ kind, data }: ListedEvent, digits: number | undefined, currency: string): ReactNode {
  switch (kind) {
    case "deal":
      return <Deal data={data} digits={digits} />;
    case "alert": {
      const kind = alertKindPhrase(data.kind);
      const level = exact(data.threshold ?? data.value, text(data.kind).startsWith("price") ? digits : 0);
      const what = [text(data.symbol), kind ? t(kind) : text(data.kind), level, isMoneyKind(data.kind) && currency];
      return `${t("Alert terpicu:")} ${what.filter(Boolean).join(" ")}`;
    }
    case "auto_sl":
      return `${t("Stop otomatis dipindah:")} ${text(data.symbol)} #${text(data.ticket)} ${t("ke")} ${exact(data.sl ?? data.new_sl, digits)}`;
    case "basket": {
      const facts = { grid: gridName(data), target: `${exact(data.target)} ${currency}`.trimEnd() };
      if (typeof data.closed_so_far === "number") {
        return (
          <>
            {t("{grid} mencapai target total {target}. Yang sudah ditutup sejauh ini:", facts)}{" "}
            <SignedValue value={data.closed_so_far} />
          </>
        );
      }
      return (
        <>
          {t("{grid} mencapai target total {target} dan ditutup", facts)}{" "}
          {typeof data.profit === "number" && <SignedValue value={data.profit} />}
          {typeof data.grid_result === "number" && data.grid_result !== data.profit && (
            <>
              . {t("Hasil seluruh grid, dengan posisi yang ditutup lebih dulu dan biaya:")}{" "}
              <SignedValue value={data.grid_result} />
            </>
          )}
        </>
      );
    }
    case "warning":
    case "refused":
      // Several symbols at once have no name.
      return joined(
        ": ",
        data.conditional !== undefined && t("Order bersyarat #{id} tidak dikirim", { id: text(data.conditional) }),
        joined(", ", notedOrder(data) ?? text(data.symbol), byAi(data)),
        troubleText(data.why),
      );
    case "ai_change": {
      const { changed, type, volume, price } = data;
      const order = `${text(type).replaceAll("_", " ")} ${lotText(Number(volume))}`;
      const placed = type !== undefined && t("{order} dipasang di {price}", { order, price: exact(price, digits) });
      return joined(
        ": ",
        joined(", ", `${text(data.symbol)} #${text(data.ticket)}`, byConditional(data), byAi(data)),
        changedText(changed, (level) => exact(level, digits)) || placed || t("Order dibatalkan"),
      );
    }
    case "cond":
      return t("Order bersyarat #{id}: lihat statusnya di Otomasi", { id: text(data.id) });
    default:
      return kind;
  }
}

interface EventRowProps {
  event: ListedEvent;
  /** The broker's clock minus UTC, in milliseconds. */
  clockOffset: number | undefined;
  /** The decimals of its symbol's prices. */
  digits?: number;
}

/** Something that happened on the account. */
export function EventRow({ event, clockOffset, digits }: EventRowProps) {
  const { currency } = useApp();
  return (
    <li className="event-row">
      <time>{serverTimeText(eventTime(event, clockOffset))}</time>
      <span className="copyable">{told(event, digits, currency)}</span>
    </li>
  );
}
