import type { BundleStep, ConfirmResult } from "../../shared/orders.ts";
import { toAi } from "../../shared/refusals/refusals.ts";
import { type Failure, failed, type Problem } from "../../shared/result.ts";
import type { AccountBook } from "../accounts/book.ts";
import type { AuditEntry, AuditLog } from "../store/audit.ts";
import { shortfall } from "./bundles/bundle.ts";
import { answerLost, jointFate } from "./fate.ts";

/** The answer to the confirmation of a preview, as its log tells it later. */
export type Outcome = { ok: true; data: ConfirmResult } | Failure;

/**
 * What became of a previewed order or bundle; undefined while the log knows of no answer to it. `hasLeft`: it was
 * confirmed, whatever the log knows, or is just "under way".
 */
export function outcomeOf(
  audit: AuditLog,
  token: string,
  hasLeft: boolean | "under way" = false,
  accountName: AccountBook["noteName"] = () => undefined,
): Outcome | undefined {
  const rows = audit.of(token);
  const account = accountName(rows[0]?.account);
  const legs = ((rows[0]?.detail ?? {}) as { legs?: string[] }).legs?.map((leg) => outcomeOf(audit, leg)) ?? [];
  if (legs.some((leg) => leg !== undefined)) return together(legs, account);
  // The target of a whole grid is set under the grid's token.
  const end = rows.findLast(({ outcome, action }) => outcome !== "previewed" && action !== "basket");
  // Positions that close together are noted as closed once the broker was asked, and may still turn out to be open.
  const isEarly = hasLeft === "under way" && end?.action === "close_many" && end.outcome === "executed";
  if (end && !isEarly) return answerOf(end);
  return hasLeft || audit.isOutgoing(token) ? unsure(account, rows[0]?.action) : undefined;
}

const unsure = (account: string | undefined, action?: string): Failure =>
  failed(answerLost("its outcome was not written down", account, action));

function answerOf({ outcome, detail }: AuditEntry): Outcome {
  const result = detail as ConfirmResult["result"];
  if (outcome === "executed") {
    return { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result } };
  }
  if (outcome === "dry_run") return { ok: true, data: { mode: "DRY_RUN", executed: false, result } };
  const { reasons = [], error = reasons.join("; "), why } = detail as Partial<Problem> & { reasons?: string[] };
  // The log has shorter words of its own for some of them.
  return {
    ok: false,
    error: why?.map(toAi).join("; ") ?? error,
    why,
    fate: outcome === "unknown" ? "unknown" : "refused",
  };
}

/** Of what was confirmed as one. Where one has an answer and another has none, that one may have left as well. */
function together(legs: readonly (Outcome | undefined)[], account: string | undefined): Outcome {
  const steps = legs.map((leg = unsure(account)): BundleStep => {
    if (!leg.ok) return { step: "", sent: false, fate: leg.fate, error: leg.error, why: leg.why };
    return { step: "", sent: leg.data.executed, fate: leg.data.fate };
  });
  const failed = steps.filter((step) => step.error !== undefined).length;
  const dryRun = legs.some((leg) => leg?.ok && leg.data.mode === "DRY_RUN");
  const result = { steps, done: steps.length - failed, failed, ...(failed > 0 && shortfall(steps, account)) };
  const executed = steps.some(({ sent }) => sent);
  return { ok: true, data: { mode: dryRun ? "DRY_RUN" : "LIVE", executed, fate: jointFate(steps), result } };
}
