import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { PriceAlert } from "./records.ts";

/** For who stops an alert: the team case that it has opened doesn't end with it. Nothing once that opens no position any more. */
export async function caseGoesOnText({ case: id, account }: PriceAlert): Promise<string | undefined> {
  if (id === undefined) return undefined;
  const answer = await callTool("get_team_case", { id, account }).catch(failed);
  if (!answer.ok || ["active", "reviewing", "done"].includes(answer.data.status)) return undefined;
  return t(
    "Peluang Tim #{id} yang dibukanya masih berjalan dan bisa membuka posisi. Batalkan di layar Tim Trading AI.",
    {
      id,
    },
  );
}
