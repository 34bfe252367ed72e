import { wording } from "./wording.ts";

/** What the gate refuses of an order. */
export const ORDER_REASONS = {
  volume_above_limit: wording<{ volume: number; limit: number }>({
    ai: "volume {volume} is above the limit of {limit} lot per order",
    id: "Lot {volume} melebihi batas {limit} lot per order.",
    en: "{volume} lot is above the limit of {limit} lot per order.",
  }),
};
