import { store } from "../base/state/store.ts";

/** The risk limits show their lot per order once, and put this back. */
export const lotLimitWanted = store(false);

/** Opens the settings at the largest lot per order. */
export function toRiskLimit(): void {
  lotLimitWanted.set(true);
  location.hash = "/pengaturan/order";
}
