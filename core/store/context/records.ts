export const STRATEGY_STATUSES = ["draft", "approved", "running", "paused", "retired"] as const;
export type StrategyStatus = (typeof STRATEGY_STATUSES)[number];

/** Of one account and kind; older ones are deleted. */
export const MAX_NOTES = 200;
/** That one account sees: its own and those for every account. */
export const MAX_PREFERENCES = 50;
/** Of one strategy. */
export const MAX_ATTACHMENTS = 40;
/** Characters. */
export const MAX_ATTACHMENT = 400_000;

interface Written {
  /** The call source, or "user". */
  created_by: string;
  created_at: string;
  updated_at: string;
}

export type NoteKind = "handoff" | "summary";

/** A symbol's price when a note was written. */
export interface PriceMark {
  symbol: string;
  bid: number;
  ask: number;
}

export interface NoteBody {
  goal: string;
  decisions: string[];
  status: string;
  /** What is still undecided, or comes next. */
  open: string[];
  symbols: string[];
  prices: PriceMark[];
  strategy_id: number | null;
  /** The AI that has changed it last, as a writer. */
  changed_by?: string;
}

export interface ContextNote extends NoteBody, Written {
  id: number;
  kind: NoteKind;
  edited_by_user: boolean;
}

export interface Preference extends Written {
  id: number;
  key: string;
  text: string;
  applies_to: "all" | "account";
  /** Only in the answer of a save that has put another text in the place of this one. */
  replaced?: { text: string; created_by: string };
}

/** What the user has said or decided themselves, as an AI that works on has to know it. */
export interface UserWish {
  /**
   * A note is one that they have corrected, and a plan one that they have cancelled. A mere strategy is told once it is gone.
   * What they have noted on a position in the journal is told to whoever changes or closes that one.
   */
  what: "preference" | "note" | "strategy" | "approved strategy" | "withdrawn strategy" | "trade plan" | "journal note";
  id: number;
  /** Null for all accounts. */
  account: string | null;
  text: string;
  /** When they did. Empty for a mere strategy. */
  at: string;
}

/** Since when its user's decisions count as made of late: whoever begins hears of those. */
export const latelySince = (now = Date.now()): string => new Date(now - 14 * 24 * 3_600_000).toISOString();

export interface StrategyBody {
  name: string;
  kind: string;
  symbol: string;
  side: "BUY" | "SELL" | "BOTH";
  params: Record<string, string | number | boolean | null>;
  rules: string;
  assumptions: string;
  test_result: string;
}

export type StrategyInput = Pick<StrategyBody, "name" | "symbol" | "side"> & Partial<StrategyBody> & { id?: number };

export interface Strategy extends StrategyBody, Written {
  id: number;
  version: number;
  /** A newer one, which waits beside the one that was approved until it is approved itself. */
  draft_version: number | null;
  status: StrategyStatus;
  /** An approval is of one version: the next one starts without. */
  approved_at: string | null;
  approval_note: string | null;
  /** The call source, or "user". Null also for an approval from before this was noted. */
  approved_by: string | null;
  /** The latest that the user approved themselves, be it an earlier one. */
  approved_version: number | null;
  /** When the user paused or retired this version themselves: then only they take it up again. */
  withdrawn_at: string | null;
  attachments: StrategyAttachment[];
  /** Only in the answer of a save beside a version that is in use. */
  was_approved?: true;
}

export interface StrategyVersion extends StrategyBody {
  version: number;
  saved_by: string;
  saved_at: string;
}

export interface AttachmentInput {
  name: string;
  kind?: string;
  content: string;
  note?: string;
}

export interface StrategyAttachment {
  id: number;
  strategy_id: number;
  /** The strategy's, when the file was attached. */
  version: number;
  name: string;
  kind: string;
  /** The content's length in characters. */
  bytes: number;
  note: string | null;
  created_by: string;
  created_at: string;
}
