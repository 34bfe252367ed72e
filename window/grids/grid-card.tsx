/*
 * Draws the short form of a grid: its kind, count, lot and stops, then a summary and the first
 * problem that blocks it. The plan belongs to the parent: a change goes out through onPlan as a
 * whole new plan, and the view made of it comes back as a prop. Kept here are just the price range
 * that is held while a count is typed and, for each stop, the mode that was last switched on.
 * Submitting the form only calls onReview.
 */
import { type FormEvent, type Ref, useState } from "react";
import { GRID_MAX_ORDERS, GRID_MIN_ORDERS } from "../../core/risk/bundles/grid-legs.ts";
import { t } from "../../shared/i18n/t.ts";
import { useInDollars } from "../account/own-money.tsx";
import { formatNumber, formatSigned, lotText } from "../base/format.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { typedLot } from "../base/typed-lot.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { NumberInput } from "../base/widgets/number-input.tsx";
import { gridLimitProblems } from "./grid-checks.ts";
import {
  AUTOMATIC_STOPS,
  type GridPlanView,
  type GridQuote,
  gridPlanFromRange,
  gridTarget,
  leastLot,
} from "./grid-plan.ts";
import { GridKindChoice } from "./kind-choice.tsx";
import { GridStopField, type PlanProps, type StopName } from "./stop-field.tsx";
import "./grid-card.css";

interface GridCardProps {
  ref?: Ref<HTMLElement>;
  symbol: string;
  plan: GridFormState;
  /** None while there is no quote. */
  view: GridPlanView | undefined;
  quote: GridQuote | undefined;
  currency: string;
  entriesLeft: number | undefined;
  onPlan(plan: GridFormState): void;
  onClose(): void;
  onReview(): void;
  /** Hands the plan to the full form. */
  onMore(): void;
}

/** What of a grid on the chart can't be dragged, and the way to its slip. */
export function GridCard(props: GridCardProps) {
  const { ref, symbol, plan, view, quote, currency, entriesLeft, onPlan, onClose, onReview, onMore } = props;
  // Two decimals are a stand-by until a quote brings the symbol's own digits.
  const digits = quote?.digits ?? 2;
  // Merges into the plan of this render, so a second call in the same event would bring back the
  // old values of the first. Fields that belong together must go in one call.
  const change = (fields: Partial<GridFormState>) => onPlan({ ...plan, ...fields });
  // The plan's own problems come before the account's, and only the first is shown. Of the
  // account's limits, just the free entry slots are given to the check here.
  const [problem] = [...(view?.problems ?? []), ...gridLimitProblems(plan, view, { entriesLeft })];
  const [first, last] = [view?.legs[0], view?.legs.at(-1)];

  // While a count is typed, the range is held: each digit of "100" is a count too, whose rounded step would shift it. It
  // stays held after a count that is refused, whose grid has no orders to measure.
  const [held, setHeld] = useState<[number, number]>();
  // A new count keeps the range and changes the spacing: between 2400 and 2380, 5 orders stand 5
  // apart and 3 orders 10. With no held range and no legs to measure, only the count changes.
  const respace = (orders: number) => {
    const range = held ?? (first && last && [first.price, last.price]);
    if (!range) return change({ orders });
    setHeld(range);
    const respaced = gridPlanFromRange({ ...plan, orders }, ...range, digits, quote?.tick_size);
    // The grid stays where it is, and so does a stop that was typed for it.
    onPlan({ ...respaced, atMarket: plan.atMarket, sl: plan.sl, tp: plan.tp });
  };
  // A plan that starts elsewhere has been moved since, and the old range would pull it back at the
  // next count. Setting state during render is allowed here because the condition is false once
  // the range is dropped.
  if (held && plan.first !== held[0]) setHeld(undefined);

  // Without preventDefault the browser would submit the form itself and load the page anew.
  const review = (event: FormEvent) => {
    event.preventDefault();
    onReview();
  };
  // Without a stop loss there is no worst case to sum up, so words take the place of the amount.
  const loss = plan.slMode === "none" ? t("tak terbatas") : `${formatSigned(view?.loss)} ${currency}`;
  // React's onFocus also fires for fields inside the section, so going to another field lets go of
  // the held range, and the next count measures the grid as it stands. While a refused count
  // leaves no first order, the range is kept.
  return (
    <section
      ref={ref}
      className="grid-card"
      tabIndex={-1}
      // Its user is busy with it as with any form that has opened: an AI's slip waits.
      data-autofocus
      aria-label={t("Grid order {symbol}", { symbol })}
      data-grid-side={plan.side}
      onFocus={() => first && setHeld(undefined)}
      {...AI_DENY}
    >
      <header>
        <h3>{t("Grid order")}</h3>
        <IconButton small label={t("Tutup grid")} onClick={onClose}>
          <Icon name="t-no" size={14} />
        </IconButton>
      </header>
      <form onSubmit={review}>
        <GridKindChoice value={plan} onChange={(kind) => change({ ...kind, ...AUTOMATIC_STOPS })} />
        <div className="grid-card-fields">
          <Field label={t("Jumlah order")}>
            {(control) => (
              <NumberInput
                {...control}
                strict
                int
                min={GRID_MIN_ORDERS}
                max={GRID_MAX_ORDERS}
                value={plan.orders}
                onValue={respace}
              />
            )}
          </Field>
          <Field label={t("Lot tiap order")}>
            {(control) => (
              <NumberInput
                {...control}
                strict
                min={leastLot(quote)}
                decimals={2}
                read={(text) => typedLot(text, quote)}
                value={plan.volume}
                onValue={(volume) => change({ volume })}
              />
            )}
          </Field>
          <StopBox stop="sl" first="price" {...{ plan, quote, change, currency }} />
          <StopBox stop="tp" first="distance" {...{ plan, quote, change, currency }} />
        </div>
        {view && first && last && (
          <p className="muted">
            {t("{from} sampai {to}, jarak {step}", {
              from: formatNumber(first.price, digits),
              to: formatNumber(last.price, digits),
              step: formatNumber(plan.step, digits),
            })}
            <br />
            {t("Total {lot} lot, rugi bila semua kena SL {loss}", { lot: lotText(view.volume), loss })}
          </p>
        )}
        {problem && (
          <p className="loss" role="alert">
            {problem}
          </p>
        )}
        <Button kind="main" className="grid-card-review" type="submit" disabled={!view || Boolean(problem)}>
          {t("Tinjau {n} order", { n: formatNumber(plan.orders, 0) })}
        </Button>
      </form>

      <button type="button" className="link" onClick={onMore}>
        {t("Pilihan lain: jarak SL/TP, lot bertambah")}
      </button>
    </section>
  );
}

interface StopBoxProps extends PlanProps {
  stop: StopName;
  /** The mode that is switched on in a plan that never had one. */
  first: "price" | "distance";
  currency: string;
}

function StopBox({ first, currency, ...field }: StopBoxProps) {
  const key = `${field.stop}Mode` as const;
  const mode = field.plan[key];
  // Remembers the mode to return to: a take profit in "basket" sends "none" when unticked and
  // "basket" again when ticked.
  const [last, setLast] = useState<typeof mode>(first);
  // "none" is never remembered, or ticking the box would leave the stop off. The update runs
  // during render and settles at once, as last then equals mode.
  if (mode !== "none" && mode !== last) setLast(mode);
  const inDollars = useInDollars();
  // While the currency is still empty, general words stand in its place; an empty dollar part is
  // dropped along with its space.
  const target = [currency || t("target total"), inDollars(gridTarget(field.plan, field.quote))]
    .filter(Boolean)
    .join(" ");
  // Each mode needs an entry here, even "none" with its empty word, because the mode is used as
  // the index.
  const word = { price: t("harga"), distance: t("jarak"), basket: target, none: "" }[mode];
  return (
    <div className="field">
      <label>
        <input
          type="checkbox"
          checked={mode !== "none"}
          onChange={({ target }) => field.change({ [key]: target.checked ? last : "none" })}
        />
        <b>{field.stop.toUpperCase()}</b> {word}
      </label>
      <GridStopField {...field} />
    </div>
  );
}
