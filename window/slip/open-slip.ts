import { createContext, useContext } from "react";
import type { TradePreview } from "../../shared/orders.ts";

export interface SlipRequest {
  title: string;
  /** The preview tool; with a finished preview, the one that made it. */
  tool: string;
  args?: Record<string, unknown>;
  preview?: TradePreview;
  /** Decimals of prices; without them, as many as the preview's prices have. */
  digits?: number;
  /** The user closes the slip after its order went to the broker. */
  onDone?(): void;
  /** The slip closes, however it went. */
  onClose?(): void;
}

type OpenSlip = (request: SlipRequest) => void;

export const SlipContext = createContext<OpenSlip>(() => {});
export const useSlip = (): OpenSlip => useContext(SlipContext);
