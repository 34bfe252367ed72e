/*
 * Shows the fields of a single order and turns them into the arguments of a preview. The form
 * keeps no copy of the order: each edit leaves through `change` and returns as new texts in
 * `order` and new numbers in `figures`. On submit the unreadable fields are looked at first, then
 * the price against the quote, and only then does the slip open. Once the slip is done, its
 * callback brings back an order that was set aside and leads to the screen that the order came
 * from.
 */
import { type FormEvent, useEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { isFor, toUser } from "../../../shared/refusals/refusals.ts";
import { useApp } from "../../base/app-context.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { formatNumber, formatWithUnit, lotText } from "../../base/format.ts";
import { Unsent } from "../../base/state/unsent.ts";
import { typedLot } from "../../base/typed-lot.ts";
import { unreadableFigure } from "../../base/typed-price.ts";
import { aiTrades } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { useSlip } from "../../slip/open-slip.ts";
import { FigureInput } from "./figure-input.tsx";
import {
  ALL_ORDER_TYPES,
  BASIC_ORDER_TYPES,
  checkOrderPrice,
  ORDER_TYPES,
  type OrderKind,
  orderTypeHint,
} from "./order-types.ts";
import { lotField, type OrderField, type OrderFigures, previewArgs, type TypedOrder } from "./typed-order.ts";

type Quote = ToolAnswer<"get_symbol_info">;

interface SingleOrderProps {
  order: TypedOrder;
  /**
   * Read from the same `order` on the same render. A field that is empty or that the kind doesn't
   * have is 0, and one that can't be read is also named in `unreadable`.
   */
  figures: OrderFigures;
  /**
   * Takes only the fields that are to change. The owner also drops what hung on them, such as a
   * risk that the lot was worked out for.
   */
  change(fields: Partial<TypedOrder>): void;
  /** Of the order's symbol, or none. */
  quote: Quote | undefined;
  /** The latest facts at hand, whichever symbol's. */
  facts: Quote | undefined;
  /**
   * In lots, for the hint under the lot; undefined leaves the hint out.
   */
  maxLot: number | undefined;
  /** In USD. With one, no order goes out without a stop loss. */
  maxRisk: number | null | undefined;
  /** Another one each time that an order has come for its stop loss. */
  stopWanted: object | undefined;
}

/**
 * The arrow is hidden from screen readers, which get the side from the label.
 */
function kindLabel(kind: OrderKind) {
  const { side, label } = ORDER_TYPES[kind];
  return (
    <>
      <small aria-hidden="true" className={side === "BUY" ? "gain" : "loss"}>
        {side === "BUY" ? "▲" : "▼"}
      </small>{" "}
      {label}
    </>
  );
}

function KindChoice({
  kind,
  quote,
  onChange,
}: {
  kind: OrderKind;
  quote: Quote | undefined;
  onChange(kind: OrderKind): void;
}) {
  const [asked, setAsked] = useState(false);
  // A kind outside the basic ones, as a draft may bring, opens the full list by itself; otherwise
  // the chosen value would be missing from the options.
  const all = asked || !BASIC_ORDER_TYPES.includes(kind);
  const price = (value?: number) => formatNumber(value, quote?.digits);
  const options = (all ? ALL_ORDER_TYPES : BASIC_ORDER_TYPES).map((value) => ({ value, label: kindLabel(value) }));
  return (
    <div className="order-kinds">
      <span>{t("Jenis order")}</span>
      <SegmentedChoice label={t("Jenis order")} columns={2} value={kind} options={options} onChange={onChange} />
      {!all && (
        <button type="button" className="link" onClick={() => setAsked(true)}>
          {t("Lainnya: Buy/Sell Stop Limit")}
        </button>
      )}
      <p>{orderTypeHint(kind, price(quote?.bid), price(quote?.ask))}</p>
    </div>
  );
}

/** Why an order that was planned at another price stands here at the market's. */
function InsteadOf({ price, risk, why = [], digits }: NonNullable<TypedOrder["insteadOf"]> & { digits: number }) {
  // When the lot was cut to a limit, it no longer matches the planned risk, so the sentence about
  // that risk is left out and the remarks in `why` speak instead. The sentence also goes once the
  // lot, stop loss or price is edited, because `withoutRisk` sets the risk to 0.
  const isCut = isFor(why, "risk_cut_to_limit", "lot_cut_to_limit");
  return (
    <p className="warn" role="status">
      {t("Harga {price} terlalu dekat dengan harga sekarang untuk order pending, jadi ini order di harga pasar.", {
        price: formatNumber(price, digits),
      })}{" "}
      {risk > 0 && !isCut && t("Lotnya dihitung ulang untuk risiko {usd}.", { usd: formatWithUnit(risk, "USD") })}{" "}
      {why.map(toUser).join(" ")}
    </p>
  );
}

/**
 * Shared with the screen, which holds the order in it; the form itself goes to it only for the
 * slip and to put an earlier order back, both by the account's key.
 */
export const unsentOrder = new Unsent<TypedOrder>("order");

/** It never sends: the finished order goes to the slip. */
export function SingleOrderForm(props: SingleOrderProps) {
  const { order, figures, change, quote, facts, maxLot, maxRisk, stopWanted } = props;
  const { active, connected, mode } = useApp();
  const openSlip = useSlip();
  const { side, type, label } = ORDER_TYPES[order.kind];
  // Taken from `facts` and not from `quote`, so the step of the price fields holds while the quote
  // is stale. Until the first answer it is 2, a step of 0.01.
  const digits = facts?.digits ?? 2;
  const form = useRef<HTMLFormElement>(null);
  // The last request that got the focus, compared by identity. A ref, because changing it needn't
  // render anything.
  const focusedFor = useRef<object>(undefined);
  useEffect(() => {
    // When the form comes back with its terminal it doesn't take the focus again: the person may be typing elsewhere.
    if (!stopWanted || focusedFor.current === stopWanted) return;
    focusedFor.current = stopWanted;
    form.current?.querySelector<HTMLElement>("[name=sl]")?.focus();
  }, [stopWanted]);
  // Without a quote there is nothing to compare the price with, and only unreadable fields hold
  // the order back.
  const priceProblem = quote && checkOrderPrice(order.kind, figures.price, figures.limitPrice, quote.bid, quote.ask);

  function previewSingleOrder(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault();
    // From here on problems are shown even in fields that nobody has typed in.
    change({ touched: true });
    // The first name in `unreadable` wins, in the order in which `readOrder` adds them: lot,
    // expiry, price, limit price, stop loss, take profit. The name must equal the input's `name`,
    // which the query below looks for.
    const wrong = figures.unreadable.at(0) ?? (priceProblem && "price");
    if (wrong) {
      event.currentTarget.querySelector<HTMLElement>(`[name=${wrong}]`)?.focus();
      return;
    }
    // `previewArgs` leaves out each price that is 0: an empty stop loss is read as 0 and goes as
    // undefined, not as a stop at zero.
    const args = { account: active?.key, ...previewArgs(order, figures) };
    const title = `${label}, ${order.symbol}`;
    const typed = unsentOrder.slip(active?.key);
    // It uses the order as it stood when the preview was asked for, even if the fields have
    // changed since.
    const onDone = (executed: boolean) => {
      typed.onDone(executed);
      // Written after the store's own `onDone`, so that the order set aside has the last word. If
      // nothing was executed, it isn't brought back.
      if (executed && order.before) unsentOrder.left(active?.key).set(order.before);
      if (order.refusedAt) location.hash = order.refusedAt;
    };
    // `onDone` comes after the spread to take the place of the one in `typed`.
    openSlip({ title, tool: "preview_order", args, digits: quote?.digits, ...typed, onDone });
  }

  const problemOf = (name: OrderField) => {
    if (!order.touched) return undefined;
    if (figures.unreadable.includes(name)) {
      return name === "expiry"
        ? t("{field}: harus bilangan bulat.", { field: t("Hapus otomatis setelah") })
        : unreadableFigure();
    }
    // The check against the quote is shown at the price alone, also where it took the limit price
    // into account.
    return name === "price" ? priceProblem : undefined;
  };
  const typed = (name: OrderField) => ({
    name,
    value: order[name],
    // Only typing the price marks the order as touched. Someone who fills in the stop loss of a
    // pending order first isn't yet told that its price is missing.
    onText: (text: string) => change({ [name]: text, touched: order.touched || name === "price" }),
  });
  // With 3 digits the step is `1e-3`, that is 0.001. `from` falls back to the bid when the order's
  // price is 0, as it is for every market order.
  const priceField = (name: OrderField, title: string, placeholder?: string, hint?: string) => (
    <Field label={title} error={problemOf(name)} hint={hint}>
      {(control) => (
        <FigureInput
          {...control}
          {...typed(name)}
          placeholder={placeholder}
          step={Number(`1e-${digits}`)}
          from={figures.price || quote?.bid}
        />
      )}
    </Field>
  );

  // A market order shows neither price nor expiry, but their texts stay in `order`: `readOrder`
  // counts them as 0, and they are there again after a change back to a pending kind.
  return (
    <form
      ref={form}
      className="order-single"
      aria-label={t("Form order")}
      data-side={side}
      onSubmit={previewSingleOrder}
    >
      <KindChoice kind={order.kind} quote={quote} onChange={(kind) => change({ kind, touched: false })} />
      {type === "market" && order.insteadOf && <InsteadOf {...order.insteadOf} digits={digits} />}
      {order.noLot && (
        <p className="warn" role="status">
          {order.noLot.map(toUser).join(" ")}
        </p>
      )}
      {order.changer && (
        <p className="warn">{t("Diisi dari gambar chart Anda yang telah diubah {ai}.", { ai: order.changer })}</p>
      )}
      <div className="order-fields">
        <Field
          label="Lot"
          error={problemOf("lot")}
          hint={maxLot !== undefined && t("Batas per order: {lot} lot", { lot: lotText(maxLot) })}
        >
          {(control) => (
            <FigureInput
              {...control}
              {...typed("lot")}
              step={facts?.volume_step ?? 0.01}
              min={facts?.volume_min ?? 0.01}
              read={(text) => typedLot(text, quote)}
              written={lotField}
            />
          )}
        </Field>
        {type !== "market" && priceField("price", type === "stop_limit" ? t("Harga trigger") : t("Harga order"))}
        {type === "stop_limit" && priceField("limitPrice", t("Harga limit"))}
      </div>
      <div className="order-fields">
        {maxRisk
          ? priceField(
              "sl",
              "Stop loss",
              t("Wajib"),
              t("Batas risiko per order: {usd}", { usd: formatWithUnit(maxRisk, "USD") }),
            )
          : priceField("sl", "Stop loss", t("Opsional"))}
        {priceField("tp", "Take profit", t("Opsional"))}
        {type !== "market" && (
          <Field label={t("Hapus otomatis setelah")} error={problemOf("expiry")}>
            {(control) => (
              <div className="order-beside">
                <FigureInput {...control} {...typed("expiry")} placeholder={t("Tidak")} step={1} min={2} />
                <span className="muted">{t("menit")}</span>
              </div>
            )}
          </Field>
        )}
      </div>
      <div className="order-submit">
        <Button kind="main" type="submit" disabled={!connected} {...aiTrades([order.symbol], true, true)}>
          {`Preview ${label} ${lotText(figures.lot)} ${order.symbol}`}
        </Button>
        <p className="field-note">
          {mode === "LIVE"
            ? t("Preview belum mengirim apa pun. Order baru dikirim setelah Anda menekan Kirim di slip.")
            : t("Mode simulasi: order hanya divalidasi broker, tidak dikirim.")}
        </p>
      </div>
    </form>
  );
}
