/*
 * Draws the fields of a grid plan in three parts: where the orders stand, their lots and their
 * stops. The plan is kept by the caller: a field shows what it is given and sends the changed
 * fields through change, so derived values such as the range follow with the next render. For the
 * stops, the mode is chosen first; it then decides whether a figure is drawn below and which note
 * explains it.
 */
import type { ComponentProps, ReactNode } from "react";
import { GRID_MAX_ORDERS, GRID_MIN_ORDERS } from "../../core/risk/bundles/grid-legs.ts";
import { t } from "../../shared/i18n/t.ts";
import { useInDollars } from "../account/own-money.tsx";
import { formatNumber } from "../base/format.ts";
import { typedMinutes } from "../base/numbers.ts";
import { typedLot } from "../base/typed-lot.ts";
import { Field } from "../base/widgets/field.tsx";
import { NumberInput } from "../base/widgets/number-input.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { gridKindRule } from "./grid-kinds.ts";
import {
  AUTOMATIC_STOPS,
  defaultFirstPrice,
  type GridPlanView,
  type GridQuote,
  gridStartPrice,
  gridTarget,
  leastLot,
  leastRoom,
  priceUnit,
} from "./grid-plan.ts";
import { GridKindChoice } from "./kind-choice.tsx";
import { GridStopField, type PlanProps, type StopName } from "./stop-field.tsx";

/**
 * PlanProps also allows an undefined quote; here it must be there, because its digits are read
 * without a check.
 */
type FieldsProps = PlanProps & { quote: GridQuote };

/**
 * The label, hint and unit are taken out so that they don't reach the input. The caller's props
 * are spread last and win over those that Field hands down.
 */
function NumberField(props: { label: string; hint?: ReactNode; unit?: string } & ComponentProps<typeof NumberInput>) {
  const { label, hint, unit, ...input } = props;
  return (
    <Field label={label} hint={hint}>
      {(control) => (
        <span className="grid-form-unit">
          <NumberInput strict {...control} {...input} />
          {unit}
        </span>
      )}
    </Field>
  );
}

/** Where the orders stand, and for how long. */
export function PlaceFields({ plan, quote, change, view: { legs } }: FieldsProps & { view: GridPlanView }) {
  const { digits } = quote;
  // One price unit is both the least value and the measure of a point: with a unit of 0.01, a step
  // of 1.50 reads as 150 points. The same limits serve the step and the first price.
  const price = { min: priceUnit(digits), decimals: digits };
  // From the first order to the last, whichever way the grid runs: legs at 2400, 2395 and 2390
  // give 10. Without legs there is nothing to measure.
  const range = legs.length > 0 ? Math.abs(legs[0].price - legs[legs.length - 1].price) : undefined;
  // A new side or kind also resets the first price and the stops in the same change, since a stop
  // typed for one side of the market would stand on the wrong side for the other. While the first
  // order goes at market, its price is shown but can't be typed.
  return (
    <>
      <fieldset>
        <legend>{t("Jenis grid")}</legend>
        <GridKindChoice
          value={plan}
          onChange={({ side, kind }) =>
            change({ side, kind, first: defaultFirstPrice(side, kind, plan.step, quote), ...AUTOMATIC_STOPS })
          }
        />
        <p className="field-note">{gridKindRule(plan)}</p>
      </fieldset>
      <div className="grid-form-pair">
        <NumberField
          label={t("Jumlah order")}
          hint={t("Sampai {n} order.", { n: GRID_MAX_ORDERS })}
          int
          min={GRID_MIN_ORDERS}
          max={GRID_MAX_ORDERS}
          value={plan.orders}
          onValue={(orders) => change({ orders })}
        />
        <NumberField
          label={t("Jarak antar order")}
          hint={t("{points} point. Rentang grid {range}.", {
            points: formatNumber(plan.step / price.min, 0),
            range: formatNumber(range, digits),
          })}
          {...price}
          value={plan.step}
          onValue={(step) => change({ step })}
        />
        <div className="field">
          <NumberField
            label={t("Harga order pertama")}
            {...price}
            disabled={plan.atMarket}
            value={gridStartPrice(plan, quote)}
            onValue={(first) => change({ first })}
          />
          <label>
            <input
              type="checkbox"
              checked={plan.atMarket}
              onChange={({ target }) => change({ atMarket: target.checked })}
            />
            {t("Order pertama langsung di harga pasar")}
          </label>
        </div>
        <NumberField
          label={t("Hapus order yang belum terisi setelah")}
          unit={t("menit")}
          placeholder={t("Tidak")}
          int
          empty
          min={0}
          read={typedMinutes}
          value={plan.expiry}
          onValue={(expiry) => change({ expiry })}
        />
      </div>
    </>
  );
}

/**
 * A switch of mode sends lotMode alone, so the addition and the multiplier are not cleared by it,
 * though each has its field only in its own mode.
 */
export function LotFields({ plan, quote, change }: FieldsProps) {
  // Serves the first lot and the addition alike; their minimums differ, as an addition may be 0
  // but a first lot may not go below leastLot.
  const read = (text: string) => typedLot(text, quote);
  return (
    <fieldset>
      <legend>{t("Lot tiap order")}</legend>
      <SegmentedChoice
        label={t("Lot tiap order")}
        value={plan.lotMode}
        options={[
          { value: "same", label: t("Sama") },
          { value: "add", label: t("Bertambah") },
          { value: "multiply", label: t("Berlipat") },
        ]}
        onChange={(lotMode) => change({ lotMode })}
      />
      <div className="grid-form-pair">
        <NumberField
          label={plan.lotMode === "same" ? "Lot" : t("Lot order pertama")}
          min={leastLot(quote)}
          decimals={2}
          read={read}
          value={plan.volume}
          onValue={(volume) => change({ volume })}
        />
        {plan.lotMode === "add" && (
          <NumberField
            label={t("Tambah tiap order")}
            min={0}
            decimals={2}
            read={read}
            value={plan.lotAdd}
            onValue={(lotAdd) => change({ lotAdd })}
          />
        )}
        {plan.lotMode === "multiply" && (
          <NumberField label={t("Pengali")} min={1} value={plan.lotMul} onValue={(lotMul) => change({ lotMul })} />
        )}
      </div>
    </fieldset>
  );
}

type StopsProps = FieldsProps & { currency: string; basketOk: boolean };

export function StopFields(props: StopsProps) {
  const { plan, change } = props;
  // These three serve both stops, and "as const" keeps their values literal so that they fit the
  // plan's mode types. Only take profit adds "basket", one target for the whole grid.
  const price = { value: "price", label: t("Satu harga") } as const;
  const distance = { value: "distance", label: t("Jarak") } as const;
  const none = { value: "none", label: t("Tanpa") } as const;
  return (
    <>
      <fieldset>
        <legend>Stop loss</legend>
        <SegmentedChoice
          label="Stop loss"
          value={plan.slMode}
          options={[price, distance, none]}
          onChange={(slMode) => change({ slMode })}
        />
        <StopFigure stop="sl" {...props} />
      </fieldset>
      <fieldset>
        <legend>Take profit</legend>
        <SegmentedChoice
          label="Take profit"
          value={plan.tpMode}
          options={[distance, price, { value: "basket", label: t("Target total") }, none]}
          onChange={(tpMode) => change({ tpMode })}
        />
        <StopFigure stop="tp" {...props} />
      </fieldset>
    </>
  );
}

function StopFigure(props: StopsProps & { stop: StopName }) {
  const { stop, plan, quote, change, currency } = props;
  // The stop's name picks the key: "sl" reads slMode and "tp" reads tpMode.
  const mode = plan[`${stop}Mode`];
  const inDollars = useInDollars();
  // This return must stay below useInDollars: React needs the same hooks on each render, and the
  // mode can change to "none" and back.
  if (mode === "none") return null;
  // In price mode, a figure in the plan means that it was typed, and the note becomes a button
  // that sets it to undefined, which is how the plan says "automatic". For a basket, the currency
  // and the dollar amount follow the field, and an empty one is dropped with its space.
  return (
    <div className="field">
      <div className="grid-form-pair">
        <span className="grid-form-unit">
          <GridStopField {...props} />
          {mode === "basket" && [currency, inDollars(gridTarget(plan, quote))].filter(Boolean).join(" ")}
        </span>
      </div>
      <p className="field-note">
        {mode === "price" && plan[stop] !== undefined ? (
          <button type="button" className="link" onClick={() => change({ [stop]: undefined })}>
            {t("Kembali ke otomatis")}
          </button>
        ) : (
          stopHint(props)
        )}
      </p>
    </div>
  );
}

/**
 * "none" never gets here, because StopFigure returns before it. After basket and distance, what
 * remains is price mode without a typed figure, so the last hints all explain an automatic price.
 */
function stopHint({ stop, plan, quote, basketOk }: StopsProps & { stop: StopName }): string {
  const mode = plan[`${stop}Mode`];
  if (mode === "basket") {
    return basketOk
      ? t(
          "Saat untung posisi grid yang masih terbuka mencapai angka ini, EA menutup semuanya dan membatalkan sisa order, juga saat aplikasi tertutup. MT5 harus tetap menyala, terhubung, dan login ke akun ini. Posisi yang ditutup lebih dulu, misalnya kena SL, tidak dihitung.",
        )
      : t("Butuh EA ZUV 1.27 atau lebih baru di MetaTrader.");
  }
  if (mode === "distance") {
    return stop === "sl"
      ? t("Tiap order punya SL sendiri sejauh ini dari harganya.")
      : t("Tiap order punya TP sendiri sejauh ini dari harganya.");
  }
  // The automatic stop is one step outside the grid unless the step is too small for the spread
  // and the broker's minimum. With a room of 0.80, a step of 0.50 makes the hint name 0.80, while
  // a step of 0.80 or more leads to the hints about one step.
  const room = leastRoom(quote);
  if (plan.step < room) {
    return t("Otomatis: {distance} di luar grid, karena spread dan jarak minimum broker.", {
      distance: formatNumber(room, quote.digits),
    });
  }
  // A limit grid runs towards its stop loss, a stop grid towards its take profit.
  return (stop === "sl") === (plan.kind === "limit")
    ? t("Otomatis: satu jarak di luar order terakhir.")
    : t("Otomatis: satu jarak di luar order pertama.");
}
