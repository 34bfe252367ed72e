/*
 * Lets the user plan a grid of orders, showing beside the fields the orders and sums that follow
 * from them. The plan is held through `unsentGrid` together with the symbol it was made for, and a
 * change in a field replaces it as a whole. Each render works the view out anew from plan and
 * quote, so legs, sums and problems belong to the same figures. Submitting sends no order: it
 * hands the view's request and a title to `onPreview`, once no problem is left.
 */
import { type FormEvent, useState } from "react";
import type { GridRequest } from "../../core/risk/bundles/grid-legs.ts";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { formatNumber } from "../base/format.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { aiTrades } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { LotFields, PlaceFields, StopFields } from "./form-fields.tsx";
import { GridLegsTable, GridSums } from "./form-figures.tsx";
import { gridLimitProblems } from "./grid-checks.ts";
import { gridSlipTitle } from "./grid-kinds.ts";
import { type GridQuote, gridDefaults, gridPlanView } from "./grid-plan.ts";
import "./grid-form.css";

interface GridFormProps {
  symbol: string;
  /** None while the symbol's facts are missing, or are still another symbol's. */
  quote: GridQuote | undefined;
  currency: string;
  /** The expert can watch a whole grid's profit. */
  basketOk: boolean;
  /**
   * A grid of exactly this many orders still passes.
   */
  entriesLeft: number | undefined;
  /**
   * Held against the single order, not the total: lots of 0.01 up to 0.05 pass at 0.05.
   */
  maxLot: number | undefined;
  live: boolean;
  /** A plan that was begun on the chart. */
  start?: GridFormState;
  onPreview(request: GridRequest, title: string): void;
}

export const unsentGrid = new Unsent<{ plan: GridFormState; symbol: string } | undefined>("grid");

/** Every choice that a grid has, beside the orders that they make. */
export function GridForm(props: GridFormProps) {
  const { symbol, quote, currency, basketOk, entriesLeft, live, start, onPreview } = props;
  const { connected } = useApp();
  const [made, setMade] = useUnsent(unsentGrid, () => undefined);
  // The last `start` that was taken over, compared by identity. Without it, each render would put
  // the chart's plan back over what was changed here.
  const [taken, setTaken] = useState<GridFormState>();
  const [submitted, setSubmitted] = useState(false);
  if (start && start !== taken) {
    setTaken(start);
    setMade({ plan: start, symbol });
  } else if (quote && made?.symbol !== symbol) {
    // Also reached after a change of symbol, since the old plan's prices mean nothing on the new
    // one.
    setMade({ plan: gridDefaults(quote), symbol });
    setSubmitted(false);
  }
  // This also covers the render in which the plan was only just replaced and `made` is still the
  // old one. Hooks must stay above this return.
  if (!quote || made?.symbol !== symbol) return <p className="muted">{t("Menunggu harga {symbol}…", { symbol })}</p>;

  const { plan } = made;
  // Builds on the plan of this render, so fields that change together belong in one call: a second
  // call would put the first one's fields back.
  const change = (fields: Partial<GridFormState>) => setMade({ plan: { ...plan, ...fields }, symbol });
  const view = gridPlanView(plan, symbol, quote, currency);
  // Kept apart from the view's problems: a broken limit shows at once and disables the button,
  // while the others wait for a first submit.
  const overLimits = gridLimitProblems(plan, view, props);
  const problems = [...view.problems, ...overLimits];
  const submit = (event: FormEvent) => {
    event.preventDefault();
    setSubmitted(true);
    if (problems.length === 0) onPreview(view.input, gridSlipTitle(plan, symbol));
  };

  return (
    <form className="grid-form" aria-label={t("Grid order {symbol}", { symbol })} onSubmit={submit}>
      <div>
        <PlaceFields {...{ plan, quote, change, view }} />
        <LotFields {...{ plan, quote, change }} />
        <StopFields {...{ plan, quote, change, currency, basketOk }} />
      </div>
      <div className="grid-form-result">
        {view.legs.length > 0 && <GridLegsTable plan={plan} legs={view.legs} digits={quote.digits} />}
        <GridSums {...{ plan, view, currency, entriesLeft }} digits={quote.digits} />
        {plan.lotMode === "multiply" && (
          <p className="grid-form-warning">
            {t(
              "Lot berlipat (martingale): total lot naik cepat, dan rugi saat semua order terisi bisa jauh lebih besar dari order pertama.",
            )}
          </p>
        )}
        {plan.slMode === "none" && <p className="grid-form-warning">{t("Tanpa SL, rugi grid ini tidak terbatas.")}</p>}
        {problems.length > 0 && (submitted || overLimits.length > 0) && (
          <div className="grid-form-problems" role="alert">
            {problems.map((problem) => (
              <p key={problem}>{problem}</p>
            ))}
          </div>
        )}
        <Button
          kind="main"
          type="submit"
          disabled={!connected || overLimits.length > 0}
          {...aiTrades([symbol], true, true)}
        >
          {t("Preview grid {n} order", { n: formatNumber(plan.orders, 0) })}
        </Button>
        <p className="field-note">
          {live
            ? t("Preview belum mengirim apa pun. Order baru dikirim setelah Anda menekan Kirim di slip.")
            : t("Mode simulasi: order hanya divalidasi broker, tidak dikirim.")}
        </p>
      </div>
    </form>
  );
}
