export declare const auditTools: import("../tool.ts").Tool<
  "get_audit_log",
  "reads",
  "all",
  {
    account?: string | undefined;
    limit?: number | undefined;
  },
  {
    id: number;
    at: string;
    outcome: import("../../store/audit.ts").AuditOutcome;
    token: string | null;
    action: string;
    symbol: string | null;
    request: unknown;
    detail: unknown;
    account: string | null;
    source: import("../../accounts/context.ts").CallSource | null;
  }[]
>[];
