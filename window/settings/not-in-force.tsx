import { t } from "../../shared/i18n/t.ts";

/** Beside a limit that was typed, maybe days ago: what saves it may stand far below, and saves all that was typed. */
export const NotInForce = ({ now }: { now?: string }) => (
  <span className="warn">
    {t("Belum disimpan, belum berlaku.")}
    {now !== undefined && ` ${t("Yang berlaku: {value}.", { value: now || t("Tanpa batas") })}`}
  </span>
);
