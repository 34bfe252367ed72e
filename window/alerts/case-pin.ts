import { t } from "../../shared/i18n/t.ts";
import { readSettings } from "../base/state/settings.ts";
import { requireAiPin } from "../pin/state.ts";
import type { PriceAlert } from "./records.ts";

/**
 * Asked before a press lets this alert wait: an automatic team opens orders as soon as it fires, and asks nobody then.
 */
export async function mayLetWait({ state, notify }: Pick<PriceAlert, "state" | "notify">): Promise<boolean> {
  if (state !== "active" || !notify.team?.trim()) return true;
  const settings = await readSettings();
  if (settings.ok && settings.data?.team.mode === "advisor") return true;
  return requireAiPin(t("Masukkan PIN untuk alert yang membuka peluang Tim Trading AI."));
}
