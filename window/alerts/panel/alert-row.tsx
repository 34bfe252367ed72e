import { t } from "../../../shared/i18n/t.ts";
import { localMoment } from "../../base/format.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { StatusChip } from "../../base/widgets/status-chip.tsx";
import { alertSwitch } from "../alert-switch.ts";
import { deleteAlert } from "../delete.ts";
import { alertConditions, type PriceAlert } from "../records.ts";
import { useScriptTrouble } from "../script-trouble.ts";
import { AlertStateChip } from "../state-chip.tsx";
import { patchAlert } from "../store.ts";
import { namesUnknownStudy } from "../texts.ts";
import { lineGoneText } from "../words.ts";
import type { ListedAlert } from "./listing.ts";

interface AlertRowProps extends ListedAlert {
  /** It is on another symbol than the host shows. */
  elsewhere: boolean;
  lineGone: boolean;
  onEdit?(alert: PriceAlert): void;
  /** Told whether a change was stored. */
  onStored(stored: boolean): void;
}

function facts({ trigger, state, expires, lastFired, count }: PriceAlert): string {
  const parts = [trigger === "once" ? t("sekali") : t("setiap kali")];
  if (state === "active" && expires !== null) parts.push(t("sampai {when}", { when: localMoment(expires) }));
  if (lastFired !== undefined) parts.push(t("terakhir {when}", { when: localMoment(lastFired) }));
  return parts.join(", ") + (count > 1 ? ` (${count}×)` : "");
}

/** Why it can't fire. Its name may hide the conditions, so this is said apart from the title. */
function useObstacle(alert: PriceAlert, lineGone: boolean): string | undefined {
  const trouble = useScriptTrouble(alert);
  if (lineGone) return lineGoneText();
  if (trouble !== undefined) return trouble;
  const unknown = alertConditions(alert).find(namesUnknownStudy)?.source;
  return unknown && t("{name} (indikator tidak dikenal)", { name: unknown.name });
}

export function AlertRow({ alert, title, elsewhere, lineGone, onEdit, onStored }: AlertRowProps) {
  const { id, symbol, state } = alert;
  const why = useObstacle(alert, lineGone);
  const broken = why !== undefined && state === "active";
  // Its firing would put the team to work in the user's name.
  const armsTeam = alert.notify.team !== undefined && state !== "active";
  const switchState = () => {
    const next = alertSwitch(alert, Date.now()).state;
    if (next) void patchAlert(id, { state: next }).then(onStored);
    else onEdit?.(alert);
  };
  return (
    <li className="al-row">
      <div className="al-row-text">
        <b>{title}</b>
        <p className="al-hint">
          {elsewhere ? <strong>{symbol}</strong> : symbol}, {facts(alert)}
        </p>
        {why && <p className="al-note warn">{why}</p>}
      </div>
      <span className="al-row-state" title={broken ? why : undefined}>
        {broken ? <StatusChip tone="bad" text={t("Tidak jalan")} /> : <AlertStateChip state={state} />}
      </span>
      <fieldset className="al-row-actions" aria-label={title}>
        <Button small kind="quiet" onClick={switchState} {...(armsTeam && AI_DENY)}>
          {alertSwitch(alert, Date.now()).label}
        </Button>
        {onEdit && (
          <Button small kind="quiet" onClick={() => onEdit(alert)}>
            {t("Ubah")}
          </Button>
        )}
        <Button small kind="quiet" {...SINGLE_PRESS} onClick={() => void deleteAlert(alert).then(onStored)}>
          {t("Hapus")}
        </Button>
      </fieldset>
    </li>
  );
}
