import { GRID_MIN_ORDERS } from "../../core/risk/bundles/grid-legs.ts";
import { t } from "../../shared/i18n/t.ts";
import { lotText } from "../base/format.ts";
import type { GridFormState } from "../base/order-draft.ts";
import type { GridPlanView } from "./grid-plan.ts";

/** What the account allows a grid; a limit that isn't known yet is left to the guard. */
interface GridLimits {
  /** The assistant's entry slots that are still free. */
  entriesLeft: number | undefined;
  maxLot?: number;
  /** The expert can watch a whole grid's profit. */
  basketOk?: boolean;
}

/** What would be refused whatever the price does. */
export function gridLimitProblems(plan: GridFormState, view: GridPlanView | undefined, limits: GridLimits): string[] {
  const { entriesLeft: n, maxLot, basketOk } = limits;
  const problems: string[] = [];
  if (n !== undefined && plan.orders > n) {
    problems.push(
      n < GRID_MIN_ORDERS
        ? t("Sisa slot entry asisten {n}, tidak cukup untuk satu grid.", { n })
        : t("Sisa slot entry asisten {n}. Kurangi jumlah order menjadi {n} atau kurang.", { n }),
    );
  }
  if (maxLot !== undefined && view?.legs.some(({ volume }) => volume > maxLot + 1e-9)) {
    problems.push(t("Ada order di atas batas {lot} lot per order.", { lot: lotText(maxLot) }));
  }
  if (plan.tpMode === "basket" && basketOk === false) {
    problems.push(t("Target total butuh EA ZUV 1.27 atau lebih baru di MetaTrader."));
  }
  return problems;
}
