/*
 * Draws the controls over the list: buttons that narrow it by side or to manageable entries, a
 * menu for bulk changes, and the two buttons that close what is shown. The narrowing buttons write
 * to the panel's view through `setView`, while the menu and the close buttons read lists and
 * figures already worked out on the same panel. The close buttons don't close anything themselves:
 * they hand the tickets to the panel's desk, along with whether it may act at once.
 */
import { round } from "../../../core/analysis/round.ts";
import { t } from "../../../shared/i18n/t.ts";
import { Amount } from "../../account/figures.tsx";
import { aiConfirm, aiManages } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { isSecondPress } from "../../base/widgets/single-press.ts";
import { BoltIcon } from "../../closing/bolt-icon.tsx";
import { profitSum } from "../../closing/close-ask.ts";
import { entriesText, type ListedPosition } from "../../closing/position-rules.ts";
import { useInstantCloseAll, useInstantCloseEvery } from "../../slip/quick-settings.ts";
import { BulkManageMenu } from "../bulk-menu.tsx";
import { KINDS_SHOWN, shownPositions, sideOf } from "./lists.ts";
import type { Panel } from "./use-panel.ts";

/**
 * Neither side pressed means both sides, as `sideOf` reads it. Symbol, list kind and sort order
 * are absent, so spreading this over a view leaves those as they are.
 */
export const NO_FILTERS = { f: "all", of: "all", buy: false, sell: false, own: false } as const;

/** The sides, only one's own, and the menu that works on what is shown. */
export function SideControls({ panel }: { panel: Panel }) {
  const { view, setView, account, shown, shownOrders, can, scope, scopeName, digits, onChanged, table } = panel;
  // The table holds positions and orders together, so its menu gets both. The cards show one kind
  // at a time, and the menu then gets only that one.
  const entries = table ? [...shown, ...shownOrders] : view.kind === "pos" ? shown : shownOrders;
  // Tells in the menu's title which profit filter is on. The filter for orders isn't named here;
  // it reaches the menu as `kinds`.
  const filter = { all: "", win: " (Profit)", lose: ` (${t("Rugi")})` }[view.f];
  // The sides toggle independently. With BUY and SELL both pressed `sideOf` gives undefined, just
  // as with neither, so both sides are shown and the menu gets no side.
  return (
    <>
      {(["buy", "sell"] as const).map((side) => (
        <Button
          key={side}
          small
          kind="quiet"
          aria-pressed={view[side]}
          onClick={() => setView({ [side]: !view[side] })}
        >
          {side.toUpperCase()}
        </Button>
      ))}
      <IconButton
        small
        label={t("Hanya yang bisa dikelola aplikasi")}
        aria-pressed={view.own}
        onClick={() => setView({ own: !view.own })}
      >
        <Icon name="unlock" size={15} />
      </IconButton>
      <BulkManageMenu
        {...{ account, entries, can, digits, onChanged }}
        scopeName={scopeName + filter}
        orders={shownOrders}
        symbol={scope}
        side={sideOf(view)}
        kinds={KINDS_SHOWN[view.of]}
        compact={table}
      />
    </>
  );
}

/**
 * Keeps the order of the positions, which the joined key in `CloseShownButtons` depends on.
 */
const ticketsOf = (positions: readonly ListedPosition[]) => positions.map(({ ticket }) => ticket);

/**
 * Closes what is shown: those in profit, or all. The second keeps its place while the first comes and goes. A press that was
 * meant for what has just covered them asks.
 */
export function CloseShownButtons({ panel }: { panel: Panel }) {
  const { figures, desk, busy, currency, table, view, scope, scopeName, positions, can } = panel;
  const { closable, winners, losing, locked } = figures;
  // Two separate settings: the first is for the button of the winners, the second for the one that
  // closes all. Both hooks must stay above the early return, since React needs the same hooks in
  // the same order on each render.
  const [instantWinners, instantAll] = [useInstantCloseAll(), useInstantCloseEvery()];
  // Also empty when positions are shown but none of them can be managed.
  if (closable.length === 0) return null;
  // A symbol that was chosen by name stays, whichever chart is active.
  const of = scope !== undefined && ` ${scopeName}`;
  // Narrowed by symbol or by one side. The profit filter isn't counted here, as it goes to the
  // desk on its own as `only`.
  const isPart = scope !== undefined || sideOf(view) !== undefined;
  // Which of them are in profit changes with every price, and is no other choice.
  const chosen = ticketsOf(shownPositions(positions, { ...view, f: "all", sort: "oldest" }, can));
  // A text that changes with the setting, the filter or the set of tickets, but not with the
  // price. With tickets 7 and 9, 7 the older, the filter "win" and instant closing on, it is "true
  // win 7 9", and stays so when 9 slips into loss. The fixed "oldest" keeps another sort order
  // from changing it too.
  const exactly = (atOnce: boolean) => [atOnce, view.f, ...chosen].join(" ");
  // A second press passes false for acting at once even where the setting is on. The count of
  // losers is shown only when it tells something: 2 of 5 is named, 0 of 5 or 5 of 5 is not.
  return (
    <div className="close-shown">
      {winners.length > 0 && (
        <Button
          small={table}
          className="close-shown-winners"
          disabled={busy}
          {...aiConfirm("position", entriesText(winners), exactly(instantWinners))}
          {...aiManages(winners, "end")}
          onClick={(event) =>
            desk.ask({ kind: "all", tickets: ticketsOf(winners) }, instantWinners && !isSecondPress(event))
          }
        >
          <b>TAKE CUANS {instantWinners && <BoltIcon />}</b>
          <Amount value={round(profitSum(winners))} currency={currency} />{" "}
          {!table && (
            <small>
              {winners.length} {t("posisi untung")}
              {of}
            </small>
          )}
        </Button>
      )}
      <Button
        small={table}
        className="close-shown-all"
        // Not `disabled`, which would swallow a press without a word.
        aria-disabled={busy || undefined}
        {...aiConfirm("position", entriesText(closable), exactly(instantAll))}
        {...aiManages(closable, "end")}
        title={t("Menutup semua posisi yang tampil, untung maupun rugi. Angkanya perkiraan dari floating saat ini.")}
        onClick={(event) =>
          desk.ask(
            { kind: "close", tickets: ticketsOf(closable), locked, only: view.f, isPart },
            instantAll && !isSecondPress(event),
          )
        }
      >
        <b>
          {t("TUTUP SEMUA")} {instantAll && <BoltIcon />}
        </b>
        <Amount value={round(profitSum(closable))} currency={currency} />{" "}
        {!table && (
          <small>
            {closable.length === 1 ? t("1 posisi") : t("{n} posisi", { n: closable.length })}
            {of}
            {losing > 0 && losing < closable.length && ` · ${t("{n} rugi", { n: losing })}`}
          </small>
        )}
      </Button>
    </div>
  );
}
