/*
 * Works out the lot at which hitting the stop loss costs a given amount in USD, and hands it to
 * the form through onLots. Submitting stores the question as a string in sized. While the present
 * order and risk still give that string, sizingGap looks for missing figures and, if there are
 * none, calc_lot_size is asked and lotResult words its answer. Any other string hides the result
 * until the next submit.
 */
import type { FormEvent } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useOwnMoney } from "../../account/own-money.tsx";
import { useApp } from "../../base/app-context.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { remarkTexts } from "../../base/errors.ts";
import { formatAmount, lotText } from "../../base/format.ts";
import { Unsent, useUnsent } from "../../base/state/unsent.ts";
import { typedPrice, unreadableFigure } from "../../base/typed-price.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { FigureInput } from "./figure-input.tsx";
import { ORDER_TYPES, type OrderKind } from "./order-types.ts";
import { entryField, type OrderFigures, type TypedOrder } from "./typed-order.ts";

interface LotResult {
  text: string;
  lots?: number;
}

/** What must be typed, or typed otherwise, before a lot can be worked out. */
export function sizingGap(
  risk: number | undefined,
  { sl, unreadable, ...prices }: Pick<OrderFigures, "sl" | "price" | "limitPrice" | "unreadable">,
  kind: OrderKind,
): string | undefined {
  // This names the field the order is entered at: the price, for a stop-limit order the limit
  // price, and nothing for a market order.
  const entry = entryField(kind);
  if (risk === undefined) return t("Isi risiko sebagai jumlah USD, misalnya 25 atau 1500.");
  // Comes before the check for empty figures: a stop that can't be read may stand as 0, and the
  // user would be told to fill in a field that isn't empty.
  if (unreadable.includes("sl") || (entry && unreadable.includes(entry))) return unreadableFigure();
  if (!risk || !sl) return t("Isi stop loss dan besar risiko dulu.");
  // Sized from the market's price, a pending order would risk another amount.
  if (!entry || prices[entry]) return undefined;
  return entry === "price" ? t("Isi harga order.") : t("Isi harga limit.");
}

function lotResult(answer: ToolAnswer<"calc_lot_size">, currency: string): LotResult {
  const { lots, loss_at_stop_account_currency: loss, why } = answer;
  const notes = remarkTexts(answer.notes, why);
  // Without lots in the result, the button that takes the lot over isn't shown.
  if (lots === 0) return { text: notes.join(" ") || t("Risiko terlalu kecil untuk stop ini.") };
  const sized = t("{lot} lot, rugi {loss} {currency} jika kena SL.", {
    lot: lotText(lots),
    loss: formatAmount(loss),
    currency,
  });
  return { text: [sized, ...notes].join(" "), lots };
}

/** An order at the market loses another amount as soon as the price has moved. */
const AGAIN_MS = 2000;

/**
 * Typing keeps sized as it was. Going from 25 to 30 hides the result, and going back to 25 makes
 * it count again without another submit.
 */
interface TypedRisk {
  risk: string;
  /** For which order and risk the lot was asked. */
  sized?: string;
}

const NO_RISK: TypedRisk = { risk: "" };
const unsentRisk = new Unsent<TypedRisk>("order-risk");

interface LotFromRiskProps {
  order: TypedOrder;
  figures: OrderFigures;
  onLots(lots: number): void;
}

export function LotFromRisk({ order, figures, onLots }: LotFromRiskProps) {
  const { currency } = useApp();
  const ownMoney = useOwnMoney();
  const [{ risk, sized }, setTyped] = useUnsent(unsentRisk, () => NO_RISK);
  const { side } = ORDER_TYPES[order.kind];
  const entry = entryField(order.kind);
  const risked = typedPrice(risk, 2);
  // An unreadable risk stands here as 0, but sizingGap gets the undefined itself and keeps the
  // tool from being asked. An entry price of 0 is left out rather than sent.
  const args = {
    symbol: order.symbol,
    side,
    risk_usd: risked ?? 0,
    sl_price: figures.sl,
    entry_price: (entry && figures[entry]) || undefined,
  };
  // The kind is added because the arguments alone can't tell a buy limit from a buy stop at the
  // same price.
  const asked = JSON.stringify([args, order.kind]);

  // With another stop, risk or symbol the same lot loses another amount.
  const isSized = sized === asked;
  // Before a submit nothing is said about gaps, so a half-filled form isn't met with complaints.
  const gap = isSized ? sizingGap(risked, figures, order.kind) : undefined;
  // A market order is asked again every two seconds; a pending one has a fixed entry and gets 0
  // instead. The last argument holds the question back until it was submitted and has no gap.
  const { data, error, stale, refresh } = useTool("calc_lot_size", args, entry ? 0 : AGAIN_MS, isSized && !gap);
  const trouble = gap ?? error;
  // A stale answer is withheld, so its lot can't be taken over. Trouble goes before an answer, so
  // the button disappears with it.
  const found = data && !stale ? lotResult(data, currency) : undefined;
  const result: LotResult | undefined = trouble ? { text: trouble } : found;
  const lots = result?.lots;

  function calculate(event: FormEvent): void {
    event.preventDefault();
    // Submitting the same question again leaves sized unchanged, so a new answer has to be asked
    // for explicitly.
    if (isSized) refresh();
    setTyped({ risk, sized: asked });
  }

  return (
    <form className="order-panel" aria-label={t("Hitung lot dari risiko")} onSubmit={calculate}>
      <h2>{t("Hitung lot dari risiko")}</h2>
      <p className="field-note">
        {t("Berapa lot supaya rugi saat kena stop loss sebesar jumlah ini. Stop loss diambil dari form.")}
      </p>
      <Field label={t("Risiko maksimal (USD)")} hint={ownMoney(risked)}>
        {(control) => (
          <div className="order-beside">
            <FigureInput {...control} value={risk} onText={(text) => setTyped({ risk: text, sized })} step={0.5} />
            <Button type="submit">{t("Hitung")}</Button>
          </div>
        )}
      </Field>
      <p role="status">{result?.text}</p>
      {lots !== undefined && (
        <Button onClick={() => onLots(lots)}>{t("Pakai {lot} lot", { lot: lotText(lots) })}</Button>
      )}
    </form>
  );
}
