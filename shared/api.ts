import type { AiRun } from "./ai-activity.ts";
import type { AiCli, ClaudeLinkView, CliModelList, TerminalAsked, WaitingTerminal } from "./ai-clients.ts";
import type {
  AnalysisAuthor,
  AnalysisPage,
  ChartShot,
  FeedQuery,
  PairCounts,
  SharedAnalysis,
  ShareRequest,
} from "./analyses.ts";
import type { AlertLogRecord } from "./app-alerts.ts";
import type { ChannelKey } from "./channels.ts";
import type {
  AiProviderForm,
  AiProviderView,
  ChatSettingsView,
  ChatStreamEvent,
  ConversationSummary,
  ConversationView,
  KeyStatus,
  ModelList,
} from "./chat.ts";
import type { TeamBoardData, TeamSessionLog, WatchBoardData } from "./desks.ts";
import type { ChartSnapRequest, PageRect, ShareImagesRequest } from "./files.ts";
import type { JournalTags } from "./journal.ts";
import type { Mt5ConfigView, Mt5Patch, Mt5Restarted } from "./mt5.ts";
import type {
  BundleProgress,
  ClickNote,
  ConfirmResult,
  DrawingsChange,
  NotMeant,
  SentOrder,
  SlipOffer,
  WaitingClick,
} from "./orders.ts";
import type { PinConfig, PinResult, PinView } from "./pin.ts";
import type { Reason } from "./refusals/wording.ts";
import type { IpcResult } from "./result.ts";
import type { AccountRisk, RiskLimits, RiskOverride } from "./risk.ts";
import type { EditableSettings, Language, SettingsView } from "./settings.ts";
import type { AccountSummary, AppStatus, QuoteEvent, QuoteWatchResult, UnseenAlert } from "./status.ts";
import type { TelegramStatus, TelegramStoreStatus } from "./telegram.ts";
import type { AiActor } from "./ui-control.ts";
import type { UpdateState } from "./update.ts";

type Answer<T> = Promise<IpcResult<T>>;
/** Takes the listener, answers the function that removes exactly it. */
type Push<Values extends unknown[]> = (listener: (...values: Values) => void) => () => void;

export interface AccountPatch {
  alias?: string | null;
  color?: number;
}

/** Everything that the window can ask of the main process; the page finds it as the global `zuv`. */
export interface WindowApi {
  /** Read once while the page loads. */
  readonly lang: Language;

  getStatus(): Promise<AppStatus>;
  onStatus: Push<[AppStatus]>;
  accountSummary(): Answer<AccountSummary>;
  getSettings(): Promise<SettingsView>;
  saveSettings(patch: Partial<EditableSettings>, actor?: AiActor): Answer<SettingsView>;
  /** After every save, whoever made it. */
  onSettings: Push<[SettingsView]>;
  relaunch(): Promise<void>;
  /** `unasked`: the user didn't call for this screen, so it never takes them from what they are doing. */
  onNavigate: Push<[route: string, unasked?: "unasked", account?: string]>;

  /** The data folder's copy of what the window remembers. */
  keptTexts(): Answer<Record<string, string>>;
  /** Succeeds when the changes are on the disk; null takes a text away. */
  keepTexts(changes: Record<string, string | null>): Answer<true>;

  /** Without `actor` the call is the user's. */
  tool(name: string, args?: Record<string, unknown>, actor?: AiActor): Answer<unknown>;

  pinState(): Promise<PinView>;
  onPin: Push<[PinView]>;
  pinUnlock(pin: string): Promise<PinResult>;
  pinConfirm(pin: string): Promise<PinResult>;
  pinBio(): Promise<{ ok: boolean }>;
  pinLockNow(): Promise<void>;
  pinActive(): void;
  pinSet(pin: string, current?: string): Promise<PinResult>;
  pinDisable(pin?: string): Promise<PinResult>;
  pinConfig(patch: Partial<Omit<PinConfig, "ask">> & { ask?: Partial<PinConfig["ask"]> }): Promise<PinResult>;
  pinShowFile(): Promise<void>;

  chatList(): Promise<ConversationSummary[]>;
  chatCreate(): Promise<ConversationSummary>;
  chatDelete(id: number): Promise<void>;
  chatRename(id: number, title: string): Promise<void>;
  chatDeleteAll(): Promise<void>;
  chatLoad(id: number): Promise<ConversationView>;
  chatSend(id: number, text: string): Answer<true>;
  chatStop(id: number): Promise<void>;
  onChat: Push<[ChatStreamEvent]>;
  chatSettings(): Promise<ChatSettingsView>;
  saveChatSettings(patch: Partial<ChatSettingsView>): Answer<ChatSettingsView>;
  chatModels(refresh?: boolean): Promise<ModelList>;
  keyStatus(): Promise<KeyStatus>;
  keySave(key: string): Answer<KeyStatus>;
  keyRemove(): Promise<KeyStatus>;
  aiProvider(): Promise<AiProviderView>;
  aiProviderSave(form: AiProviderForm): Answer<AiProviderView>;
  aiProviderOff(forget?: boolean): Promise<AiProviderView>;

  telegramStatus(): Promise<TelegramStatus>;
  telegramSave(token: string, chatId: string): Answer<TelegramStoreStatus>;
  telegramRemove(): Promise<TelegramStoreStatus>;
  telegramSend(text: string, account?: string | null): Answer<unknown>;

  alertsUnseen(): Promise<UnseenAlert[]>;
  alertsSeen(): Promise<void>;
  /** The user has taken note of these orders, which a broker has dropped. */
  droppedSeen(tickets: number[]): Promise<void>;
  /** What became of a quick order whose answer was lost, if that is known by now. */
  unsureKnown(token: string): Promise<IpcResult<ConfirmResult> | undefined>;
  onAlertsUnseen: Push<[UnseenAlert[]]>;
  onAlertRequest: Push<[number, Record<string, unknown>]>;
  onChartRequest: Push<[number, Record<string, unknown>]>;
  /** From now on the page hears these requests. */
  hearsRequests(): void;
  /** For another language: only the main process can give it to a page, while that loads. */
  loadAnew(): void;
  alertReply(id: number, reply: IpcResult): void;

  quoteWatch(symbol: string | null): Promise<QuoteWatchResult>;
  onQuote: Push<[QuoteEvent]>;
  onDrawingsChanged: Push<[DrawingsChange]>;
  onWatchlistsChanged: Push<[]>;
  /** A preference, a strategy or a note that AIs read. */
  onContextChanged: Push<[]>;
  onSlip: Push<[SlipOffer]>;
  /** What was offered before the page was loaded. */
  slipWaiting(): Promise<SlipOffer[]>;
  /** The user's no: the token can't be confirmed any more. Answers whether an AI has sent the order off already. */
  slipDecline(token: string, how?: NotMeant): Promise<boolean>;
  slipClosed(token: string): void;
  slipAside(token: string): void;
  /** The user has put away a slip, or a note, that told what became of its order. */
  slipRead(token: string): void;
  /** It stands in sight. To be told every second, for as long as that lasts. */
  slipShown(token: string): void;
  /** The user's no to what a press of this AI was to open of these symbols, or to close (`closes`), and that still waited here. */
  declinedToAi(by: AiActor, symbols: readonly string[], closes?: readonly number[]): void;
  /** What the user has confirmed has to wait for what was sent before it. */
  onSlipWaits: Push<[token: string]>;
  /** An AI has confirmed an order itself, or the turn has come of what waited: it leaves now. */
  onSlipLeaves: Push<[token: string]>;
  /** An AI client confirmed the offered order itself, or it is known now what became of one whose answer was lost. */
  onSlipAnswered: Push<[token: string, answer: IpcResult<ConfirmResult>]>;
  /** The new orders that the AI whose order is offered has sent meanwhile. */
  onSlipAlsoSent: Push<[token: string, orders: readonly SentOrder[]]>;
  onBundleProgress: Push<[BundleProgress]>;

  /** The user wants these waiting conditional orders of AIs, whatever they have written or cancelled up to now. */
  keepConditionals(ids: readonly number[]): Answer<true>;

  teamBoard(): Answer<TeamBoardData>;
  teamSessions(caseId: number): Answer<TeamSessionLog[]>;
  onTeamChanged: Push<[]>;
  watchBoard(): Answer<WatchBoardData>;
  watchRunNow(id: number): Answer<true>;
  watchModels(refresh?: boolean): Promise<CliModelList>;
  watchLiftQuota(): Answer<true>;
  watchRate(id: number, rating: "good" | "bad" | null, options?: { note?: string; rule?: string }): Answer<true>;
  watchLearn(id: number, options: { corrections?: string[]; tell_results?: boolean }): Answer<true>;
  watchBrief(id: number): Answer<string>;
  onWatchChanged: Push<[]>;
  aiActivity(): Answer<AiRun[]>;
  onAiActivity: Push<[AiRun[]]>;

  termOpen(cols: number, rows: number): Answer<{ id: number; workspace: string }>;
  termWrite(id: number, data: string): void;
  termResize(id: number, cols: number, rows: number): void;
  termClose(id: number): Promise<void>;
  termAgents(fresh?: boolean): Answer<Record<AiCli, boolean>>;
  termStart(id: number, agent: AiCli, prompt?: string): Answer<true>;
  /** Types a request for the AI program of a session, if that still runs. */
  termAsk(id: number, prompt: string): Answer<TerminalAsked>;
  /** The tab has worked in this many characters of the output. A session that gets far ahead of its tab is paused. */
  termTaken(id: number, length: number): void;
  termWaiting(): Answer<WaitingTerminal[]>;
  termAdopt(id: number): Answer<string | null>;
  /** The session in which an AI was last given this scheduled task. */
  termOfTask(task: number): Answer<number | null>;
  onTermLaunch: Push<[number, AiCli]>;
  onTermData: Push<[number, string]>;
  onTermExit: Push<[number, number]>;
  onTermIdle: Push<[number]>;

  mt5Restart(): Answer<Mt5Restarted>;
  mt5Config(): Answer<Mt5ConfigView>;
  mt5ConfigApply(patch: Mt5Patch): Answer<Mt5Restarted>;
  claudeStatus(): Promise<ClaudeLinkView>;
  claudeConnect(): Answer<ClaudeLinkView>;
  claudeDisconnect(): Answer<ClaudeLinkView>;
  claudeOpenConfig(): Answer<true>;

  openReport(path: string): Answer<true>;
  openReportsFolder(): Answer<true>;
  openEaFolder(): Answer<true>;
  openSetupGuide(): Answer<true>;
  copyText(text: string): Promise<void>;
  analyticPdf(label: string): Answer<string>;
  chartSnap(request: ChartSnapRequest): Answer<{ saved: boolean; file?: string }>;
  shareImages(request: ShareImagesRequest): Answer<{ done: boolean; files?: string[] }>;

  analysisCapture(rect: PageRect): Answer<ChartShot>;
  analysisImage(mode: "copy" | "save", name?: string): Answer<{ saved: boolean; file?: string }>;
  analysisMe(account: string): Answer<AnalysisAuthor>;
  analysisSetName(account: string, name: string): Answer<AnalysisAuthor>;
  analysisCreate(account: string, input: ShareRequest): Answer<SharedAnalysis>;
  analysisFeed(account: string, query: FeedQuery): Answer<AnalysisPage>;
  analysisMine(account: string, before?: string): Answer<AnalysisPage>;
  analysisPairs(): Answer<PairCounts>;
  analysisOne(account: string, id: string): Answer<SharedAnalysis>;
  analysisDelete(account: string, id: string): Answer<true>;
  analysisReport(account: string, id: string): Answer<true>;
  analysisPicture(path: string): Promise<string | null>;
  analysisOpen(link: string): Promise<void>;

  updateGet(): Promise<UpdateState>;
  updateCheck(): Promise<UpdateState>;
  updateOpen(): Answer<true>;
  onUpdate: Push<[UpdateState]>;

  accountSetActive(key: string): Answer<true>;
  /** Tells whether the window shows all accounts together. */
  accountsAllShown(shown: boolean): Answer<true>;
  accountUpdate(key: string, patch: AccountPatch): Answer<true>;
  accountForget(key: string): Answer<true>;
  journalTags(): Answer<JournalTags[]>;
  riskGet(): Answer<RiskLimits>;
  riskSave(limits: RiskLimits): Answer<RiskLimits>;
  riskAccountGet(key: string): Answer<AccountRisk>;
  riskAccountSave(key: string, own: RiskOverride | null): Answer<AccountRisk>;
  /** The positions that a press is to close; none once that is through. */
  closing(account: string, press: string, tickets: readonly number[]): void;
  /**
   * If the page or the program ends now, the next one tells of these quick clicks: the first has had its turn since `since`,
   * the others wait for theirs. Of those that are known not to have been sent, none has.
   */
  clicksWait(account: string, note: ClickNote, clicks: readonly WaitingClick[], since?: number): void;
  /** Somebody closes or cancels these on the account, in this program or in MT5, or all positions there. */
  onEnding: Push<[account: string, tickets?: readonly number[]]>;
  /** An order that no slip shows was refused: the account's events keep why. */
  orderRefused(account: string, symbol: string, why: readonly Reason[], ai?: AiActor): void;
  /** One of the window's own alerts has fired: the account's events keep it, and an AI that waits for it is told. */
  alertFired(account: string, fired: AlertLogRecord): void;
  /**
   * Shows a notice on the desktop, unless its user wants none. A click leads to the screen, on the account that it is about.
   * One with the same tag takes its place.
   */
  desktopNote(note: { title: string; body: string; route: string; account?: string; tag?: string }): void;
  /** Whether an expert has yet to hear of a change of the alerts that it keeps, too. */
  alertsOwed(owed: boolean): void;
}

/** A call that may have an answer, a message without one, or a subscription. */
export type ApiKind = "request" | "message" | "push";

/** How each function of the window api travels. */
export const API_TABLE = {
  getStatus: ["request", "statusGet"],
  onStatus: ["push", "statusChanged"],
  accountSummary: ["request", "accountSummary"],
  getSettings: ["request", "settingsGet"],
  saveSettings: ["request", "settingsSave"],
  onSettings: ["push", "settingsChanged"],
  relaunch: ["request", "appRelaunch"],
  onNavigate: ["push", "appNavigate"],
  keptTexts: ["request", "textsGet"],
  keepTexts: ["request", "textsKeep"],
  tool: ["request", "toolCall"],
  pinState: ["request", "pinState"],
  onPin: ["push", "pinChanged"],
  pinUnlock: ["request", "pinUnlock"],
  pinConfirm: ["request", "pinConfirm"],
  pinBio: ["request", "pinBio"],
  pinLockNow: ["request", "pinLock"],
  pinActive: ["message", "pinActive"],
  pinSet: ["request", "pinSet"],
  pinDisable: ["request", "pinDisable"],
  pinConfig: ["request", "pinConfig"],
  pinShowFile: ["request", "pinShowFile"],
  chatList: ["request", "chatList"],
  chatCreate: ["request", "chatCreate"],
  chatDelete: ["request", "chatDelete"],
  chatRename: ["request", "chatRename"],
  chatDeleteAll: ["request", "chatDeleteAll"],
  chatLoad: ["request", "chatLoad"],
  chatSend: ["request", "chatSend"],
  chatStop: ["request", "chatStop"],
  onChat: ["push", "chatEvent"],
  chatSettings: ["request", "chatSettings"],
  saveChatSettings: ["request", "chatSettingsSave"],
  chatModels: ["request", "chatModels"],
  keyStatus: ["request", "keyStatus"],
  keySave: ["request", "keySave"],
  keyRemove: ["request", "keyRemove"],
  aiProvider: ["request", "providerGet"],
  aiProviderSave: ["request", "providerSave"],
  aiProviderOff: ["request", "providerOff"],
  telegramStatus: ["request", "telegramStatus"],
  telegramSave: ["request", "telegramSave"],
  telegramRemove: ["request", "telegramRemove"],
  telegramSend: ["request", "telegramSend"],
  alertsUnseen: ["request", "alertsUnseen"],
  alertsSeen: ["request", "alertsSeen"],
  droppedSeen: ["request", "droppedSeen"],
  unsureKnown: ["request", "unsureKnown"],
  onAlertsUnseen: ["push", "alertsUnseen"],
  onAlertRequest: ["push", "alertsRequest"],
  onChartRequest: ["push", "chartRequest"],
  hearsRequests: ["message", "hearsRequests"],
  loadAnew: ["message", "loadAnew"],
  alertReply: ["message", "alertsReply"],
  quoteWatch: ["request", "quoteWatch"],
  onQuote: ["push", "quoteTick"],
  onDrawingsChanged: ["push", "drawingsChanged"],
  onWatchlistsChanged: ["push", "watchlistsChanged"],
  onContextChanged: ["push", "contextChanged"],
  onSlip: ["push", "slipShow"],
  slipWaiting: ["request", "slipWaiting"],
  slipDecline: ["request", "slipDecline"],
  slipClosed: ["message", "slipClosed"],
  slipAside: ["message", "slipAside"],
  slipRead: ["message", "slipRead"],
  slipShown: ["message", "slipShown"],
  declinedToAi: ["message", "declinedToAi"],
  onSlipWaits: ["push", "slipWaits"],
  onSlipLeaves: ["push", "slipLeaves"],
  onSlipAnswered: ["push", "slipAnswered"],
  onSlipAlsoSent: ["push", "slipAlsoSent"],
  onBundleProgress: ["push", "bundleProgress"],
  keepConditionals: ["request", "keepConditionals"],
  teamBoard: ["request", "teamBoard"],
  teamSessions: ["request", "teamSessions"],
  onTeamChanged: ["push", "teamChanged"],
  watchBoard: ["request", "watchBoard"],
  watchRunNow: ["request", "watchRunNow"],
  watchModels: ["request", "watchModels"],
  watchLiftQuota: ["request", "watchLiftQuota"],
  watchRate: ["request", "watchRate"],
  watchLearn: ["request", "watchLearn"],
  watchBrief: ["request", "watchBrief"],
  onWatchChanged: ["push", "watchChanged"],
  aiActivity: ["request", "aiActivity"],
  onAiActivity: ["push", "aiActivityPush"],
  termOpen: ["request", "termOpen"],
  termWrite: ["message", "termWrite"],
  termResize: ["message", "termResize"],
  termClose: ["request", "termClose"],
  termAgents: ["request", "termAgents"],
  termStart: ["request", "termStart"],
  termAsk: ["request", "termAsk"],
  termTaken: ["message", "termTaken"],
  termWaiting: ["request", "termWaiting"],
  termAdopt: ["request", "termAdopt"],
  termOfTask: ["request", "termOfTask"],
  onTermLaunch: ["push", "termLaunch"],
  onTermData: ["push", "termData"],
  onTermExit: ["push", "termExit"],
  onTermIdle: ["push", "termIdle"],
  mt5Restart: ["request", "mt5Restart"],
  mt5Config: ["request", "mt5Config"],
  mt5ConfigApply: ["request", "mt5ConfigApply"],
  claudeStatus: ["request", "claudeStatus"],
  claudeConnect: ["request", "claudeConnect"],
  claudeDisconnect: ["request", "claudeDisconnect"],
  claudeOpenConfig: ["request", "claudeOpenConfig"],
  openReport: ["request", "reportOpen"],
  openReportsFolder: ["request", "reportOpenFolder"],
  openEaFolder: ["request", "eaOpenFolder"],
  openSetupGuide: ["request", "guideOpen"],
  copyText: ["request", "textCopy"],
  analyticPdf: ["request", "analyticPdf"],
  chartSnap: ["request", "chartSnap"],
  shareImages: ["request", "shareImages"],
  analysisCapture: ["request", "analysisCapture"],
  analysisImage: ["request", "analysisImage"],
  analysisMe: ["request", "analysisMe"],
  analysisSetName: ["request", "analysisSetName"],
  analysisCreate: ["request", "analysisCreate"],
  analysisFeed: ["request", "analysisFeed"],
  analysisMine: ["request", "analysisMine"],
  analysisPairs: ["request", "analysisPairs"],
  analysisOne: ["request", "analysisOne"],
  analysisDelete: ["request", "analysisDelete"],
  analysisReport: ["request", "analysisReport"],
  analysisPicture: ["request", "analysisPicture"],
  analysisOpen: ["request", "analysisOpen"],
  updateGet: ["request", "updateGet"],
  updateCheck: ["request", "updateCheck"],
  updateOpen: ["request", "updateOpen"],
  onUpdate: ["push", "updateChanged"],
  accountSetActive: ["request", "accountActive"],
  accountsAllShown: ["request", "accountsAllShown"],
  accountUpdate: ["request", "accountUpdate"],
  accountForget: ["request", "accountForget"],
  journalTags: ["request", "journalTags"],
  riskGet: ["request", "riskGet"],
  riskSave: ["request", "riskSave"],
  riskAccountGet: ["request", "riskAccountGet"],
  riskAccountSave: ["request", "riskAccountSave"],
  closing: ["message", "closing"],
  clicksWait: ["message", "clicksWait"],
  onEnding: ["push", "ending"],
  orderRefused: ["message", "orderRefused"],
  alertFired: ["message", "alertFired"],
  desktopNote: ["message", "desktopNote"],
  alertsOwed: ["message", "alertsOwed"],
} as const satisfies Record<Exclude<keyof WindowApi, "lang">, readonly [ApiKind, ChannelKey]>;

/** Functions whose first argument goes out as true only when it is exactly true. */
export const API_FLAGS = [
  "aiProviderOff",
  "termAgents",
  "watchModels",
  "chatModels",
] as const satisfies readonly (keyof WindowApi)[];
