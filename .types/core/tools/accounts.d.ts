export declare const accountTools: import("./tool.ts").Tool<
  "list_accounts",
  "reads",
  "none",
  {
    [x: string]: never;
  },
  {
    active: string | null;
    connected: number;
    max_accounts: number;
    mode: import("../../shared/status.ts").ExecutionMode;
    note: string;
    accounts: (
      | {
          account: string;
          alias: string | null;
          label: string;
          login: string;
          server: string;
          active: boolean;
          online: boolean;
          healthy: boolean;
          demo: boolean;
          mode: import("../../shared/status.ts").ExecutionMode;
          last_seen: string;
        }
      | {
          account: string;
          alias: string | null;
          label: string;
          login: string;
          server: string;
          active: boolean;
          online: boolean;
          healthy: boolean;
          demo: boolean;
          mode: import("../../shared/status.ts").ExecutionMode;
          last_seen: string;
          name: string;
          currency: string;
          leverage: number;
          balance: number;
          equity: number;
          floating_profit: number;
          margin_level_pct: number | null;
          open_positions: number;
          equity_usd: number | null;
          trading_allowed: boolean;
          can_trade_now: boolean;
          blocked_by: string | null;
        }
      | {
          account: string;
          alias: string | null;
          label: string;
          login: string;
          server: string;
          active: boolean;
          online: boolean;
          healthy: boolean;
          demo: boolean;
          mode: import("../../shared/status.ts").ExecutionMode;
          last_seen: string;
          error: string;
        }
      | {
          account: string;
          alias: string | null;
          label: string;
          login: string;
          server: string;
          active: boolean;
          online: boolean;
          healthy: boolean;
          demo: boolean;
          mode: import("../../shared/status.ts").ExecutionMode;
          last_seen: string;
          name: string;
          currency: string;
          leverage: number;
          balance: number;
          equity: number;
          floating_profit: number;
          margin_level_pct: number | null;
          open_positions: number;
          as_of: string;
        }
    )[];
  }
>[];
