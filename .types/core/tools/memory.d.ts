/** What happened on an account, and what the user and the AI noted about it. */
export declare const memoryTools: (
  | import("./tool.ts").Tool<
      "add_journal_note",
      "writes",
      "one",
      {
        account?: string | undefined;
        note: string;
        ticket?: number | undefined;
        symbol?: string | undefined;
        tags?: string[] | undefined;
      },
      {
        id: number;
        at: string;
        ticket: number | null;
        symbol: string | null;
        tags: string[];
        note: string;
        account: string | null;
      }
    >
  | import("./tool.ts").Tool<
      "delete_journal_note",
      "writes",
      "one",
      {
        account?: string | undefined;
        id: number;
      },
      {
        removed: boolean;
      }
    >
  | import("./tool.ts").Tool<
      "get_events",
      "reads",
      "all",
      {
        account?: string | undefined;
        kind?: "alert" | "auto_sl" | "deal" | undefined;
        days?: number | undefined;
        limit?: number | undefined;
      },
      {
        stored_total: number;
        events: {
          id: number;
          received_at: string;
          kind: string;
          source: "push" | "history";
          data: {
            [x: string]: unknown;
          };
          account: string | null;
        }[];
      }
    >
  | import("./tool.ts").Tool<
      "get_journal",
      "reads",
      "all",
      {
        account?: string | undefined;
        days?: number | undefined;
        symbol?: string | undefined;
        ticket?: number | undefined;
        tag?: string | undefined;
        strategy_id?: number | undefined;
        limit?: number | undefined;
      },
      {
        id: number;
        at: string;
        ticket: number | null;
        symbol: string | null;
        tags: string[];
        note: string;
        account: string | null;
      }[]
    >
)[];
