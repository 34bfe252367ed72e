import { errorText } from "../../shared/error-text.ts";
import { OrderError, type OrderFacts } from "../../shared/result.ts";

/** A refusal, with every reason that was found. */
export class GuardError extends OrderError {
  override readonly name = "GuardError";
  readonly reasons: readonly string[];

  constructor(reasons: readonly string[], facts?: Pick<OrderFacts, "spent">) {
    super(reasons.length === 1 ? reasons[0] : ["Not allowed:", ...reasons].join("\n- "), { fate: "refused", ...facts });
    this.reasons = reasons;
  }
}

/** A failure in one line: the reasons of a refusal, or the message of any other error. */
export function failureLine(error: unknown): string {
  return error instanceof GuardError ? error.reasons.join("; ") : errorText(error);
}
