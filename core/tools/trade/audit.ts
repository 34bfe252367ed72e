import { z } from "zod";
import { callSource } from "../../accounts/context.ts";
import type { Runtime } from "../../runtime.ts";
import { jsonResult } from "../result.ts";
import type { ToolServer } from "../server.ts";

export function registerAuditTool(server: ToolServer, rt: Runtime): void {
  const isOpen = (token: string | null) => token !== null && rt.canConfirm(token);

  server.registerTool(
    "get_audit_log",
    {
      title: "Audit log",
      description:
        "The latest previews, refusals, dry runs and executed orders of the account, newest first. Read only.",
      inputSchema: { limit: z.int().min(1).max(200).default(20) },
    },
    ({ limit }) => {
      const rows = rt.audit.recent(limit);
      if (callSource() === undefined) return jsonResult(rows);
      // Who reads an open token could send what the user is still looking at.
      return jsonResult(rows.map((row) => (isOpen(row.token) ? { ...row, token: null } : row)));
    },
  );
}
