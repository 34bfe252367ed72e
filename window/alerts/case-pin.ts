import { t } from "../../shared/i18n/t.ts";
import { readSettings } from "../base/state/settings.ts";
import { requireAiPin } from "../pin/state.ts";
import type { PriceAlert } from "./records.ts";

type Waiting = Pick<PriceAlert, "state" | "notify">;

/** Whether this alert waits to set an automatic team to work, which opens orders as soon as it fires and asks nobody. */
export async function mayTrade({ state, notify }: Waiting): Promise<boolean> {
  if (state !== "active" || !notify.team?.trim()) return false;
  const settings = await readSettings();
  return !settings.ok || settings.data?.team.mode !== "advisor";
}

/** Asked before a press lets this alert wait. */
export const mayLetWait = async (alert: Waiting): Promise<boolean> =>
  !(await mayTrade(alert)) || requireAiPin(t("Masukkan PIN untuk alert yang membuka peluang Tim Trading AI."));
