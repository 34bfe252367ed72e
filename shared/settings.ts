import type { TeamRole } from "./team.ts";

export type Language = "id" | "en";
/** The key under which the window remembers its language, for a start whose settings are damaged or lost. */
export const SPOKEN_LANGUAGE = "zuv.language";
export const THEMES = ["light", "dark", "system"] as const;
type Theme = (typeof THEMES)[number];
/** So many terminals can be connected at once; the user may allow fewer. */
export const MAX_ACCOUNTS = 10;
/** Whether a dollar can cost so many rupiah. */
export const isRupiahRate = (perUsd: number): boolean => perUsd >= 1_000 && perUsd <= 100_000;
export type OrderMagicMode = "ea" | "static" | "empty" | "dynamic";

/** The AI callers whose reach into the window the user sets apart. */
export const UI_SOURCES = ["terminal", "chat", "mcp"] as const;
export type UiSource = (typeof UI_SOURCES)[number];
export const uiSourceOf = (caller: string | undefined): UiSource | undefined =>
  UI_SOURCES.find((one) => one === caller);
export type UiControl = "off" | "view" | "guide" | "act";
export type UiPermission = "auto" | "ask" | "never";
export const UI_PERMISSION_KINDS = [
  "look",
  "chart",
  "drawing",
  "watchlist",
  "alert",
  "journal",
  "export",
  "language",
  "scheduled",
  "order",
  "position",
  "risk",
  "terminalInput",
] as const;
export type UiPermissionKind = (typeof UI_PERMISSION_KINDS)[number];
export const isPermissionKind = (kind: string): kind is UiPermissionKind =>
  UI_PERMISSION_KINDS.some((one) => one === kind);
/** 0 steps means no limit. */
export type UiPermissions = Record<UiPermissionKind, UiPermission> & {
  stepsPerMinute: number;
  stepsPerSession: number;
};

export interface TeamSettings {
  mode: "auto" | "advisor";
  challenger: boolean;
  preset: "hemat" | "seimbang" | "teliti";
  models: Partial<Record<TeamRole, string>>;
  maxRunning: number;
  approvalMinutes: number;
  dailyCases: number;
  dailyCalls: number;
  /** Real accounts on which the user lets the AI team send orders. */
  sendAccounts: string[];
}

export const TEAM_DEFAULT: TeamSettings = {
  mode: "auto",
  challenger: false,
  preset: "hemat",
  models: {},
  maxRunning: 3,
  approvalMinutes: 15,
  dailyCases: 0,
  dailyCalls: 0,
  sendAccounts: [],
};

/** The model of each role that has none of its own. */
export const TEAM_MODEL_PRESETS: Record<TeamSettings["preset"], Record<TeamRole, string>> = {
  hemat: { analyst: "haiku", challenger: "haiku", risk: "haiku", guard: "haiku", reviewer: "haiku" },
  seimbang: { analyst: "sonnet", challenger: "haiku", risk: "haiku", guard: "haiku", reviewer: "haiku" },
  teliti: { analyst: "opus", challenger: "sonnet", risk: "opus", guard: "sonnet", reviewer: "sonnet" },
};

/** What the window may change; the main process checks every value again. */
export interface EditableSettings {
  orderMagicMode: OrderMagicMode;
  orderMagicValue: number;
  floatLevels: [number, number, number];
  dryRun: boolean;
  usdIdrRate: number;
  reportsDir: string;
  notifications: boolean;
  updateSource: string;
  priceRefreshMs: number;
  oneClick: boolean;
  quickBeast: boolean;
  beastLimit: number;
  beastAgeSec: number;
  beastSeen: boolean;
  instantClose: boolean;
  instantCloseAll: boolean;
  instantCloseEvery: boolean;
  /** The account whose choices `oneClick`, `quickBeast`, `beastSeen` and the instant closes are; a save can't change it. */
  quickAccount: string;
  terminalOrders: "auto" | "slip";
  closeSound: boolean;
  keepAwake: boolean;
  watchParallel: number;
  watchSizeMode: "lot" | "risk";
  watchSizeLot: number;
  watchSizePercent: number;
  aiUiControl: Record<UiSource, UiControl>;
  aiUiPermissions: UiPermissions;
  aiCursor: "full" | "fast" | "off";
  theme: Theme;
  language: Language;
  onboardingDone: boolean;
  maxAccounts: number;
  team: TeamSettings;
}

/** What a press does without a question, as it was chosen on one account. */
type QuickChoices = Pick<
  EditableSettings,
  "oneClick" | "quickBeast" | "beastSeen" | "instantClose" | "instantCloseAll" | "instantCloseEvery"
>;

export interface SettingsView extends EditableSettings {
  /** What was chosen on the other accounts. */
  quickElsewhere: Record<string, QuickChoices>;
  /** Who switched the notices last: "user" or an AI's source; empty for nobody yet. */
  notificationsBy: string;
  updateDefault: string;
  eaFolder: string;
  bridgePort: number;
  magicNumber: number;
  restartPending: boolean;
  settingsFile: string;
}
