/*
 * Draws one trade's line on the chart, the plate of buttons and level handles that goes with it,
 * and the name and badge of a crowd of entries that stand close together. Lines and plates take
 * their pointer handlers from one function, so hover, click and context menu act alike on both.
 * Selection, hover and the open list live in the stage's TradeHand, while a drag in progress is
 * read from the stage. What the user does leaves through the stage's callbacks: a drop through
 * onMove, a close through onClose, a menu through onMenu.
 */
import { type MouseEvent, useLayoutEffect, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import { HitLine, LineSlider, type LineStage } from "../../base/chart/lines/line-slider.tsx";
import { PlotBox, PlotButton, PlotIcon } from "../../base/chart/lines/plot-button.tsx";
import type { TradeLineActions } from "./actions.ts";
import { BADGE_W, CLOSE_W, HANDLE_W, type LineRow, type RowButtons, type RowCrowd } from "./rows.ts";
import type { TradeHand } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/** What every part of the trades' lines works with. */
export interface TradeStage extends LineStage, TradeLineActions {
  /**
   * Shared by rows, plates and badges, so that a trade chosen on one of them shows as chosen on
   * the others.
   */
  trades: TradeHand;
}

/**
 * Pixels that the plate reaches past its buttons at either end.
 */
const PLATE_MARGIN = 5;

/** The row that a press on this one means: in a crowd the chosen one, wherever it is pressed. */
const meantBy = (row: LineRow, crowd: RowCrowd | undefined, { trades }: TradeStage): LineRow | undefined =>
  crowd ? crowd.rows.find(({ line }) => line.owner === trades.state.get().selected) : row;

/** What the pointer does on any part of a row. */
function rowEvents(row: LineRow, crowd: RowCrowd | undefined, stage: TradeStage) {
  // In a crowd where no member is selected, a click or a context menu opens the list to choose
  // from. Once one is selected, a click on a line that can't be dragged does nothing, and the menu
  // is that member's, even if another row was pressed.
  const { trades, onMenu } = stage;
  const { line, buttons } = row;
  // Anchored to the element that carries the handler, not to the child that was hit, so the list
  // opens from the whole row.
  const choose = ({ currentTarget }: MouseEvent) => crowd && trades.toggleList({ id: crowd.id, anchor: currentTarget });
  return {
    onPointerEnter: () => trades.hover(line.owner),
    onPointerLeave: () => trades.hover(undefined),
    onClick(event: MouseEvent) {
      // An order's line can be taken by itself, and a click also ends its drag.
      if (!crowd || line.drag) buttons && trades.select(buttons.owner);
      else if (!meantBy(row, crowd, stage)) choose(event);
    },
    // Without onMenu the event goes on untouched. With it, the browser's own menu is held back and
    // elements further up don't hear of the event, so one press can't open two menus.
    onContextMenu(event: MouseEvent) {
      if (!onMenu) return;
      event.preventDefault();
      event.stopPropagation();
      const meant = meantBy(row, crowd, stage);
      if (meant) onMenu(meant.line, { clientX: event.clientX, clientY: event.clientY });
      else choose(event);
    },
  };
}

interface TradeRowProps {
  row: LineRow;
  crowd: RowCrowd | undefined;
  stage: TradeStage;
  active: boolean;
}

/**
 * A line that can be dragged becomes a slider, any other a plain band with a title. On a drop,
 * onMove gets the line at the price that the slider gives as the start, and the new price apart
 * from it.
 */
export function TradeRow({ row, crowd, stage, active }: TradeRowProps) {
  const { line, y, from, to } = row;
  const named = (name: string) => (line.tip ? `${name}, ${line.tip}` : name);
  const label = named(line.label);
  // Its label tells what the price from before would come to.
  const isMoved = stage.drag?.id === line.id && stage.drag.moved;
  // Used by both forms below. The label's rectangle belongs to it, so a line can be taken by its
  // label too.
  const hit = (
    <>
      <HitLine y={y} from={from} to={to} />
      {row.label && <rect className="line-name" {...row.label} />}
    </>
  );
  // With a member selected, every row of the crowd is active. The `|| undefined` leaves the
  // attribute out, as React would write a false one as "false" and a selector for its presence
  // would still match.
  return (
    <g
      data-line={line.id}
      data-active={active || (crowd && meantBy(row, crowd, stage) !== undefined) || undefined}
      {...rowEvents(row, crowd, stage)}
    >
      {line.drag ? (
        <LineSlider
          line={line}
          stage={stage}
          className={`line-${line.kind}`}
          onMove={(price, from) => stage.onMove?.({ ...line, price: from }, price)}
          onLost={stage.onLost}
          name={t("Geser {label}", { label: isMoved && line.name ? named(line.name) : label })}
          tip={t(
            "{label}. Tarik, atau fokus lalu panah atas dan bawah kemudian Enter. Perubahan baru dikirim setelah Anda menyetujuinya di slip.",
            { label },
          )}
        >
          {hit}
        </LineSlider>
      ) : (
        <g className="line-band">
          <title>{label}</title>
          {hit}
        </g>
      )}
    </g>
  );
}

/**
 * The button from which a stop loss or take profit is pulled out of the entry's line.
 */
function LevelHandle({ line, x, row, stage }: { line: TradeLine; x: number; row: LineRow; stage: TradeStage }) {
  const { drag, scale } = stage;
  // Follows the price under the hand once it has really moved; until then it stays at the height
  // of its row.
  const y = drag?.id === line.id && drag.moved ? scale.y(drag.price) : row.y;
  const what = line.kind === "sl" ? "stop loss" : "take profit";
  // A level that isn't set has price 0. Its drag starts from the entry's price instead, since one
  // from 0 would begin far off the visible scale.
  const from = line.price ? line : { ...line, price: row.line.price };
  return (
    <LineSlider
      line={from}
      stage={stage}
      className={`line-handle line-${line.kind}`}
      onMove={(price) => stage.onMove?.(from, price)}
      onLost={stage.onLost}
      name={t("Pasang {what} untuk {label}", { what, label: row.line.label })}
      tip={t("Tarik ke harga yang diinginkan untuk memasang {what}", { what })}
    >
      <PlotBox x={x} y={y} width={HANDLE_W} />
      <text x={x + HANDLE_W / 2} y={Math.round(y)}>
        {line.kind.toUpperCase()}
      </text>
    </LineSlider>
  );
}

/**
 * Milliseconds that a button must have stood in its place before a press can count as aimed.
 */
const AIM_MS = 400;

/** Whether a press on a button that came to this place is meant for it: the pointer has moved there since, and not at once. */
function useAim(place: number | undefined) {
  // Both times are kept in refs, as a change to them has nothing to redraw.
  const came = useRef(0);
  const moved = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it comes anew with each place
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the clock starts no later than the button
    // is seen in its new place.
    came.current = performance.now();
  }, [place]);
  return {
    onPointerMove: () => {
      moved.current = performance.now();
    },
    // Say the button came at 1000 and the pointer moved on it at 1100: a press at 1300 isn't
    // aimed, one at 1400 is. Without a move since 1000, no wait is long enough.
    isAimed: ({ clientX, clientY }: PagePoint) =>
      // A key.
      (clientX === 0 && clientY === 0) || (moved.current > came.current && performance.now() - came.current >= AIM_MS),
  };
}

interface TradeButtonsProps extends TradeRowProps {
  buttons: RowButtons;
}

/**
 * The plate's hit area ends at `reach`. With `to` at 100 and the line starting at 108, it ends at
 * 108 and closes the gap; with the line starting at 300 it stops at 112, so that it doesn't cover
 * the chart between.
 */
export function TradeButtons({ row, buttons, crowd, stage, active }: TradeButtonsProps) {
  const { line } = row;
  const { closeX, handles, from, to, dotX } = buttons;
  const { closeTitle = t("Tutup posisi"), onClose } = stage;
  // An inactive row passes no place, so becoming active counts as an arrival just as a shift of
  // the button does. A press that isn't aimed still reaches onClose, which is told so.
  const { onPointerMove, isAimed } = useAim(active ? closeX : undefined);
  const y = Math.round(row.y);
  // Covers the way from a short line to its buttons, so that they don't hide before the pointer is there.
  const reach = Math.max(to + PLATE_MARGIN, Math.min(row.from, to + 2 * PLATE_MARGIN + 2));
  return (
    <g className="line-buttons" data-active={active || undefined} {...rowEvents(row, crowd, stage)}>
      {!crowd && (
        <g className="line-dot">
          <rect className="line-hit" x={dotX - 8} y={y - 8} width={Math.max(16, reach - dotX + 8)} height={16} />
          <circle cx={dotX} cy={y + 0.5} r={3} />
        </g>
      )}
      <g className="line-plate">
        <rect className="line-hit" x={from} y={y - 13} width={reach - from} height={26} />
        <PlotBox x={from - PLATE_MARGIN} y={y} width={to - from + 2 * PLATE_MARGIN} height={26} round={6} />
        {closeX !== undefined && (
          <g onPointerMove={onPointerMove}>
            <PlotButton
              className="line-close"
              name={`${closeTitle}: ${line.label}`}
              tip={closeTitle}
              onPress={(at) => onClose?.(line, isAimed(at))}
            >
              <PlotBox x={closeX} y={y} width={CLOSE_W} />
              <PlotIcon name="t-no" x={closeX + CLOSE_W / 2} y={y} />
            </PlotButton>
          </g>
        )}
        {handles.map((handle) => (
          <LevelHandle key={handle.line.id} {...handle} row={row} stage={stage} />
        ))}
      </g>
    </g>
  );
}

/** Opens the list as the badge does. It lies under the lines, which can still be taken. */
export function CrowdName({ crowd: { id, label }, stage }: { crowd: RowCrowd; stage: TradeStage }) {
  // Serves click and context menu alike; stopping the event keeps what lies around the name from
  // answering as well.
  const open = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    stage.trades.toggleList({ id, anchor: event.currentTarget });
  };
  return <g {...{ onClick: open, onContextMenu: open }}>{label && <rect className="line-name" {...label} />}</g>;
}

/**
 * Shows how many entries the crowd has and opens the list, anchored to the button itself.
 */
export function CrowdBadge({ crowd, stage, open }: { crowd: RowCrowd; stage: TradeStage; open: boolean }) {
  const { id, x, members } = crowd;
  const y = Math.round(crowd.y);
  const n = members.length;
  return (
    <PlotButton
      className="line-badge"
      name={t("{n} entry berdekatan. Buka daftar untuk memilih satu", { n })}
      tip={t("{n} entry berdekatan: klik untuk memilih satu", { n })}
      expanded={open}
      onPress={(_, anchor) => stage.trades.toggleList({ id, anchor })}
    >
      <PlotBox x={x} y={y} width={BADGE_W} round={9} />
      <text x={x + 12} y={y}>
        {n}
      </text>
      <PlotIcon name="caret" x={x + 24} y={y} />
    </PlotButton>
  );
}
