/*
 * Draws one running grid as a card: its figures, its buttons, and a table of its members that
 * opens on demand. The card sends nothing itself; each button hands the caller a title and the
 * name of an action. Text typed for a new stop loss or take profit is held by the caller and comes
 * back through the typed prop, so the form is open exactly while that is defined. Only whether the
 * details are open and whether the form was opened by a press is state of its own.
 */
import { type ReactNode, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { Amount } from "../account/figures.tsx";
import type { ToolArgs } from "../base/data/tools.ts";
import { formatNumber, formatPrice, formatSigned, lotText } from "../base/format.ts";
import { Button } from "../base/widgets/button.tsx";
import { NumberHeads } from "../base/widgets/number-heads.tsx";
import { type GridStops, GridStopsForm, type TypedGridStops } from "./grid-stops-form.tsx";
import { gridMembers, gridTitle, gridTypeText, orderCount, type RunningGrid } from "./running-grid.ts";

interface RunningGridCardProps {
  grid: RunningGrid;
  symbolName: string;
  digits: number;
  currency: string;
  /** The profit at which the expert closes it. */
  target: number | undefined;
  /** It doesn't have that for all of it yet. */
  lacksTarget: boolean;
  /** The tickets that it doesn't close then. */
  notWatched?: readonly number[];
  /** The expert has prices, as far as is known: without them it closes nothing. */
  watching: boolean;
  /** The terminal doesn't let it trade. */
  blocked?: boolean;
  /** What its closed positions have brought; NaN if that can't be told. */
  closed: number | undefined;
  /** How many of its orders the broker has dropped. */
  dropped: number;
  /**
   * Without it the row of buttons and the form are left out, even if something is typed.
   */
  can: boolean;
  /** That more of it is still being sent. */
  sending?: ReactNode;
  /** In its form for stop loss and take profit, while that is open. */
  typed: TypedGridStops | undefined;
  /**
   * An object opens the form or updates it; undefined closes it.
   */
  onType(typed: TypedGridStops | undefined): void;
  /**
   * The title arrives already translated. Stops come along only with "modify".
   */
  onAction(title: string, action: ToolArgs<"preview_grid_action">["action"], stops?: GridStops): void;
}

/**
 * The states are tested from the widest to the narrowest: no connection, then blocked trading,
 * then orders that lack the target. The first two return early, since exceptions mean nothing
 * while no order is watched.
 */
function targetText(target: number, props: RunningGridCardProps): string {
  const { currency, lacksTarget, notWatched, watching, blocked } = props;
  const figures = { n: formatSigned(target), currency };
  if (!watching) return t("{n} {currency}, tidak dipantau sampai MT5 terhubung lagi", figures);
  if (blocked) return t("{n} {currency}, tidak dipantau selama MT5 memblokir trading", figures);
  const text = lacksTarget
    ? t("{n} {currency}, belum dipantau EA untuk semua order", figures)
    : t("{n} {currency}, dipantau EA selama MT5 berjalan di akun ini", figures);
  // The phrase brings the first # and the join the others, so [8, 9] ends as "#8, #9". Leave
  // notWatched undefined when there are no exceptions, as an empty list passes this test too.
  return text + (notWatched ? t(", kecuali #{tickets}", { tickets: notWatched.join(", #") }) : "");
}

/**
 * Dropped orders are added to the total: with three distinct tickets, one of them filled, and two
 * dropped, it reads 1 of 5. Closed and target are compared with undefined, so a 0 still gets its
 * row, and so does a NaN in closed.
 */
export function RunningGridCard(props: RunningGridCardProps) {
  const { grid, symbolName, digits, currency, target, closed, dropped, can } = props;
  const { filled } = grid;
  // Follows the details element, so the table is sorted and built only while it is open.
  const [detailed, setDetailed] = useState(false);
  return (
    <article className="running-grid" aria-label={`${gridTitle(grid)} ${symbolName}`} data-grid-side={grid.side}>
      <header>
        <h4>{gridTitle(grid)}</h4>
        <span className="running-grid-type">{gridTypeText(grid)}</span>
        <span className="muted">{symbolName}</span>
      </header>
      <dl className="grid-figures">
        <dt>{t("Terbuka")}</dt>
        <dd>
          {t("{n} dari {total}", { n: filled, total: orderCount(grid) + dropped })}
          {filled > 0 && ` (${lotText(grid.volume_filled)} lot)`}
          {dropped > 0 && t(", {n} hilang", { n: dropped })}
        </dd>
        {grid.average_open !== null && (
          <>
            <dt>{t("Harga rata-rata terisi")}</dt>
            <dd>{formatNumber(grid.average_open, digits)}</dd>
          </>
        )}
        {filled > 0 && (
          <>
            <dt>Floating</dt>
            <dd>
              <Amount value={grid.floating} currency={currency} />
            </dd>
          </>
        )}
        {closed !== undefined && (
          <>
            <dt>{t("Sudah ditutup sebelumnya")}</dt>
            <dd>
              <Amount value={closed} currency={currency} />
            </dd>
          </>
        )}
        {target !== undefined && (
          <>
            <dt>{t("Target total")}</dt>
            <dd>{targetText(target, props)}</dd>
          </>
        )}
      </dl>
      {can && <Actions {...props} />}
      {props.sending}
      <details onToggle={({ currentTarget }) => setDetailed(currentTarget.open)}>
        <summary>{t("Rincian {n} order", { n: orderCount(grid) })}</summary>
        {detailed && <Members grid={grid} digits={digits} />}
      </details>
    </article>
  );
}

/**
 * Buttons for a grid's waiting orders, its positions or both, the first two shown only when there
 * is something to act on. Submitting the form leaves it open; it goes when the caller clears
 * typed.
 */
function Actions({ grid, digits, typed, onType, onAction }: RunningGridCardProps) {
  const { filled, waiting } = grid;
  const name = gridTitle(grid);
  const buttons = useRef<HTMLDivElement>(null);
  // Starts false, so a form that is already open when the card appears doesn't take the focus.
  const [opened, setOpened] = useState(false);
  // Two empty strings are enough to open the form, because the object that holds them is truthy.
  const begin = () => {
    setOpened(true);
    onType({ sl: "", tp: "" });
  };
  // Serves the toggle, the form's cancel button and its layer alike. The focus moves first, since
  // it would be lost with the field once the form is gone. The toggle must stay the first button
  // in the row for this to find it.
  const endEditing = () => {
    buttons.current?.querySelector("button")?.focus();
    onType(undefined);
  };
  return (
    <>
      <div ref={buttons} className="running-grid-actions">
        <Button small aria-expanded={typed !== undefined} onClick={typed ? endEditing : begin}>
          {t("Ubah SL / TP semua")}
        </Button>
        {waiting > 0 && (
          <Button
            small
            onClick={() => onAction(t("Batalkan {n} order menunggu, {name}", { n: waiting, name }), "cancel")}
          >
            {t("Batalkan {n} order menunggu", { n: waiting })}
          </Button>
        )}
        {filled > 0 && (
          <Button small onClick={() => onAction(t("Tutup {n} posisi, {name}", { n: filled, name }), "close")}>
            {t("Tutup {n} posisi", { n: filled })}
          </Button>
        )}
        <Button
          small
          kind="danger"
          onClick={() => onAction(t("Tutup {name}: posisi dan order", { name }), "close_all")}
        >
          {t("Tutup grid")}
        </Button>
      </div>
      {typed && (
        <GridStopsForm
          {...{ digits, typed, opened, onType }}
          onCancel={endEditing}
          onSubmit={(stops) => onAction(t("Ubah SL / TP seisi {name}", { name }), "modify", stops)}
        />
      )}
    </>
  );
}

/**
 * An order filled in part has two rows here, its position and its rest, under one ticket. The key
 * therefore joins kind and ticket, and there can be more rows than the summary counts. Only
 * positions have a profit to show.
 */
function Members({ grid, digits }: { grid: RunningGrid; digits: number }) {
  return (
    <div className="running-grid-members">
      <table>
        <thead>
          <tr>
            <th>Status</th>
            <NumberHeads names={[t("Harga"), "Lot", "SL", "TP", "P/L"]} />
          </tr>
        </thead>
        <tbody>
          {gridMembers(grid).map((member) => (
            <tr key={`${member.kind}${member.ticket}`} data-filled={member.kind === "position" || undefined}>
              <td>{member.kind === "position" ? t("Terisi") : t("Menunggu")}</td>
              <td className="num">{formatNumber(member.price_open, digits)}</td>
              <td className="num">{lotText(member.volume)}</td>
              <td className="num">{formatPrice(member.sl, digits)}</td>
              <td className="num">{formatPrice(member.tp, digits)}</td>
              <td className="num">{member.kind === "position" ? <Amount value={member.profit} /> : "–"}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
