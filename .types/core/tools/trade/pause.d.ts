/**
 * The emergency stop, for every account at once. What the user has paused only the user changes: an AI that could put
 * its own pause in its place could also lift it.
 */
export declare const pauseTools: (
  | import("../tool.ts").Tool<
      "pause_trading",
      "writes",
      "one",
      {
        account?: string | undefined;
        reason?: string | undefined;
      },
      {
        paused?: true | undefined;
        by?: "ai" | "user" | undefined;
        reason?: string | undefined;
        at?: string | undefined;
        note: string;
      }
    >
  | import("../tool.ts").Tool<
      "resume_trading",
      "writes",
      "one",
      {
        account?: string | undefined;
      },
      | {
          paused: boolean;
          note: string;
          was?: undefined;
        }
      | {
          note?: undefined;
          paused: boolean;
          was: {
            paused: true;
            by: "user" | "ai";
            reason: string;
            at: string;
          };
        }
    >
)[];
