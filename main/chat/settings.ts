import type { ChatSettingsView } from "../../shared/chat.ts";
import { saveAiProvider, saveSettings } from "../settings/file.ts";
import { neededSettings, settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";

/** The models of the service that the user put in place of the vendor's. */
interface OwnModels {
  model: string;
  fastModel: string;
  chatModel: string;
}

export function chatSettingsView(shell: Pick<Shell, "settings">, own: OwnModels | undefined): ChatSettingsView {
  const settings = settingsOf(shell);
  return {
    model: own?.chatModel ?? settings.chatModel,
    effort: settings.chatEffort,
    dailyLimitUsd: settings.chatDailyLimitUsd,
    monthlyLimitUsd: settings.chatMonthlyLimitUsd,
    historyTurns: settings.chatHistoryTurns,
  };
}

/** Saves what the patch gives; with a service of the user's own the model is a choice between its two. */
export function saveChatSettings(shell: Shell, patch: Partial<ChatSettingsView>, own: OwnModels | undefined): void {
  let settings = neededSettings(shell);
  const { model, effort, dailyLimitUsd, monthlyLimitUsd, historyTurns } = patch;
  const given = {
    chatModel: own ? undefined : model,
    chatEffort: effort,
    chatDailyLimitUsd: dailyLimitUsd,
    chatMonthlyLimitUsd: monthlyLimitUsd,
    chatHistoryTurns: historyTurns,
  };
  ({ settings } = saveSettings(shell.settingsFile, settings, given));
  if (own && model !== undefined) {
    const fast = model === own.fastModel && own.fastModel !== own.model;
    const aiProvider = { ...settings.aiProvider, chatUse: fast ? "fast" : "main" } as const;
    settings = saveAiProvider(shell.settingsFile, settings, aiProvider);
  }
  shell.settings = settings;
}
