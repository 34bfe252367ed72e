/*
 * Shows the offered timeframes in a popover, grouped under heads that fold, below a form for
 * adding one. The menu reads stars, added intervals and folded groups from the stores in lists.ts,
 * and its buttons change them through the functions there, so no copy of that state is kept here.
 * Choosing a row reports the timeframe and closes the menu, whereas adding an interval reports it
 * and leaves the menu open.
 */
import type { KeyboardEvent, MouseEvent } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { IconButton } from "../../widgets/button.tsx";
import { Icon } from "../../widgets/icons.tsx";
import { Popover } from "../../widgets/popover.tsx";
import { Tip } from "../../widgets/tip.tsx";
import { TIMEFRAME_GROUPS, type TimeframeInfo, timeframeParts } from "../timeframes.ts";
import { IntervalForm } from "./interval-form.tsx";
import {
  customTimeframes,
  deleteCustomTimeframe,
  foldedGroups,
  offeredTimeframes,
  starredTimeframes,
  toggleFolded,
  toggleStar,
} from "./lists.ts";

/** Up and down go from one group head or timeframe to the next, past the stars that Tab stops at. */
function stepThroughRows(event: KeyboardEvent<HTMLElement>): void {
  // Undefined for other keys, which keep their usual effect.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  // Collected anew at each key press, as folding, adding and deleting change the rows. Those of a
  // folded group aren't rendered and so are passed over.
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>(".timeframe-head, .timeframe-choice")];
  // With the focus on a star or a delete button, the second selector finds the choice button of
  // the same row, so the step starts from that row.
  const at = stops.findIndex((stop) => stop.matches(":focus, li:focus-within > *"));
  // Wraps at both ends: up from the first stop gives -1, which `at` reads as the last; down from
  // the last of 10 gives 10 % 10 = 0.
  stops.at((at + step) % stops.length)?.focus();
}

interface RowProps {
  info: TimeframeInfo;
  current: boolean;
  /**
   * True for an interval from the user's own list; only such a row gets a delete button.
   */
  custom: boolean;
  starred: boolean;
  onChoose(): void;
}

function Row({ info: { id, label }, current, custom, starred, onChoose }: RowProps) {
  const remove = (event: MouseEvent) => {
    // The pressed button is about to go: keep the focus in its group.
    event.currentTarget.closest("section")?.querySelector("button")?.focus();
    // Takes its star away as well. If it is the chart's current timeframe, the row stays, because
    // the current one is always offered, but it loses its delete button.
    deleteCustomTimeframe(id);
  };
  return (
    <li className="timeframe-row">
      <button
        type="button"
        className="timeframe-choice"
        aria-current={current || undefined}
        data-autofocus={current || undefined}
        onClick={onChoose}
      >
        <b>{label}</b> <small>{timeframeParts(id)}</small>
      </button>
      {custom && (
        <IconButton
          small
          label={t("Hapus interval {tf}", { tf: label })}
          tip={t("Hapus interval ini")}
          onClick={remove}
        >
          <Icon name="t-no" size={14} />
        </IconButton>
      )}
      <Tip text={t(starred ? "Lepas dari tombol cepat" : "Jadikan tombol cepat")}>
        <button
          type="button"
          className="timeframe-star"
          aria-pressed={starred}
          aria-label={`${t(starred ? "Lepas bintang" : "Beri bintang")} ${label}`}
          onClick={() => toggleStar(id)}
        >
          <Icon name="star" size={14} />
        </button>
      </Tip>
    </li>
  );
}

interface TimeframeMenuProps {
  /**
   * Expected in its normal form: it is compared with the ids of the rows, so "M60" would mark none
   * of them as current.
   */
  value: string;
  onChange(id: string): void;
  onClose(): void;
}

export function TimeframeMenu({ value, onChange, onClose }: TimeframeMenuProps) {
  const stars = starredTimeframes.use();
  const custom = customTimeframes.use();
  const folded = foldedGroups.use();
  // Sorted from the shortest on, and filtering by group below keeps that order.
  const offered = offeredTimeframes(custom, value);

  const row = (info: TimeframeInfo) => (
    <Row
      key={info.id}
      info={info}
      current={info.id === value}
      custom={custom.includes(info.id)}
      starred={stars.includes(info.id)}
      onChoose={() => {
        onChange(info.id);
        onClose();
      }}
    />
  );

  return (
    <Popover label={t("Semua timeframe")} className="timeframe-menu" onClose={onClose}>
      <IntervalForm onAdded={onChange} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of the buttons inside it */}
      <div className="timeframe-groups" onKeyDown={stepThroughRows}>
        {TIMEFRAME_GROUPS.map((group) => (
          <section key={group}>
            <button
              type="button"
              className="timeframe-head"
              aria-expanded={!folded.includes(group)}
              onClick={() => toggleFolded(group)}
            >
              {group === "Tick" ? group : t(group)}
              <Icon name="caret" size={16} />
            </button>
            {!folded.includes(group) && <ul>{offered.filter((info) => info.group === group).map(row)}</ul>}
          </section>
        ))}
      </div>
      <p className="timeframe-hint">
        {t("Ketik angka di chart lalu Enter untuk ganti cepat: 15 = M15, 4h = H4, d = D1.")}
      </p>
    </Popover>
  );
}
