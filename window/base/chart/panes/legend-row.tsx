/*
 * Renders a study's row in the legend: its name, its error if there is one, its values at one bar
 * and the buttons that act on it. `StudyLegendRow` passes on to `StudyButtons` only what the
 * buttons need, not the bar, so that `memo` can skip them while the values change. A press leaves
 * through `onStudy` with the study's uid and an action. No state is kept here: the row looks
 * different only once new props come in.
 */
import { memo } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber } from "../../format.ts";
import { IconButton } from "../../widgets/button.tsx";
import { Icon, type IconName } from "../../widgets/icons.tsx";
import { SINGLE_PRESS } from "../../widgets/single-press.ts";
import type { StudyAction, StudyView } from "../study-view.ts";

/**
 * Known from the list of panes rather than from the study, so a row on the price plot has none of
 * these. `first` and `last` disable the buttons that would move the pane further up or down.
 */
interface PanePlace {
  /** Its pane is the top one, the bottom one, the maximised one. */
  first?: boolean;
  last?: boolean;
  maxed?: boolean;
}

type OnStudy = (uid: string, action: StudyAction) => void;

interface RowButtonProps extends Partial<typeof SINGLE_PRESS> {
  text: string;
  /** The study's name. */
  of: string;
  icon: IconName;
  pressed?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

/**
 * The same buttons stand in every row, so the `aria-label` adds the study's name to tell them
 * apart. `rest` hands `disabled`, `onClick` and the fields of `SINGLE_PRESS` on to the button.
 */
export function RowButton({ text, of, icon, pressed, ...rest }: RowButtonProps) {
  return (
    <IconButton small label={text} aria-label={`${text} ${of}`} aria-pressed={pressed} {...rest}>
      <Icon name={icon} size={15} />
    </IconButton>
  );
}

/**
 * `memo` compares these one by one, so `onStudy` has to stay the same function from render to
 * render. A new arrow each time would render the buttons again with every bar.
 */
type ButtonsProps = PanePlace &
  Pick<StudyView, "uid" | "name" | "pane" | "hidden" | "collapsed"> & { onStudy: OnStudy };

// Kept apart from the row's values, which change with every bar that the crosshair passes.
const StudyButtons = memo(({ uid, name, pane, hidden, collapsed, first, last, maxed, onStudy }: ButtonsProps) => {
  // `state` is spread last, so it can add to the props before it or replace them.
  const button = (action: StudyAction, text: string, icon: IconName, state?: Partial<RowButtonProps>) => (
    <RowButton text={text} of={name} icon={icon} onClick={() => onStudy(uid, action)} {...state} />
  );
  return (
    <span className="study-row-buttons">
      {button("hide", hidden ? t("Tampilkan") : t("Sembunyikan"), hidden ? "eye-off" : "eye", { pressed: hidden })}
      {button("settings", t("Pengaturan"), "pengaturan")}
      {pane && (
        <>
          {button("up", t("Pindah ke atas"), "up", { disabled: first })}
          {button("down", t("Pindah ke bawah"), "down", { disabled: last })}
          {button("fold", collapsed ? t("Buka pane") : t("Lipat pane"), collapsed ? "unfold" : "fold", {
            pressed: collapsed,
          })}
          {button("max", maxed ? t("Kembalikan ukuran pane") : t("Perbesar pane"), maxed ? "restore" : "maximise", {
            pressed: Boolean(maxed),
          })}
        </>
      )}
      {button("remove", t("Hapus"), "t-no", SINGLE_PRESS)}
    </span>
  );
});

interface RowProps extends PanePlace {
  s: StudyView;
  /** The bar whose values show. */
  at: number;
  /** Where a pane's row stands. */
  top?: number;
  /**
   * Without it the row has no buttons.
   */
  onStudy?: OnStudy;
}

/**
 * An error, a hidden study or a folded pane empties the list of values, but the name and the
 * buttons stay, as they are the way to show or unfold it again. `collapsed` counts only for a
 * study with a pane. `place` gathers `first`, `last` and `maxed` for the buttons.
 */
export function StudyLegendRow({ s, at, top, onStudy, ...place }: RowProps) {
  const { uid, name, pane, hidden, collapsed, error } = s;
  // Plots that are hidden by default are there for their figure.
  const plots = error || hidden || (pane && collapsed) ? [] : s.plots.filter((plot) => plot.show || plot.hide);
  return (
    <div className="study-row" style={top === undefined ? undefined : { position: "absolute", top }}>
      <span className="study-row-name" data-dim={hidden || undefined}>
        {name}
      </span>
      {error && (
        <span className="study-row-error" role="alert">
          {error}
        </span>
      )}
      {plots.map(({ key, label, signed, color, values }) => (
        <span key={key} className="study-row-value" title={label}>
          {!signed && <i style={{ background: `var(--draw-${color})` }} />}
          {formatNumber(values[at], s.digits)}
        </span>
      ))}
      {onStudy && <StudyButtons {...{ uid, name, pane, hidden, collapsed, onStudy, ...place }} />}
    </div>
  );
}
