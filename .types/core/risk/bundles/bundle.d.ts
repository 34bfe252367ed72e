import type { TradePreview } from "../../../shared/orders.ts";
import type { Asked, Confirmable, ConfirmResult, StoredPreview, TradeGuard } from "../guard.ts";
import type { Figures } from "../previews/prepared.ts";
/** Single previews that are confirmed with one token. */
export interface Bundle extends Confirmable {
  kind: "grid" | "grid_action" | "bulk";
  /** In the order of sending. */
  legs: BundleLeg[];
  /** 0 for a bulk action. */
  grid_id: number;
  /** The profit at which the expert closes the whole grid. */
  basket?: number;
}
interface BundleLeg {
  label: string;
  /** Out of the guard's reach: it can be confirmed with its bundle only, and as long as that. */
  preview: StoredPreview;
}
/** One step of a bundle that is still to be previewed. */
export interface PlannedStep<P extends TradePreview<Figures> = TradePreview<Figures>> {
  label: string;
  preview: () => Promise<P>;
}
/**
 * Previews the steps one after another. A refused step doesn't keep the others from being looked at: the caller learns
 * every reason at once. Only what ends the whole bundle ends it early.
 */
export declare function previewSteps<P extends TradePreview<Figures>>(
  guard: TradeGuard,
  asked: Asked,
  symbol: string | undefined,
  steps: readonly PlannedStep<P>[],
): Promise<{
  legs: BundleLeg[];
  previews: P[];
  refused: string[];
}>;
/** For bundles that go as a whole or not at all. */
export declare function previewWhole<P extends TradePreview<Figures>>(
  guard: TradeGuard,
  asked: Asked,
  symbol: string,
  steps: readonly PlannedStep<P>[],
): Promise<{
  legs: BundleLeg[];
  previews: P[];
}>;
/** Sends the steps one after another inside the current turn. A failed step never stops the ones after it. */
export declare function confirmBundle(guard: TradeGuard, bundle: Bundle): Promise<ConfirmResult>;
