import { createContext, useContext, useSyncExternalStore } from "react";
import type { SlipOffer } from "../../shared/orders.ts";
import type { ToolArgs, ToolThat } from "../base/data/tools.ts";
import type { SlipPreview } from "./preview.ts";
import type { LevelsBefore } from "./undone-moves.ts";

type PreviewTool = ToolThat<{ does: "previews" }>;

/** A preview that the slip asks for. */
export type SlipOrder = { [Name in PreviewTool]: { tool: Name; args: ToolArgs<Name> } }[PreviewTool];

/** With an order to preview, or with the preview that an AI client has made. */
export type SlipRequest = (
  | (SlipOrder & { [Name in Exclude<keyof SlipOffer, "tool" | "client" | "name">]?: undefined })
  | (SlipOffer & { args?: undefined })
) & {
  title: string;
  /** The AI that asks by itself, told apart from every other. None when the user opens the slip. */
  from?: string;
  /** What its user calls that AI. */
  sender?: string;
  /** Decimals of prices; without them, as many as the preview's prices have. */
  digits?: number;
  /** Of a change, the levels as its user found them: they may be moved in MT5 before the slip opens. */
  before?: LevelsBefore;
  /**
   * AI Chat prepared it, so that only the user can send it. Escape puts it aside, and its step in the conversation shows
   * it again.
   */
  ofChat?: boolean;
  /** The user puts it aside. */
  onAside?(): void;
  /**
   * Of a question that comes where an order was to be sent at once: the user leaves it by a press beside it, which they may
   * have meant for what lies there.
   */
  onBeside?(): void;
  /** The user has said yes. */
  onSends?(): void;
  /** The user closes the slip after its token was used, whatever came of that. `unsure`: it may have gone through. */
  onSpent?(unsure: boolean): void;
  /**
   * The user closes the slip after the broker answered. What was typed for the order is still to be sent unless it was
   * `executed`: it may only have been validated.
   */
  onDone?(executed: boolean): void;
  /** The slip closes, however it went. */
  onClose?(): void;
};

interface Slips {
  open(request: SlipRequest): void;
  /** Whether the preview with this token still has a slip that its user hasn't answered, be it shown, aside or waiting. */
  isUnanswered(token: string): boolean;
  /** Whether its user has put aside the slip of the preview with this token. */
  isAside(token: string): boolean;
  showAgain(token: string): void;
  /** What waits aside in this conversation of AI Chat, the first one first. */
  asideIn(talk: number): readonly SlipPreview[];
  /** The slip of a grid that is being sent and can still be stopped. */
  sendingGrid(account: string | undefined, gridId: number): { stop(): Promise<void> } | undefined;
  /** What AIs ask while their user has something else open, the next one first. */
  heldBack(): readonly SlipPreview[];
  subscribe(listener: () => void): () => void;
}

export const SlipContext = createContext<Slips>({
  open: () => {},
  isUnanswered: () => false,
  isAside: () => false,
  showAgain: () => {},
  asideIn: () => [],
  sendingGrid: () => undefined,
  heldBack: () => [],
  subscribe: () => () => {},
});
export const useSlip = (): Slips["open"] => useContext(SlipContext).open;

export function useIsUnanswered(token = ""): boolean {
  const slips = useContext(SlipContext);
  return useSyncExternalStore(slips.subscribe, () => slips.isUnanswered(token));
}

/** Shows the slip again that its user has put aside; undefined where there is none. */
export function useSlipAside(token = ""): (() => void) | undefined {
  const slips = useContext(SlipContext);
  const isAside = useSyncExternalStore(slips.subscribe, () => slips.isAside(token));
  return isAside ? () => slips.showAgain(token) : undefined;
}

/** What stops a grid that is being sent, as its slip does; undefined where there is nothing to stop. */
export function useGridStop(account: string | undefined, gridId: number): (() => Promise<void>) | undefined {
  const slips = useContext(SlipContext);
  const sending = useSyncExternalStore(slips.subscribe, () => slips.sendingGrid(account, gridId));
  return sending && (() => sending.stop());
}
