import { t } from "../../shared/i18n/t.ts";

/** Beside a limit that was typed: what saves it may stand far below. */
export const NotInForce = () => <span className="warn">{t("Belum disimpan, belum berlaku.")}</span>;
