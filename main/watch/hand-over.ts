import { z } from "zod";
import type { TeamHandOver } from "../../core/watch/hand-over.ts";
import { t } from "../../shared/i18n/t.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import type { ToolHost } from "../tool-host.ts";

const openedCase = z.object({ id: z.number(), simulated: z.boolean().catch(false) });

/** Opens a case for a finding with the team's own tool, so that all of the team's limits hold. */
export const watchHandOver =
  (tools: () => Pick<ToolHost, "call"> | undefined): TeamHandOver =>
  async (asked) => {
    const answer = await tools()?.call("open_team_case", { ...asked, origin: "watch" });
    if (!answer) return { ok: false, why: t("Tim Trading AI belum siap.") };
    if (!answer.ok) return { ok: false, why: answer.why?.map(toUser).join(" ") ?? answer.error };
    const opened = openedCase.safeParse(answer.data).data;
    if (opened) return { ok: true, case_id: opened.id, simulated: opened.simulated };
    return { ok: false, why: t("Tim tidak menjawab.") };
  };
