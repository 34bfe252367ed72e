import { z } from "zod";
import type { TeamHandOver } from "../../core/watch/hand.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ToolHost } from "../tool-host.ts";

const openedCase = z.object({ id: z.number(), simulated: z.boolean().catch(false) });

/** The team's refusals are worded for AI callers; the usual ones are told in the user's words. */
function whyNot(error: string, symbol: string): string {
  if (error.includes("already working on")) return t("Tim masih mengerjakan peluang lain di {symbol}.", { symbol });
  if (error.includes("are already running")) return t("Jumlah peluang Tim yang berjalan sekaligus sudah penuh.");
  if (error.includes("daily limit")) return t("Batas harian Tim Trading AI sudah tercapai.");
  return error || t("Tim tidak menjawab.");
}

/** By the team's own tool, so that all of its limits hold. */
export const watchHandOver =
  (tools: () => Pick<ToolHost, "call"> | undefined): TeamHandOver =>
  async (asked) => {
    const answer = await tools()?.call("open_team_case", { ...asked, origin: "watch" });
    if (!answer) return { ok: false, why: t("Tim Trading AI belum siap.") };
    const opened = answer.ok ? openedCase.safeParse(answer.data).data : undefined;
    if (opened) return { ok: true, case_id: opened.id, simulated: opened.simulated };
    return { ok: false, why: whyNot(answer.ok ? "" : answer.error, asked.symbol) };
  };
