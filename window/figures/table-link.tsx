import { t } from "../../shared/i18n/t.ts";

/** Unfolds a chart's values under it; it stands at the end of the chart's heading. */
export function TableLink({ shown, onChange }: { shown: boolean; onChange(shown: boolean): void }) {
  return (
    <button
      type="button"
      className="link figures-table-link no-print"
      aria-expanded={shown}
      onClick={() => onChange(!shown)}
      data-export
    >
      {t(shown ? "Sembunyikan tabel" : "Lihat sebagai tabel")}
    </button>
  );
}
