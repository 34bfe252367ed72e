import type { PreviewSubject } from "./orders.ts";

/** What a yes does to what lies at the broker already. */
export type Deed = "cancel" | "change" | "close";

const DEEDS: Readonly<Record<string, Deed>> = {
  cancel: "cancel",
  grid_cancel: "cancel",
  bulk_cancel_pending: "cancel",
  modify: "change",
  modify_order: "change",
  auto: "change",
  grid_modify: "change",
  bulk_clear_sl: "change",
  bulk_clear_tp: "change",
  close: "close",
  close_many: "close",
  grid_close: "close",
  grid_close_all: "close",
};

/** Nothing for a new order. */
export const deedOf = ({ about }: { about: Pick<PreviewSubject, "action"> }): Deed | undefined => DEEDS[about.action];
