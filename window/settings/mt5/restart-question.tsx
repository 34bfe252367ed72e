/*
 * Stands between the collected MT5 changes and the restart that applies them. It reads what the
 * account has at stake, turns that into a warning, and keeps the main button shut until the
 * reading is in and its warning, if there is one, has been ticked.
 */
import { useEffect, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { type AtStake, readAtStake, riskText } from "./risk.ts";
import type { Mt5Settings } from "./use-mt5-settings.ts";

/** A yes is possible only after the account was asked what would stand unguarded. */
export function RestartQuestion({ connected, lines, locked, apply, cancel }: Mt5Settings) {
  const [atStake, setAtStake] = useState<AtStake>();
  // Holds the ticked text, not a flag, so a tick counts only for the wording it was given for. If
  // a new reading turns 1 open position into 2, the text differs and the tick falls away.
  const [accepted, setAccepted] = useState<string>();
  // A change of connection starts a new reading; the cleanup keeps a late answer of the old one
  // from overwriting it.
  useEffect(() => {
    let wanted = true;
    void readAtStake(connected).then((read) => wanted && setAtStake(read));
    return () => {
      wanted = false;
    };
  }, [connected]);
  const risk = atStake && riskText(atStake);
  // Without a reading this is false. A reading without a risk text makes it true at once, and no
  // checkbox is shown.
  const sure = atStake !== undefined && (risk === undefined || risk === accepted);
  return (
    <Dialog
      light
      title={t("Mulai ulang MT5?")}
      onClose={cancel}
      actions={
        <>
          <Button data-autofocus onClick={cancel}>
            {t("Batal")}
          </Button>
          <Button kind="main" disabled={!sure || locked || lines.length === 0} onClick={apply}>
            {t("Mulai ulang MT5")}
          </Button>
        </>
      }
    >
      <ul className="mt5-changes">
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      <p className="muted">
        {t("MT5 tertutup sekitar 10 detik. Selama itu semua EA di MT5 berhenti, termasuk EA selain ZUV.")}
      </p>
      {!atStake && <p className="muted">{t("Memeriksa…")}</p>}
      {risk && (
        <div className="settings-question">
          <p role="alert">{risk}</p>
          <label className="mt5-accept">
            <input
              type="checkbox"
              checked={sure}
              onChange={({ target }) => setAccepted(target.checked ? risk : undefined)}
            />
            {t("Saya mengerti, mulai ulang sekarang")}
          </label>
        </div>
      )}
    </Dialog>
  );
}
