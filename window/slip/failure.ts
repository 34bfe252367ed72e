import { t } from "../../shared/i18n/t.ts";
import { humaniseError } from "../base/errors.ts";

/** Why an order did not go through, or that nobody knows whether it did. */
export const failureText = (error: string, unsure: boolean): string =>
  unsure
    ? t(
        "MT5 tidak menjawab. Order MUNGKIN sudah terkirim: periksa posisi dan order pending di Ringkasan sebelum mencoba lagi.",
      )
    : humaniseError(error);

/** Why there is nothing to confirm. A list of reasons has the slip's own heading for its first line. */
export const refusalText = (error: string): string =>
  humaniseError(error).replace(/^(Not allowed|Tidak bisa diproses):\n/, "");
