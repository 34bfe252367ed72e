import { z } from "zod";
import type { AiPause } from "../../../shared/status.ts";
import { byAi, lastingName, talkOf, turnOf } from "../../call/call.ts";
import { permit, whyNot } from "../../call/may.ts";
import type { Runtime } from "../../runtime.ts";
import { shortText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { armedMeanwhile, dueMeanwhile, leftAtBroker, skippedSince, usedUpSince } from "./during-pause.ts";

/**
 * What a caller could lift, its own pause replaces. Otherwise the pause stays whose it is, so that nobody who asks for one
 * can lift it then; an AI joins the AIs that asked before, and none of them lifts it over another's head.
 */
function pause(rt: Runtime, reason = ""): AiPause | undefined {
  const before = rt.aiPause();
  const ai = lastingName();
  if (!before || !whyNot({ do: "lift the pause" }, rt.rules())) return rt.setAiPause(true, ai ? [ai] : "user", reason);
  // Where several have asked, none lifts it anyway. Where one has, another may have the same name.
  const isIn = before.ais?.includes(ai ?? "") && (before.ais.length > 1 || rt.rules().pausedIn?.talk === talkOf());
  if (!ai || !before.ais || isIn) return before;
  return rt.setAiPause(true, [...before.ais, ai], [before.reason, reason].filter(Boolean).join("; "));
}

const IN_SESSION = "You can resume in this session only. After a restart of the app only the user can.";
const IN_TURN = "You can resume only until the user writes to you again. After that only they can.";

/** Clients name an account by habit. The stop never waits for one to be found. */
const anyAccount = shortText(80).optional();

/** The emergency stop, for every account at once. */
export const pauseTools = [
  defineTool({
    name: "pause_trading",
    title: "Pause trading by AI",
    description:
      "The emergency stop for every AI client (terminal, outside clients, in-app chat) on every account, until it is resumed. Open positions stay, and until then no AI can close them or move their stops; the user's own clicks still work. Call it when the user says stop, when something looks wrong, or when your own stop rule is reached. The pause survives a restart of the app.",
    does: "writes",
    accounts: "none",
    permission: "none",
    undo: "none",
    unasked: "always",
    repeatable: true,
    input: { reason: z.string().max(200).optional(), account: anyAccount },
    async run({ reason }, rt) {
      const paused = pause(rt, reason);
      const unreached = await rt.tellExperts();
      // Its user sees them, and their press waits for no terminal.
      const orders = byAi() ? await leftAtBroker(rt) : undefined;
      const due = dueMeanwhile(rt);
      const conditional = armedMeanwhile(rt);
      const isOwn = byAi() && !whyNot({ do: "lift the pause" }, rt.rules());
      return {
        ...paused,
        ...(unreached.length > 0 && {
          unreached,
          warning:
            "The MT5 terminals of these accounts did not take the pause. Conditional orders kept there may still go out: tell the user to switch Algo Trading off in them.",
        }),
        ...(rt.pauseFile.isUnsaved && {
          unsaved:
            "The pause could not be written to the disk yet: if there is no room before the app closes, it ends then. Tell the user.",
        }),
        ...(orders && { left_at_broker: orders }),
        ...(due && { tasks_due: due }),
        ...(conditional && { conditional_orders: conditional }),
        ...(isOwn && { lifting: turnOf() === undefined ? IN_SESSION : IN_TURN }),
        note: "No AI client can preview or send orders now. Tell the user; they can resume in the app (Settings, AI).",
      };
    },
  }),

  defineTool({
    name: "resume_trading",
    title: "Resume trading by AI",
    description:
      "Lifts your own pause of trading by AI. One that the user or another AI set can only be lifted by the user in the app; this tool then refuses. Call it only when the user asked for it, or when the reason for your pause is gone.",
    does: "writes",
    accounts: "none",
    permission: "none",
    undo: "none",
    unasked: "never",
    grave: true,
    repeatable: true,
    input: { account: anyAccount },
    run(_, rt) {
      const was = rt.aiPause();
      if (!was) return { paused: false, note: "trading by AI was not paused" };
      permit({ do: "lift the pause" }, rt.rules());
      rt.setAiPause(false);
      const skipped = skippedSince(rt, was.at);
      const usedUp = usedUpSince(rt, was.at);
      return {
        paused: false,
        was,
        ...(skipped && { tasks_skipped: skipped }),
        ...(usedUp && { conditional_orders_ended: usedUp }),
      };
    },
  }),
];
