import { t } from "../../../shared/i18n/t.ts";
import { Button } from "./button.tsx";

interface RestoredProps {
  of: { restored: boolean; reset(): void };
  small?: boolean;
}

/** For a form that begins with what was left in it unsaved, perhaps long ago: its user may not expect that. */
export function Restored({ of: { restored, reset }, small }: RestoredProps) {
  if (!restored) return null;
  return (
    <>
      <span role="status">{t("Yang belum Anda simpan sudah dipulihkan.")}</span>
      <Button small={small} onClick={reset}>
        {t("Urungkan")}
      </Button>
    </>
  );
}
