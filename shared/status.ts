import type { EaAlertWords } from "./alert-kinds.ts";

export type ExecutionMode = "DRY_RUN" | "LIVE";

/** An account's last known figures, for the time while its terminal is away. */
export interface AccountSnapshot {
  name: string;
  company: string;
  currency: string;
  leverage: number;
  balance: number;
  equity: number;
  floating: number;
  margin_level: number | null;
  positions: number;
  /** Those that wait at the broker; null in figures of an earlier version. */
  orders: number | null;
  margin_call_level: number | null;
  stop_out_mode: string | null;
  trade_mode: string | null;
  /** US dollars of one unit of the account's currency; null while no rate is known. */
  usd_per_unit: number | null;
  at: string;
}

export type AccountKind = "real" | "demo" | "contest";

/**
 * Only the terminal's word makes an account harmless. `demo` may be a guess from the server's name ("Industrial-Live"
 * holds "trial"): good for a label, never for letting an order go.
 */
export const mayBeReal = (account: { kind: AccountKind | null } | undefined): boolean =>
  account?.kind !== "demo" && account?.kind !== "contest";

export interface AccountView {
  key: string;
  login: string;
  server: string;
  alias: string | null;
  /** The alias, else the login; with its server where two brokers gave the same one. */
  label: string;
  color: number;
  kind: AccountKind | null;
  demo: boolean;
  online: boolean;
  /** The alerts that its expert has no more, since MT5 logged in to another account. */
  alertsOut?: readonly (EaAlertWords & { id: number })[];
  /** The numbers of those that its user has deleted since. */
  alertsDeletedOut?: readonly number[];
  /** What its user calls the account of the same login, on another server, whose own risk limits don't hold here. */
  limitsLeft?: string;
  healthy: boolean;
  /** Whether the terminal has its broker's server; null while nobody knows. */
  brokerUp: boolean | null;
  heartbeatAgeSec: number | null;
  build: string | null;
  ea: string | null;
  last: AccountSnapshot | null;
  lastSeen: string;
}

/**
 * The last expert that was turned away: every account slot was taken, or another one has its account. Or two experts with
 * one token, which take the account from each other.
 */
export interface AccountConflict {
  code: "max_accounts" | "in_use" | "taking_turns";
  login: string;
  server: string;
  at: number;
}

interface BridgeStatus {
  address: string;
  listening: boolean;
  error: string | null;
  connected: boolean;
  healthy: boolean;
  /** Null when the expert doesn't say, or isn't connected. */
  brokerUp: boolean | null;
  heartbeatAgeSec: number | null;
  login: string | null;
  server: string | null;
  build: string | null;
  conflict: AccountConflict | null;
  online: number;
}

/** Trading by AI stopped for every account until someone lifts it. */
export interface AiPause {
  paused: true;
  by: "user" | "ai";
  /**
   * The AIs that asked for it: "chat", "terminal", or an outside one with the name that it gives itself, as "mcp:Claude".
   * Two of one name are two. None in a pause of the user, and in one that an older program has stored.
   */
  ais?: readonly string[];
  reason: string;
  at: string;
}

/** A waiting order that a broker has dropped when its price came. */
export interface DroppedOrder {
  /** The account's key. */
  account: string;
  ticket: number;
  symbol: string;
  type: string;
  volume: number;
  price: number;
}

export interface AppStatus {
  /** `since`: when the program was started; its window may be younger. */
  app: { version: string; packaged: boolean; since: number };
  bridge: BridgeStatus;
  /** Nothing runs but the window; the bridge's error says why. */
  startFailed?: boolean;
  mode: ExecutionMode;
  aiPause: Omit<AiPause, "paused"> | null;
  /** What holds, but would end with the program, since the disk has refused it so far. */
  unsaved: { pause: boolean; simulation: boolean };
  accounts: AccountView[];
  activeAccount: string | null;
  /** The account that the user chose. When another one's terminal came back first, that one is active meanwhile. */
  chosenAccount: string | null;
  /** Until the user has taken note of them. */
  droppedOrders: DroppedOrder[];
  maxAccounts: number;
  dataDir: string;
  reportsDir: string;
}

export interface AccountSummary {
  login: number;
  name: string;
  server: string;
  currency: string;
  balance: number;
  equity: number;
  margin_level: number;
  leverage: number;
}

export interface UnseenAlert {
  text: string;
  at: number;
  /** The price that it waited for, and the account whose expert kept it. */
  price?: { level: number; account: string };
}

export type QuoteWatchResult = { mode: "push" } | { mode: "poll"; reason: string };

export interface QuoteEvent {
  event: "quote";
  symbol: string;
  bid: number;
  ask: number;
  spread: number;
}
