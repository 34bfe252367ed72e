import { t } from "../../shared/i18n/t.ts";

/** Stands on a close button that works without a question. */
export function BoltIcon() {
  const text = t("Eksekusi cepat aktif: satu klik, tanpa popup. Ubah di Pengaturan.");
  return (
    // Not a title of the drawing: that is text of its button, whose amount an AI's question would then cut off.
    <span role="img" aria-label={text} title={text}>
      <svg width="10" height="10" viewBox="0 0 10 10" fill="currentColor" aria-hidden="true">
        <path d="M5.8.5 1.8 5.7h2.7L4 9.5l4.2-5.4H5.4z" />
      </svg>
    </span>
  );
}
