import type { UiPermissionKind } from "./settings.ts";

/** What each permission lets an AI do, in the words of a refusal. */
export const KIND_WORDS: Record<UiPermissionKind, string> = {
  look: "change how the app looks or sounds",
  chart: "change the chart",
  drawing: "delete the user's chart drawings",
  watchlist: "change watchlists",
  alert: "create or change alerts",
  journal: "write or delete journal notes",
  export: "export files",
  language: "change the language",
  scheduled: "operate the app from a scheduled task",
  order: "use the order buttons",
  position: "close positions or change their SL/TP by clicking",
  risk: "change the risk limits",
  terminalInput: "type into the Terminal or start an AI in it",
};

export const neverText = (words: string): string =>
  `the user does not let AI ${words} (Settings > AI > Kendali aplikasi oleh AI). Tell them how to do it themselves.`;
