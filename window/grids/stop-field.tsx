import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { NumberInput } from "../base/widgets/number-input.tsx";
import { type GridQuote, gridStopDefaults, gridTarget, priceUnit } from "./grid-plan.ts";

export type StopName = "sl" | "tp";

export interface PlanProps {
  plan: GridFormState;
  quote: GridQuote | undefined;
  change(fields: Partial<GridFormState>): void;
}

const NAMES = {
  sl: { price: "Harga stop loss", distance: "Jarak stop loss", none: "Tanpa SL" },
  tp: { price: "Harga take profit", distance: "Jarak take profit", none: "Tanpa TP" },
} as const satisfies Record<StopName, Record<string, Phrase>>;

/** The one figure that the mode of a plan's stop loss or take profit asks for. */
export function GridStopField({ stop, plan, quote, change }: PlanProps & { stop: StopName }) {
  const mode = plan[`${stop}Mode`];
  if (mode === "basket") {
    const name = t("Target total untung");
    const target = gridTarget(plan, quote);
    return (
      // Without a bound, 0 and an emptied field count at once: the target from before isn't shown beside them.
      <NumberInput
        strict
        empty
        aria-label={name}
        aria-invalid={!(target >= 0.01)}
        decimals={2}
        value={target}
        onValue={(basket) => change({ basket })}
      />
    );
  }
  const name = t(NAMES[stop][mode]);
  if (mode === "none") return <input disabled aria-label={name} placeholder={name} />;
  const digits = quote?.digits ?? 2;
  const field = mode === "price" ? stop : (`${stop}Dist` as const);
  return (
    <NumberInput
      strict
      aria-label={name}
      min={priceUnit(digits)}
      decimals={digits}
      value={plan[field] ?? (quote ? gridStopDefaults(plan, quote)[stop] : 0)}
      onValue={(value) => change({ [field]: value })}
    />
  );
}
