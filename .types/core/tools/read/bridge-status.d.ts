export declare const bridgeStatusTools: import("../tool.ts").Tool<
  "bridge_status",
  "reads",
  "none",
  {
    [x: string]: never;
  },
  | {
      login?: string | undefined;
      server?: string | undefined;
      build?: string | undefined;
      ea?: string | undefined;
      connectedAt?: string | undefined;
      backend: string;
      ready: boolean;
      recent_events: {
        [x: string]: unknown;
        event: string;
        time?: number;
        received_at: string;
        account: string;
      }[];
      listening_on: string;
      connected: boolean;
      healthy: boolean;
      heartbeat_age_s: number | null;
      active_account: string | null;
      accounts_connected: number;
      max_accounts: number;
      accounts: {
        login?: string | undefined;
        server?: string | undefined;
        build?: string | undefined;
        ea?: string | undefined;
        connectedAt?: string | undefined;
        account: string;
        alias: string | null;
        healthy: boolean;
        broker_connected: boolean | null;
        heartbeat_age_s: number | null;
      }[];
    }
  | {
      build?: string | undefined;
      ea?: string | undefined;
      connectedAt?: string | undefined;
      backend: string;
      ready: boolean;
      recent_events: {
        [x: string]: unknown;
        event: string;
        time?: number;
        received_at: string;
        account: string;
      }[];
      round_trip_ms: number;
      server_time: string;
      login: number;
      server: string;
      listening_on: string;
      connected: boolean;
      healthy: boolean;
      heartbeat_age_s: number | null;
      active_account: string | null;
      accounts_connected: number;
      max_accounts: number;
      accounts: {
        login?: string | undefined;
        server?: string | undefined;
        build?: string | undefined;
        ea?: string | undefined;
        connectedAt?: string | undefined;
        account: string;
        alias: string | null;
        healthy: boolean;
        broker_connected: boolean | null;
        heartbeat_age_s: number | null;
      }[];
    }
>[];
