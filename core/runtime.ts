import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { AlertRequest, EaAlertNews } from "../shared/app-alerts.ts";
import type { BundleProgress, SentOrder } from "../shared/orders.ts";
import type { Reason } from "../shared/refusals/wording.ts";
import type { RiskLimits } from "../shared/risk.ts";
import type { TeamSettings } from "../shared/settings.ts";
import type { AiPause, ExecutionMode } from "../shared/status.ts";
import type { AccountBook } from "./accounts/book.ts";
import type { TradingAccount } from "./accounts/trading-account.ts";
import type { RemovedConditionals } from "./automation/records.ts";
import type { AutomationStore } from "./automation/store.ts";
import type { BridgeServer } from "./bridge/server.ts";
import type { Question, Rules } from "./call/may.ts";
import type { AppConfig } from "./config.ts";
import type { UnknownDeskOrders } from "./desks/older-copy.ts";
import type { AiPauseFile, PausedBy } from "./risk/ai-pause.ts";
import type { CutChanges, CutGrid, CutOrder } from "./risk/bundles/cut-grids.ts";
import type { ConfirmResult } from "./risk/confirm.ts";
import type { CutBracket } from "./risk/cut-brackets.ts";
import type { CutCloses } from "./risk/cut-closes.ts";
import type { CutRequest } from "./risk/cut-requests.ts";
import type { TradeGuard } from "./risk/guard.ts";
import type { RiskFile } from "./risk/limits.ts";
import type { LostRules } from "./risk/lost-rules.ts";
import type { OrderMagic } from "./risk/magic.ts";
import type { Outcome } from "./risk/outcome.ts";
import type { ShownLots } from "./risk/recheck.ts";
import type { AuditLog } from "./store/audit.ts";
import type { ContextStore } from "./store/context/store.ts";
import type { DrawingChange, DrawingStore } from "./store/drawings.ts";
import type { EquityLog } from "./store/equity.ts";
import type { EventStore } from "./store/events.ts";
import type { Journal } from "./store/journal.ts";
import type { PlanStore } from "./store/plans.ts";
import type { RoutineStore } from "./store/routines.ts";
import type { ScriptStore } from "./store/scripts.ts";
import type { WaitingOrders } from "./store/waiting-orders.ts";
import type { WatchlistStore } from "./store/watchlists.ts";
import type { TeamDesk } from "./team/desk.ts";
import type { TeamStore } from "./team/store.ts";
import type { AlertTrigger } from "./tools/chart/alert-triggers.ts";
import type { AnyTool, EndedWork, LeftWork, Subject } from "./tools/tool.ts";
import type { WatchDesk } from "./watch/desk.ts";
import type { TeamHandOver } from "./watch/hand-over.ts";
import type { WatchEvent } from "./watch/job.ts";
import type { WatchStore } from "./watch/store/store.ts";

/** An operation of the window or the desktop: its name in `op`, and the fields of that operation. */
export type AppRequest = { op: string; [field: string]: unknown };

/** A tool call that is about to run. */
export interface ToolRequest {
  tool: AnyTool;
  /** Empty for a tool that is about no account. */
  account: string;
  args: Record<string, unknown>;
  /** What it leaves to others, takes away or is about. */
  work: (Subject & Partial<Pick<LeftWork, "for" | "schedule" | "held"> & Pick<EndedWork, "by">>) | undefined;
  /** What must be known before a yes to a new order: it adds to something, or goes against it. */
  beside?: readonly Reason[];
  /** The name of the account that this belongs to, where the user has several. */
  whose: string | undefined;
  /** What the user must allow first. */
  ask: Question | undefined;
}

/** What the core needs of the program around it. */
export interface RuntimeHooks {
  log: (...words: string[]) => void;
  /** Read at each greeting of an expert. */
  maxAccounts: () => number;
  /** The active account when the program last ran, and the one that the user had chosen, if that was another. */
  activeAccount?: string;
  chosenAccount?: string;
  /** Another account is active, or the user has chosen one: both are to be kept for the next run. */
  onActiveChange: (active: string | undefined, chosen: string | undefined) => void;
  /** The pause has changed, or is on disk by now. */
  onAiPause: (pause: AiPause | undefined) => void;
  /** Writes those settings that hold and that the disk has refused. Fails while it still does. */
  catchUp: () => void;
  /** What decides over callers besides the pause of trading by AI, which is kept here. */
  rules: () => Omit<Rules, "pause" | "pausedIn">;
  onBundleProgress: (progress: BundleProgress) => void;
  /** An AI sends the order with this token by itself, right now. */
  onAiSends: (token: string) => void;
  /** What was confirmed in the window with this token has to wait for what was sent before it, or its turn has come. */
  onTurn: (token: string, hasCome: boolean) => void;
  /** Somebody closes or cancels these on the account, or all positions there. */
  onEnding: (account: string, tickets?: readonly number[]) => void;
  /** It is known now what became of the order with this token, whose answer was lost or left something open. */
  onLostKnown: (token: string, outcome: Outcome) => void;
  /** These new orders have gone out while the one with this token waits for an answer. */
  onAlsoSent: (token: string, orders: readonly SentOrder[]) => void;
  /** The program ended while it sent this grid. Answers once its user has been told. */
  onGridCut: (grid: CutGrid) => Promise<void>;
  /** The same for an entry with several targets. `look` tells how it stands by the time its user can read of it. */
  onBracketCut: (bracket: CutBracket, look: () => Promise<CutBracket>) => Promise<void>;
  /** The same for a single order. */
  onOrderCut: (order: CutOrder) => Promise<void>;
  /** The same for changes to several entries at once. */
  onChangesCut: (changes: CutChanges) => Promise<void>;
  /** The same for a single close, cancel or change that wasn't done; `isDue` until its user has seen to it themselves. */
  onRequestCut: (request: CutRequest, isDue?: () => Promise<boolean>) => Promise<void>;
  /** The program or the window's page ended before these positions were closed. */
  onClosesCut: (closes: CutCloses) => Promise<void>;
  /** What the program's end has cut short may have been done or not, and its terminal is away. */
  onOrdersUnsure: (account: string, why: readonly Reason[]) => Promise<void>;
  /** An expert has forgotten what it was to do by itself. */
  onRulesLost: (lost: LostRules) => Promise<void>;
  /** Conditional orders that waited in an expert were taken out of it, since no record of them is here. */
  onConditionalsRemoved: (removed: RemovedConditionals) => Promise<void>;
  /** The desks have sent orders that this data doesn't know, and orders by AI were paused for that. */
  onOlderData: (unknown: UnknownDeskOrders) => Promise<void>;
  /** Whether the user has logins and brokers hidden. */
  hidesNumbers: () => Promise<boolean>;
  /** Asks the user, and notes what is about to change. Fails when the user says no. */
  beforeTool: (request: ToolRequest) => Promise<void>;
  /** The user has said yes to this, and it was not done all the same. `isSure`: nothing of it was. */
  notDone: (request: ToolRequest, why: readonly Reason[], isSure: boolean) => void;
  /** What the user was asked about no longer goes on, whatever came of it. */
  askedOver: (request: ToolRequest) => void;
  /** Whether an AI in the terminal may still be at work on what this scheduled task gave it. */
  worksOnTask: (task: number) => boolean;
  /** That AI is to trade nothing more for it. `asks`: its user is asked whether it goes on, and until they answer it waits. */
  stopTask: (task: number, asks: boolean) => void;
  /** Without the next two there is no window, and the tools that need one say so. */
  app?: (request: AppRequest) => Promise<unknown>;
  appAlerts?: (request: AlertRequest) => Promise<unknown>;
  /** A window that is closed hears it once it opens. */
  onEaAlerts: (news: EaAlertNews) => void;
  onDrawingsChanged: (change: DrawingChange) => void;
  onWatchlistsChanged: (account: string) => void;
  onContextChanged: () => void;
  teamSettings: () => TeamSettings;
  /** Why no case may be opened now. */
  teamBlocked: () => string | undefined;
  /** Why the team's cases on this account run as simulations. */
  teamSendOff: (account: string) => string | undefined;
  /** What the firing of the user's alerts hangs on. */
  alertTriggers: () => Promise<AlertTrigger[]>;
  onTeamChanged: () => void;
  onWatchesChanged: () => void;
  onWatchEvent: (event: WatchEvent) => void;
  watchHandOver?: TeamHandOver;
  watchDeskMs?: number;
  automationMs?: number;
  waitingOrdersMs?: number;
  /** From a terminal's return until it is asked what happened meanwhile. */
  settledMs?: number;
  /** As a guard's. */
  lostMs?: number;
}

/** A server that takes tools, or what stands in front of one and may keep some away. */
export type ToolRegistry = Pick<McpServer, "registerTool" | "server">;

/** The trading core, for the life of the process. */
export interface Runtime {
  readonly cfg: AppConfig;
  readonly hooks: RuntimeHooks;
  log(...words: string[]): void;
  readonly startedAt: number;
  readonly bridge: BridgeServer;
  /** Every known account by its key, in the order in which they became known. */
  readonly accounts: ReadonlyMap<string, TradingAccount>;
  readonly book: AccountBook;
  /** The account that the present call is about. */
  account(): TradingAccount;

  readonly mode: ExecutionMode;
  canConfirm(token: string): boolean;
  /** It was confirmed, and what was confirmed before it goes first. */
  awaitsTurn(token: string): boolean;
  /** It was confirmed, and the answer to that is still awaited. */
  isUnderWay(token: string): boolean;
  /** What became of a preview, also one from before the program started; undefined while nobody has answered it. */
  outcomeOf(token: string): Outcome | undefined;
  /** The user's no to a preview, on whichever account it was made. */
  decline: TradeGuard["decline"];
  /** Confirms a preview on the account that it was made for, whatever account the call is about. */
  confirm(token: string, clicked?: number, shown?: ShownLots): Promise<ConfirmResult>;

  readonly audit: AuditLog;
  readonly events: EventStore;
  readonly automations: AutomationStore;
  readonly journal: Journal;
  readonly plans: PlanStore;
  readonly context: ContextStore;
  readonly watchlists: WatchlistStore;
  readonly drawings: DrawingStore;
  readonly routines: RoutineStore;
  readonly scripts: ScriptStore;
  readonly equityLog: EquityLog;
  readonly waitingOrders: WaitingOrders;
  readonly team: TeamStore;
  readonly teamDesk: TeamDesk;
  readonly watches: WatchStore;
  readonly watchDesk: WatchDesk;

  readonly active: string | undefined;
  /** The account that the user chose or had before. The active one is another while the program has switched by itself. */
  readonly chosen: string | undefined;
  setActive(account: string | undefined): void;
  /** The user has pressed something in the window: what they see there, the program no longer changes by itself. */
  noteUse(): void;
  /** Keeps the program from going back to the user's chosen account before this work on the screen has ended. */
  onSteadyScreen<T>(work: () => Promise<T>): Promise<T>;
  /** Whether the window shows all accounts together, and the user has chosen none since. */
  allShown: boolean;
  /** The known accounts whose terminals are connected, in the order in which those came. */
  online(): TradingAccount[];
  /** Stands in where no account is meant: whatever is asked of it fails as not connected. */
  readonly detached: TradingAccount;
  /** The account of this key, alias or login; without one, the active or only one. Throws when it can't be told. */
  resolve(reference?: string): TradingAccount;
  /** Goes on with the present call on this account. */
  withAccount<T>(account: string, fn: () => T): T;
  /** Removes an account and ends what waits or runs on it; its rows in the stores stay. */
  forget(account: string): boolean;

  riskFile(): RiskFile;
  saveDefaultLimits(value: unknown): RiskLimits;
  saveAccountLimits(account: string, value: unknown): RiskLimits;
  setDryRun(dryRun: boolean): void;
  /**
   * Tells the experts, which send conditional orders by themselves, what has just changed of the mode, the limits or the
   * rules. Answers the accounts whose experts it didn't reach, with the number of orders that wait there.
   */
  tellExperts(): Promise<{ account: string; orders: number }[]>;
  /** Settles when every expert has been told, or has had its time. */
  readonly expertsTold: Promise<unknown>;
  /** The mode for its user: it still is LIVE while an expert is being told of the simulation. */
  readonly toldMode: ExecutionMode;
  setOrderMagic(rule: OrderMagic): void;
  /** Rupiah a dollar where the terminal offers no such symbol; 0 for none. */
  usdIdrRate: number;
  readonly pauseFile: AiPauseFile;
  aiPause(): AiPause | undefined;
  /** The rules that decide who may do what; see `core/call/may.ts`. */
  rules(): Rules;
  /** Sets the pause, for the user or for these AIs, or lifts it. It holds at once: `pauseFile` tells whether it is saved. */
  setAiPause(paused: boolean, by?: PausedBy, reason?: string): AiPause | undefined;

  registerTools(server: ToolRegistry): void;
  /** Rejects when the port can't be had, and may then be called again. */
  start(): Promise<void>;
  stop(): Promise<void>;
}
