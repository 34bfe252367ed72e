import { z } from "zod";
import { toAi } from "../../../shared/refusals/refusals.ts";
import { byAi } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import type { AuditEntry } from "../../store/audit.ts";
import { defineTool } from "../tool.ts";

/** What the user's words are made of stands there a second time, in the AI's own. */
function withoutWhy(detail: unknown): unknown {
  if (typeof detail !== "object" || detail === null || !("why" in detail)) return detail;
  const { why, ...rest } = detail;
  return rest;
}

/** What was found after the order's answer, such as that it was filled in part: the answer doesn't tell it yet, if one came. */
function foundAfter({ outcome, token }: AuditEntry, { audit }: Runtime) {
  const why = (outcome === "executed" || outcome === "unknown") && token ? audit.troubleOf(token) : [];
  return why.length > 0 && { warning: why.map(toAi).join("; ") };
}

/** A few previews would read as if nothing had ever been sent. */
function cutBefore(listed: readonly AuditEntry[], { audit }: Runtime) {
  const sent = audit.sentBefore(listed.at(-1)?.id ?? 0);
  const note = `Only the latest ${listed.length} entries are listed. Of the older ones, ${sent} went to the broker: a higher limit (up to 200) lists more, get_trade_history what has closed.`;
  return { truncated: true, sent_before: sent, note };
}

export const auditTools = [
  defineTool({
    name: "get_audit_log",
    title: "Audit log",
    description: "The latest previews, refusals, dry runs and executed orders of the account, newest first. Read only.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    input: { limit: z.int().min(1).max(200).default(20) },
    run({ limit }, rt) {
      if (!byAi()) return rt.audit.recent(limit);
      const rows = rt.audit.recent(limit + 1);
      const listed = rows.slice(0, limit);
      return {
        ...(rows.length > limit && cutBefore(listed, rt)),
        // Hides the tokens that are still open: whoever reads one could send the order that the user is still looking at.
        entries: listed.map((row) => ({
          ...row,
          token: row.token !== null && rt.canConfirm(row.token) ? null : row.token,
          detail: withoutWhy(row.detail),
          ...foundAfter(row, rt),
        })),
      };
    },
  }),
];
