import { t } from "../../shared/i18n/t.ts";

/** Stands on a close button that works without a question. */
export function BoltIcon() {
  return (
    <svg width="10" height="10" viewBox="0 0 10 10" fill="currentColor" role="img">
      <title>{t("Eksekusi cepat aktif: satu klik, tanpa popup. Ubah di Pengaturan.")}</title>
      <path d="M5.8.5 1.8 5.7h2.7L4 9.5l4.2-5.4H5.4z" />
    </svg>
  );
}
