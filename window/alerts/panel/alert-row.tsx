/*
 * Draws one alert as a list row with its facts, warnings, state and buttons. The title and the
 * conditions pass through `asShown` before they reach the text, the label or the confirmation. A
 * press on the switch either stores the next state or hands the alert to the host for editing.
 * Switching and deleting both tell the list through `onStored` how it went.
 */
import type { ComponentType } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { AccountTag } from "../../account/widgets.tsx";
import { useApp } from "../../base/app-context.ts";
import { localMoment } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { noteLastingDeed } from "../../base/state/lasting-deed.ts";
import { AI_DENY, aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { useOnlySimulates } from "../../team/only-simulates.tsx";
import { alertSwitch, switchAlert } from "../alert-switch.ts";
import { deleteAlert } from "../delete.ts";
import type { useLinesOf } from "../drawn-lines.ts";
import { useObstacle } from "../obstacle.ts";
import { opensTeamCase, type PriceAlert } from "../records.ts";
import { AlertStateChip } from "../state-chip.tsx";
import { namedConditions, unseenText } from "../texts.ts";
import { noTeamText, teamAccountUnknownText, teamRequestText, teamWaitsText } from "../words.ts";
import { type ListedAlert, watchedChart } from "./listing.ts";

export type AlertRemark = ComponentType<{ alert: PriceAlert }>;

interface AlertRowProps extends ListedAlert {
  /** It is on another symbol than the host shows. */
  elsewhere: boolean;
  /**
   * `useLinesOf` gives a function, and this is its answer for this one alert; the row reads `gone`
   * and `changer` from it.
   */
  lines: ReturnType<ReturnType<typeof useLinesOf>>;
  /** Whether the expert keeps a copy of it; nothing where none is wanted. */
  inEa: boolean | undefined;
  /**
   * Without it the row has no edit button, and a switch that has no next state does nothing.
   */
  onEdit?(alert: PriceAlert): void;
  /**
   * The capital is needed: JSX takes a lower-case name for an HTML tag.
   */
  Remark: AlertRemark;
  /** Told whether a change was stored. */
  onStored(stored: boolean): void;
}

/**
 * Joins only the parts that apply. One that fires every time, isn't wanted in the EA and has fired
 * 3 times reads "setiap kali, terakhir … (3×)".
 */
function facts({ trigger, state, expires, lastFired, count, byAi }: PriceAlert, inEa: boolean | undefined): string {
  const parts = [trigger === "once" ? t("sekali") : t("setiap kali")];
  // `undefined` leaves the part out, while `false` says that the copy is missing, so a plain truth
  // test would mix up the two.
  if (inEa !== undefined) parts.push(inEa ? t("juga di EA MetaTrader") : t("belum di EA MetaTrader"));
  if (byAi) parts.push(t("dibuat AI"));
  if (state === "active" && expires !== null) parts.push(t("sampai {when}", { when: localMoment(expires) }));
  if (lastFired !== undefined) parts.push(t("terakhir {when}", { when: localMoment(lastFired) }));
  // A single firing shows no count, since the time of the last one already tells it.
  return parts.join(", ") + (count > 1 ? ` (${count}×)` : "");
}

export function AlertRow(row: AlertRowProps) {
  const { alert, elsewhere, inEa, onEdit, Remark, onStored } = row;
  const asShown = useAsShown();
  const title = asShown(row.title);
  const conditions = asShown(namedConditions(alert));
  const about = joined(", ", title, conditions);
  const { state, account, notify } = alert;
  const chart = watchedChart(alert);
  const { accounts } = useApp();
  const { why, broken } = useObstacle(alert, inEa, row.lines.gone);
  // Hooks must run on every render, so this is asked for each alert, though the note shows only
  // where a team case would be opened.
  const onlySimulates = useOnlySimulates(account);
  const teamWaits = teamWaitsText(alert);
  const unseen = unseenText(alert);
  // If it puts the team to work, only the user may switch it on: the team acts in the user's name.
  const armsTeam = notify.team !== undefined && state !== "active";
  // The time is taken again at the press, because the row may have been drawn long before.
  const switchState = () => {
    const next = alertSwitch(alert, Date.now()).state;
    // The host gets a copy marked active. The stored alert stays as it is, and `onStored` isn't
    // called.
    if (!next) return onEdit?.({ ...alert, state: "active" });
    noteLastingDeed("alert");
    void switchAlert(alert, next).then(onStored);
  };
  // A team request without an account fails `opensTeamCase`, so neither the request nor the
  // simulation note shows, and the text on the unknown account stands there instead.
  return (
    <li className="al-row">
      <div className="al-row-text">
        <b>{title}</b>
        {conditions && <p>{conditions}</p>}
        <p className="al-hint">
          {elsewhere ? <strong>{chart}</strong> : chart}, {facts(alert, inEa)}{" "}
          {accounts.length > 1 && <AccountTag a={accounts.find(({ key }) => key === account)} />}
        </p>
        {why && <p className="al-note warn">{why}</p>}
        {row.lines.changer && <p className="al-note warn">{t("Garisnya diubah {ai}", { ai: row.lines.changer })}</p>}
        {unseen && <p className="al-note warn">{unseen}</p>}
        <Remark alert={alert} />
        {opensTeamCase(alert) && <p className="al-note">{asShown(teamRequestText(alert))}</p>}
        {teamWaits && <p className="al-note warn">{teamWaits}</p>}
        {state === "fired" && alert.noTeam && <p className="al-note warn">{noTeamText()}</p>}
        {opensTeamCase(alert) && onlySimulates && <p className="al-note warn">{t("Akun real: simulasi")}</p>}
        {notify.team !== undefined && account === undefined && (
          <p className="al-note warn">{teamAccountUnknownText()}</p>
        )}
      </div>
      <span className="al-row-state" title={broken ? why : undefined}>
        <AlertStateChip state={state} broken={broken} />
      </span>
      <fieldset className="al-row-actions" aria-label={about} {...aiConfirm("alert", about, `${alert.id} ${about}`)}>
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
