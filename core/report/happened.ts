import { alertKindPhrase, isMoneyKind } from "../../shared/alert-kinds.ts";
import { notedOrder } from "../../shared/event-names.ts";
import { t } from "../../shared/i18n/t.ts";
import { troubleText } from "../../shared/refusals/trouble-text.ts";
import { APP_ALERT, type StoredEvent } from "../store/events.ts";
import { ct, figure } from "../text/ct.ts";
import { joined, priceText } from "./page/format.ts";

/** A price or an amount as the rest of the page writes them, with all of its decimals. */
const levelOf = (value: unknown): string => (typeof value === "number" ? priceText(value) : textOf(value));

/** Experts of other versions may leave a field out, or send it as another type. */
const textOf = (value: unknown): string =>
  typeof value === "number" ? figure(value) : typeof value === "string" ? value : "";

/** What the expert did or noticed, and on what. A kind that only a newer one knows is named as it came. */
export function happened(
  { kind, data }: Pick<StoredEvent, "kind" | "data">,
  currency: string,
): { what: string; on: string } {
  const symbol = textOf(data.symbol);
  switch (kind) {
    case "alert": {
      const condition = alertKindPhrase(data.kind);
      const level = levelOf(data.threshold ?? data.value);
      return {
        what: ct("Alert menyala"),
        on: joined(
          " ",
          symbol,
          condition ? t(condition) : textOf(data.kind),
          level,
          isMoneyKind(data.kind) && currency,
        ),
      };
    }
    case APP_ALERT: {
      const [name, text] = [textOf(data.name), textOf(data.text)];
      return { what: ct("Alert menyala"), on: text.includes(name) ? text : joined(": ", name, text) };
    }
    case "auto_sl": {
      const [ticket, level] = [textOf(data.ticket), levelOf(data.sl ?? data.new_sl)];
      const on = joined(", ", symbol, ticket && ct("tiket {ticket}", { ticket }), level && `SL ${level}`);
      return { what: ct("Stop digeser otomatis"), on };
    }
    case "basket":
      return {
        what: ct("Grid mencapai target total"),
        on: joined(" ", textOf(data.side), symbol, levelOf(data.target), currency),
      };
    case "warning":
    case "refused":
      return { what: troubleText(data.why), on: notedOrder(data) ?? symbol };
    case "cond":
      return { what: ct("Order bersyarat #{id}", { id: textOf(data.id) }), on: "" };
    default:
      return { what: kind, on: symbol };
  }
}
