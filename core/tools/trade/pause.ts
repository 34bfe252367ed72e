import { z } from "zod";
import { stopExperts } from "../../automation/ea-conditions.ts";
import { byAi } from "../../call/call.ts";
import { permit, whyNot } from "../../call/may.ts";
import type { Runtime } from "../../runtime.ts";
import { defineTool } from "../tool.ts";

const liftable = (rt: Runtime) => whyNot({ do: "lift the pause" }, rt.rules()) === undefined;

/**
 * The emergency stop, for every account at once. What the user has paused only the user changes: an AI that could put
 * its own pause in its place could also lift it.
 */
export const pauseTools = [
  defineTool({
    name: "pause_trading",
    title: "Pause trading by AI",
    description:
      "The emergency stop for every AI client (terminal, outside clients, in-app chat) on every account, until it is resumed. Open positions stay, and until then no AI can close them or move their stops; the user's own clicks still work. Call it when the user says stop, when something looks wrong, or when your own stop rule is reached. The pause survives a restart of the app.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "always",
    repeatable: true,
    input: { reason: z.string().max(200).optional() },
    async run({ reason }, rt) {
      let pause = rt.aiPause();
      let unreached: Awaited<ReturnType<typeof stopExperts>>;
      try {
        if (liftable(rt)) pause = rt.setAiPause(true, byAi() ? "ai" : "user", reason);
      } finally {
        // Also when the pause could not be written to the disk.
        unreached = await stopExperts(rt);
      }
      return {
        ...pause,
        ...(unreached.length > 0 && {
          unreached,
          warning:
            "The MT5 terminals of these accounts did not take the pause. Conditional orders kept there may still go out: tell the user to switch Algo Trading off in them.",
        }),
        note: "No AI client can preview or send orders now. Tell the user; they can resume in the app (Settings, AI).",
      };
    },
  }),

  defineTool({
    name: "resume_trading",
    title: "Resume trading by AI",
    description:
      "Lifts a pause of trading by AI. A pause that the user set can only be lifted by the user in the app; this tool then refuses. Call it only when the user asked for it, or when the reason for your own pause is gone.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    grave: true,
    repeatable: true,
    run(_, rt) {
      const was = rt.aiPause();
      if (!was) return { paused: false, note: "trading by AI was not paused" };
      permit({ do: "lift the pause" }, rt.rules());
      rt.setAiPause(false, byAi() ? "ai" : "user");
      return { paused: false, was };
    },
  }),
];
