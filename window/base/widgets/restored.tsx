import { t } from "../../../shared/i18n/t.ts";
import { Button } from "./button.tsx";

/** For a form that begins with what was left in it unsaved, perhaps long ago: its user may not expect that. */
export function Restored({ of: { restored, reset } }: { of: { restored: boolean; reset(): void } }) {
  if (!restored) return null;
  return (
    <>
      <span role="status">{t("Yang belum Anda simpan sudah dipulihkan.")}</span>
      <Button onClick={reset}>{t("Urungkan")}</Button>
    </>
  );
}
