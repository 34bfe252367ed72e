import { type BundleStep, type ConfirmResult, countEntries } from "../../shared/orders.ts";
import { because, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type Failure, failed, type Problem } from "../../shared/result.ts";
import type { AccountBook } from "../accounts/book.ts";
import type { TradeRequest } from "../bridge/records.ts";
import type { AuditEntry, AuditLog } from "../store/audit.ts";
import { legLabel } from "./bundles/bundle.ts";
import { answeredStep, goneStep, shortfall } from "./bundles/step-outcome.ts";
import { answerLost, jointFate } from "./fate.ts";
import { addWarnings } from "./filled.ts";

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
  const outcome = answered(audit, token, hasLeft, accountName);
  if (outcome?.ok) addWarnings(outcome.data.result, audit.troubleOf(token));
  return outcome;
}

function answered(
  audit: AuditLog,
  token: string,
  hasLeft: boolean | "under way",
  accountName: AccountBook["noteName"] = () => undefined,
): Outcome | undefined {
  const rows = audit.of(token);
  const account = accountName(rows[0]?.account);
  const legs = ((rows[0]?.detail ?? {}) as { legs?: string[] }).legs?.map((leg) => legOf(audit, leg)) ?? [];
  if (legs.some(({ outcome }) => outcome !== undefined)) return together(legs, account);
  // The target of a whole grid is set under the grid's token.
  const end = rows.findLast(({ outcome, action }) => outcome !== "previewed" && action !== "basket");
  // Positions that close together are noted as closed once the broker was asked, and may still turn out to be open.
  const isEarly = hasLeft === "under way" && end?.action === "close_many" && end.outcome === "executed";
  if (end && !isEarly) return foundAgain(audit, end) ?? answerOf(end);
  return hasLeft || audit.outgoing.has(token) ? unsure(account, rows[0]?.action) : undefined;
}

/** An order whose answer was lost, once it was seen at the broker. */
function foundAgain(audit: AuditLog, { outcome, token, account }: AuditEntry): Outcome | undefined {
  // One that was given up as never sent may have come all the same.
  const isLost = outcome === "unknown" || outcome === "failed";
  const order = isLost && token && account && audit.sentWith([token], account).get(token);
  if (!order) return undefined;
  const result = { order, ...audit.lost.fillOf(token) };
  return { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result } };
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

interface Leg {
  /** As it went out; absent where the log couldn't be written. */
  request?: TradeRequest;
  outcome: Outcome | undefined;
  /** How many positions closed, of several of which one is still open. */
  closed?: number;
  /** What there is to say of an order that was opened: the whole tells it, since its step went through. */
  why: readonly Reason[];
}

function legOf(audit: AuditLog, token: string): Leg {
  const row = audit.of(token).at(-1);
  const { closed } = (row?.detail ?? {}) as Pick<Leg, "closed">;
  const request = row?.request as Leg["request"];
  return request?.action === "open"
    ? { request, outcome: answered(audit, token, false), closed, why: audit.troubleOf(token) }
    : { request, outcome: outcomeOf(audit, token), closed, why: [] };
}

/** Of what was confirmed as one. Where one has an answer and another has none, that one may have left as well. */
function together(legs: readonly Leg[], account: string | undefined): Outcome {
  const steps = legs.map(({ request, outcome = unsure(account), closed }, i): BundleStep => {
    const step = legLabel(request, i + 1);
    if (outcome.ok) return answeredStep(step, request, outcome.data);
    const gone = goneStep(step, request, outcome.why);
    return gone ?? { step, sent: false, fate: outcome.fate, closed, error: outcome.error, why: outcome.why };
  });
  const requests = legs.map(({ request }) => request);
  const { done, failed } = countEntries(steps);
  const dryRun = legs.some(({ outcome }) => outcome?.ok && outcome.data.mode === "DRY_RUN");
  const isShort = steps.some(({ error }) => error !== undefined);
  const result = { steps, done, failed, ...(isShort && shortfall(steps, requests, account)) };
  addWarnings(
    result,
    legs.flatMap(({ why }) => why),
  );
  const executed = steps.some(({ sent }) => sent);
  return { ok: true, data: { mode: dryRun ? "DRY_RUN" : "LIVE", executed, fate: jointFate(steps), result } };
}

/** Why a token confirms nothing whose order an earlier run of the program has sent, or may have. */
export function sentBefore(audit: AuditLog, token: string): Reason | undefined {
  const outcome = outcomeOf(audit, token);
  const isSent = outcome?.ok ? outcome.data.executed : outcome?.fate === "unknown";
  if (!isSent) return undefined;
  const ticket = outcome?.ok && outcome.data.result.order;
  return typeof ticket === "number" ? because("preview_sent", { ticket }) : because("preview_confirmed_before");
}
