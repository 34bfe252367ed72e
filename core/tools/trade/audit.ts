import { z } from "zod";
import { byAi } from "../../call/call.ts";
import { defineTool } from "../tool.ts";

/** What the user's words are made of stands there a second time, in the AI's own. */
function withoutWhy(detail: unknown): unknown {
  if (typeof detail !== "object" || detail === null || !("why" in detail)) return detail;
  const { why, ...rest } = detail;
  return rest;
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
      const rows = rt.audit.recent(limit);
      if (!byAi()) return rows;
      // Hides the tokens that are still open: whoever reads one could send the order that the user is still looking at.
      return rows.map((row) => ({
        ...row,
        token: row.token !== null && rt.canConfirm(row.token) ? null : row.token,
        detail: withoutWhy(row.detail),
      }));
    },
  }),
];
