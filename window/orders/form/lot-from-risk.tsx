import { type FormEvent, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolArgs } from "../../base/data/tools.ts";
import { remarkTexts } from "../../base/errors.ts";
import { formatAmount, lotText } from "../../base/format.ts";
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
  const entry = entryField(kind);
  if (risk === undefined || unreadable.includes("sl") || (entry && unreadable.includes(entry)))
    return unreadableFigure();
  if (!risk || !sl) return t("Isi stop loss dan besar risiko dulu.");
  // Sized from the market's price, a pending order would risk another amount.
  if (!entry || prices[entry]) return undefined;
  return entry === "price" ? t("Isi harga order.") : t("Isi harga limit.");
}

async function lotFromRisk(args: ToolArgs<"calc_lot_size">, currency: string): Promise<LotResult> {
  const answer = await callTool("calc_lot_size", args);
  if (!answer.ok) return { text: answer.error };
  const { lots, loss_at_stop_account_currency: loss, why } = answer.data;
  const notes = remarkTexts(answer.data.notes, why);
  if (lots === 0) return { text: notes.join(" ") || t("Risiko terlalu kecil untuk stop ini.") };
  const sized = t("{lot} lot, rugi {loss} {currency} jika kena SL.", {
    lot: lotText(lots),
    loss: formatAmount(loss),
    currency,
  });
  return { text: [sized, ...notes].join(" "), lots };
}

interface LotFromRiskProps {
  order: TypedOrder;
  figures: OrderFigures;
  onLots(lots: number): void;
}

export function LotFromRisk({ order, figures, onLots }: LotFromRiskProps) {
  const { active, currency } = useApp();
  const [risk, setRisk] = useState("");
  const [sized, setSized] = useState<LotResult & { of: string }>();
  const newest = useRef(0);
  const { side } = ORDER_TYPES[order.kind];
  const entry = entryField(order.kind);
  const risked = typedPrice(risk, 2);
  const args = {
    account: active?.key,
    symbol: order.symbol,
    side,
    risk_usd: risked ?? 0,
    sl_price: figures.sl,
    entry_price: (entry && figures[entry]) || undefined,
  };
  const asked = JSON.stringify([args, order.kind]);

  async function calculate(event: FormEvent): Promise<void> {
    event.preventDefault();
    const mine = ++newest.current;
    const gap = sizingGap(risked, figures, order.kind);
    const found = gap ? { text: gap } : await lotFromRisk(args, currency);
    if (mine === newest.current) setSized({ ...found, of: asked });
  }

  // With another stop, risk or symbol the same lot loses another amount.
  const result = sized?.of === asked ? sized : undefined;
  const lots = result?.lots;
  return (
    <form className="order-panel" aria-label={t("Hitung lot dari risiko")} onSubmit={(event) => void calculate(event)}>
      <h2>{t("Hitung lot dari risiko")}</h2>
      <p className="field-note">
        {t("Berapa lot supaya rugi saat kena stop loss sebesar jumlah ini. Stop loss diambil dari form.")}
      </p>
      <Field label={t("Risiko maksimal (USD)")}>
        {(control) => (
          <div className="order-beside">
            <FigureInput {...control} value={risk} onText={setRisk} step={0.5} />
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
