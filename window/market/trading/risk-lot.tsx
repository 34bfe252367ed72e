/*
 * Turns the stop of a position drawing and a typed risk into a lot, and hands the plan to an order
 * on request. The drawing yields the plan, the component keeps the risk in its state, and the hook
 * puts both into one question for the calc_lot_size tool. That question goes out only after it has
 * stayed the same for 300 ms; until its answer is there, "…" stands in place of a lot.
 */
import { useEffect, useState } from "react";
import { orNaN } from "../../../core/analysis/round.ts";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useOwnMoney } from "../../account/own-money.tsx";
import { useApp } from "../../base/app-context.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { remarkTexts } from "../../base/errors.ts";
import { formatSigned, lotText } from "../../base/format.ts";
import { unreadableFigure } from "../../base/typed-price.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { NumberInput } from "../../base/widgets/number-input.tsx";
import { useMarket } from "../context.tsx";
import { draftPlanned, keepRisk, lotQuestion, offerRisk, riskOf } from "./planned-order.ts";
import { type PlannedPosition, plannedPosition } from "./position-draft.ts";
import "./risk-lot.css";

/** A drawing that is dragged asks only when it rests. */
const REST_MS = 300;

/** None until the answer to exactly this question is there. */
function useLotForRisk(
  plan: PlannedPosition,
  risk: number,
): { lots: number; loss?: number; note?: string } | undefined {
  const { symbol, facts } = useMarket();
  const args = lotQuestion(symbol, plan, risk);
  // Compared as text, so that an equal question in a new object doesn't start the wait again.
  const key = JSON.stringify(args);
  const [rested, setRested] = useState<string>();
  useEffect(() => {
    // With a change every 100 ms, each cleanup clears the timer before it fires, and only the last
    // key comes to rest.
    const timer = setTimeout(setRested, REST_MS, key);
    return () => clearTimeout(timer);
  }, [key]);
  // A changed key differs from the rested one in the same render, so nothing is asked in between.
  const asked = rested === key && risk > 0 && facts !== undefined;
  const { data, error, stale } = useTool("calc_lot_size", args, 0, asked);
  // Written as a negation to catch NaN too: that gets a note, while 0 gives no lot and no note.
  if (!(risk > 0)) return { lots: 0, note: Number.isNaN(risk) ? unreadableFigure() : undefined };
  if (!asked) return undefined;
  if (error) return { lots: 0, note: error };
  if (!data || stale) return undefined;
  // Without remarks the join gives "", which `||` passes over, as `??` would not.
  const note =
    remarkTexts(data.notes, data.why).join(" ") ||
    (data.lots > 0 ? undefined : t("Risiko terlalu kecil untuk stop ini."));
  return { lots: data.lots, loss: data.loss_at_stop_account_currency, note };
}

function PlanLot({ plan, drawing }: { plan: PlannedPosition; drawing: number }) {
  const { symbol, facts } = useMarket();
  const { draftOrder, currency } = useApp();
  const ownMoney = useOwnMoney();
  const [risk, setRisk] = useState(() => riskOf(drawing));
  const result = useLotForRisk(plan, risk);
  // Runs on mount as well, so the starting risk is kept for the drawing before anybody types.
  useEffect(() => {
    if (risk > 0) keepRisk(drawing, risk);
  }, [drawing, risk]);
  const changeRisk = (next: number) => {
    setRisk(next);
    if (next > 0) offerRisk(next);
  };
  // Asked anew: what stands beside the field may still be on its way.
  const toOrder = () => draftPlanned(draftOrder, symbol, plan, risk);
  // A loss of 25 is shown negated, as -25; the button waits for the market's facts, not for the
  // lot.
  return (
    <div className="risk-lot" {...AI_DENY}>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is inside */}
      <label>
        {t("Risiko USD")} <NumberInput value={risk} onValue={changeRisk} min={0} decimals={2} empty strict />
      </label>
      {ownMoney(risk)}
      <output className={result?.note && "warn"}>
        {!result
          ? "…"
          : result.lots > 0
            ? `${lotText(result.lots)} lot, ${formatSigned(-orNaN(result.loss))} ${currency}`
            : "lot –"}
      </output>
      {result?.note && <p className="dw-bar-problem risk-lot-note warn">{result.note}</p>}
      <Button small disabled={!facts} onClick={() => void toOrder()}>
        {t("Pakai di order")}
      </Button>
    </div>
  );
}

/** Beside a long or short drawing: the lot at which its stop costs what the user will risk. */
export function RiskLot({ drawing }: { drawing: ChartDrawing }) {
  const plan = plannedPosition(drawing);
  // The key remounts for another drawing: the risk is read from `riskOf` only on mount, and would
  // otherwise carry over.
  return plan && <PlanLot key={drawing.id} plan={plan} drawing={drawing.id} />;
}
