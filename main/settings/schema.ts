import { z } from "zod";
import { MODEL_OK } from "../../shared/ai-clients.ts";
import { MAX_PROVIDER_PRICE, MODEL_ID, PERMS_DEFAULT, PROVIDER_MODEL, PROVIDER_URL } from "../../shared/ai-presets.ts";
import { type AiProvider, MAX_DAILY_USD, MAX_MONTHLY_USD } from "../../shared/chat.ts";
import { FIRST_SETTINGS } from "../../shared/defaults.ts";
import { LANGUAGES } from "../../shared/i18n/t.ts";
import { type Language, MAX_ACCOUNTS, TEAM_DEFAULT, THEMES } from "../../shared/settings.ts";
import { DEFAULT_MODEL } from "../providers/prices.ts";

const whole = (min: number, max: number) => z.int().min(min).max(max);
const between = (min: number, max: number) => z.number().min(min).max(max);

const providerModel = z.string().refine((name) => name === "" || PROVIDER_MODEL.test(name), "bad model");

export const AI_PROVIDER_DEFAULT: AiProvider = {
  kind: "anthropic",
  preset: "qwen-payg",
  baseURL: "",
  model: "",
  fastModel: "",
  priceIn: 0,
  priceOut: 0,
  chatUse: "main",
  protocol: "anthropic",
  tools: "all",
};

export const AI_PROVIDER = z
  .object({
    kind: z.enum(["anthropic", "custom"]),
    preset: z.string().max(40),
    baseURL: z
      .string()
      .max(300)
      .refine((url) => url === "" || PROVIDER_URL.test(url), "bad url"),
    model: providerModel,
    fastModel: providerModel,
    priceIn: between(0, MAX_PROVIDER_PRICE),
    priceOut: between(0, MAX_PROVIDER_PRICE),
    chatUse: z.enum(["main", "fast"]),
    protocol: z.enum(["anthropic", "openai"]).default("anthropic"),
    tools: z.enum(["all", "core"]).default("all"),
  })
  .refine(({ kind, baseURL, model }) => kind === "anthropic" || (baseURL && model), "custom needs url and model");

const roleModel = z.string().regex(MODEL_OK).optional();

const team = z.strictObject({
  mode: z.enum(["auto", "advisor"]),
  challenger: z.boolean(),
  preset: z.enum(["hemat", "seimbang", "teliti"]),
  models: z.strictObject({
    analyst: roleModel,
    challenger: roleModel,
    risk: roleModel,
    guard: roleModel,
    reviewer: roleModel,
  }),
  maxRunning: whole(1, 10),
  approvalMinutes: whole(1, 240).default(TEAM_DEFAULT.approvalMinutes),
  dailyCases: whole(0, 200).default(TEAM_DEFAULT.dailyCases),
  dailyCalls: whole(0, 100_000).default(TEAM_DEFAULT.dailyCalls),
  sendAccounts: z.array(z.string().min(1).max(200)).max(50),
});

const uiControl = z.enum(["off", "view", "guide", "act"]);
const permission = z.enum(["auto", "ask", "never"]);

const uiPermissions = z.object({
  look: permission.default(PERMS_DEFAULT.look),
  chart: permission.default(PERMS_DEFAULT.chart),
  drawing: permission.default(PERMS_DEFAULT.drawing),
  watchlist: permission.default(PERMS_DEFAULT.watchlist),
  alert: permission.default(PERMS_DEFAULT.alert),
  journal: permission.default(PERMS_DEFAULT.journal),
  export: permission.default(PERMS_DEFAULT.export),
  language: permission.default(PERMS_DEFAULT.language),
  scheduled: permission.default(PERMS_DEFAULT.scheduled),
  stepsPerSession: whole(0, 5000).default(PERMS_DEFAULT.stepsPerSession),
  order: permission.default(PERMS_DEFAULT.order),
  position: permission.default(PERMS_DEFAULT.position),
  risk: permission.default(PERMS_DEFAULT.risk),
  terminalInput: permission.default(PERMS_DEFAULT.terminalInput),
  stepsPerMinute: whole(0, 600).default(PERMS_DEFAULT.stepsPerMinute),
});

/** What a press does without a question. */
const quickChoices = z.object({
  oneClick: z.boolean().default(false),
  quickBeast: z.boolean().default(FIRST_SETTINGS.quickBeast),
  beastSeen: z.boolean().default(false),
  instantClose: z.boolean().default(FIRST_SETTINGS.instantClose),
  instantCloseAll: z.boolean().default(FIRST_SETTINGS.instantCloseAll),
  instantCloseEvery: z.boolean().default(FIRST_SETTINGS.instantCloseEvery),
});
const { shape: quick } = quickChoices;

const floatLevel = z.number().positive().max(100);

/** What a first start speaks: the language switch lies too deep for who can't read the way to it. */
export const languageFor = (locale: string): Language => (new Intl.Locale(locale).language === "id" ? "id" : "en");

/** What is spoken without settings: the window's last language, or else the computer's. */
export const usualLanguage = (last?: string): Language =>
  LANGUAGES.find(({ value }) => value === last)?.value ?? languageFor(Intl.DateTimeFormat().resolvedOptions().locale);

/** settings.json, in the order in which its keys are written. */
export const schema = z.object({
  bridgePort: whole(1024, 65_535).default(FIRST_SETTINGS.bridgePort),
  bridgeTimeoutMs: z.int().positive().default(5000),
  /** The expert's own number, which experts before 1.16 need to tell this program's entries from others. */
  magicNumber: z.int().positive().default(999_001),
  orderMagicMode: z.enum(["ea", "static", "empty", "dynamic"]).default("ea"),
  orderMagicValue: whole(1, 2_147_483_647).default(999_001),
  floatLevels: z
    .tuple([floatLevel, floatLevel, floatLevel])
    .refine(([medium, high, highest]) => medium < high && high < highest, "floatLevels must rise")
    .default(FIRST_SETTINGS.floatLevels),
  dryRun: z.boolean().default(FIRST_SETTINGS.dryRun),
  usdIdrRate: z.number().min(0).default(0),
  /** Empty: a folder of the program's own among the user's documents. */
  reportsDir: z.string().default(""),
  chatEffort: z.enum(["medium", "high"]).default("medium"),
  chatDailyLimitUsd: between(0, MAX_DAILY_USD).default(0),
  chatMonthlyLimitUsd: between(0, MAX_MONTHLY_USD).default(0),
  chatModel: z.string().regex(MODEL_ID).default(DEFAULT_MODEL),
  chatHistoryTurns: whole(0, 200).default(20),
  aiProvider: AI_PROVIDER.default(AI_PROVIDER_DEFAULT),
  notifications: z.boolean().default(true),
  /** Who switched them last: "user" or an AI's source; empty for nobody yet. */
  notificationsBy: z.string().max(20).default(""),
  /** The user disconnected Claude Desktop, which may still run with its old configuration. */
  claudeShutOut: z.boolean().default(false),
  updateSource: z.string().max(1000).default(""),
  /** 0: the expert pushes every tick. */
  priceRefreshMs: z.union([z.literal(1000), z.literal(500), z.literal(250), z.literal(0)]).default(1000),
  oneClick: quick.oneClick,
  quickBeast: quick.quickBeast,
  beastLimit: whole(1, 1000).default(FIRST_SETTINGS.beastLimit),
  beastAgeSec: whole(1, 120).default(FIRST_SETTINGS.beastAgeSec),
  beastSeen: quick.beastSeen,
  instantClose: quick.instantClose,
  instantCloseAll: quick.instantCloseAll,
  instantCloseEvery: quick.instantCloseEvery,
  /** The account on which the quick choices above were made; empty before any was active. */
  quickAccount: z.string().max(200).default(""),
  /** Those of the other accounts. */
  quickElsewhere: z.record(z.string(), quickChoices).default({}),
  terminalOrders: z.enum(["auto", "slip"]).default(FIRST_SETTINGS.terminalOrders),
  closeSound: z.boolean().default(FIRST_SETTINGS.closeSound),
  keepAwake: z.boolean().default(true),
  watchParallel: whole(1, 50).default(FIRST_SETTINGS.watchParallel),
  watchSizeMode: z.enum(["lot", "risk"]).default("lot"),
  watchSizeLot: between(0.01, 100).default(0.01),
  watchSizePercent: between(0.01, 99).default(1),
  aiUiControl: z.object({ terminal: uiControl, chat: uiControl, mcp: uiControl }).default(FIRST_SETTINGS.aiUiControl),
  aiUiPermissions: uiPermissions.prefault({}),
  aiCursor: z.enum(["full", "fast", "off"]).default("full"),
  theme: z.enum(THEMES).default("light"),
  language: z.enum(["id", "en"]).default(() => usualLanguage()),
  onboardingDone: z.boolean().default(false),
  maxAccounts: whole(1, MAX_ACCOUNTS).default(FIRST_SETTINGS.maxAccounts),
  team: team.default(TEAM_DEFAULT),
  /** "server:login"; empty for the first that connects. */
  activeAccount: z.string().max(200).default(""),
  /** Another than the active one until the user has accepted that. */
  chosenAccount: z.string().max(200).optional(),
  trayShowPl: z.boolean().default(false),
});
export type AppSettings = z.infer<typeof schema>;

const { shape: open } = schema.omit({
  bridgePort: true,
  bridgeTimeoutMs: true,
  magicNumber: true,
  aiProvider: true,
  activeAccount: true,
  chosenAccount: true,
  quickElsewhere: true,
  notificationsBy: true,
  claudeShutOut: true,
  trayShowPl: true,
});
export type SettingsPatch = { [Key in keyof typeof open]?: AppSettings[Key] };

/** What the window may change. A key that a patch leaves out stays as it is, so none has its default here. */
export const editableSchema = z.strictObject({
  ...Object.fromEntries(Object.entries(open).map(([key, field]) => [key, field.unwrap().optional()])),
  usdIdrRate: between(0, 1_000_000).optional(),
  reportsDir: z.string().max(1000).optional(),
}) as unknown as z.ZodType<SettingsPatch>;
