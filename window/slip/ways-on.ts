import { t } from "../../shared/i18n/t.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { useApp } from "../base/app-context.ts";
import type { OrderDraft } from "../base/order-draft.ts";
import { limitOf } from "./limit-of.ts";
import { toLimit, toLimits } from "./to-limit.ts";

/** A button beside a refusal, to the place where the user can do something about it. */
export interface WayOn {
  label: string;
  run(): void;
  /** It mends the order; the others loosen what has refused it. */
  mends?: true;
}

export type WaysOn = (
  why: readonly Reason[] | undefined,
  account: string | undefined,
  /** The new order that was refused. */
  order?: OrderDraft,
) => WayOn[];

/** An order that lacks a stop loss goes on in the order form, and whatever else a limit refuses at that limit. */
export function useWaysOn(): WaysOn {
  const { draftOrder } = useApp();
  return (why = [], account, order) => {
    const ways: WayOn[] = [];
    const lacksStop = order !== undefined && isFor(why, "stop_loss_required");
    if (lacksStop) {
      const run = () => draftOrder({ ...order, refusedAt: location.hash });
      ways.push({ label: t("Isi stop loss"), run, mends: true });
    }
    const limit = limitOf(lacksStop ? why.filter(({ code }) => code !== "stop_loss_required") : why);
    const label = t("Atur batas risiko");
    if (isFor(why, "limits_unseen")) ways.push({ label, run: toLimits });
    else if (limit) ways.push({ label, run: () => void toLimit(limit, account) });
    return ways;
  };
}
