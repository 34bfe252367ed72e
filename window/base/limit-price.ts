import { t } from "../../shared/i18n/t.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import { formatNumber } from "./format.ts";

// The second price of a stop-limit order, which stands beside its trigger.

export const limitPriceText = (price: number | null, digits: number): string =>
  price === null ? t("tidak diketahui") : formatNumber(price, digits);

/** Why neither of its prices can be changed. */
export const fixedPriceNote = (): string => toUser(because("stop_limit_fixed"));

export const limitPriceNote = (price: number | null, digits: number): string =>
  `${t("Harga limit")}: ${limitPriceText(price, digits)}`;
