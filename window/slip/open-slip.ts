import { createContext, useContext } from "react";
import type { SlipOffer } from "../../shared/orders.ts";
import type { ToolArgs, ToolThat } from "../base/data/tools.ts";

type PreviewTool = ToolThat<{ does: "previews" }>;

/** A preview that the slip asks for. */
export type SlipOrder = { [Name in PreviewTool]: { tool: Name; args: ToolArgs<Name> } }[PreviewTool];

/** With an order to preview, or with the preview that an AI client has made. */
export type SlipRequest = ((SlipOrder & { preview?: undefined }) | (SlipOffer & { args?: undefined })) & {
  title: string;
  /** The AI that asks by itself, told apart from every other. None when the user opens the slip. */
  from?: string;
  /** Decimals of prices; without them, as many as the preview's prices have. */
  digits?: number;
  /**
   * When the preview was made, if the opener keeps it to show it again and only the user can send it. Its time runs
   * from then, and "Batal" only puts it away.
   */
  keptSince?: number;
  /** The user closes the slip after its token was used, whatever came of that. */
  onSpent?(): void;
  /** The user closes the slip after its order went to the broker. */
  onDone?(): void;
  /** The slip closes, however it went. */
  onClose?(): void;
};

type OpenSlip = (request: SlipRequest) => void;

export const SlipContext = createContext<OpenSlip>(() => {});
export const useSlip = (): OpenSlip => useContext(SlipContext);
