import { t } from "../../shared/i18n/t.ts";

/** Why an order did not go through, or that nobody knows whether it did. */
export const failureText = (why: string, unsure: boolean): string =>
  unsure
    ? t(
        "MT5 tidak menjawab. Order MUNGKIN sudah terkirim: periksa posisi dan order pending di Ringkasan sebelum mencoba lagi.",
      )
    : why;
