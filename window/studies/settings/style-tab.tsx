/*
 * Lists a study's plots, each with a box to show it and the choices of colour, width and dash that
 * suit it. A row shows the style that `styleOf` makes of the plot and the study's own changes, and
 * reports just the part that the user changed. `StyleTab` merges that part into the study's
 * changes and sends them on as one patch.
 */
import { useId } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { decimalsOf, formatNumber } from "../../base/format.ts";
import type { LabelledPlot } from "../definitions.ts";
import { type PlotStyle, styleOf } from "../instance.ts";
import type { TabProps } from "./tab-props.ts";

/**
 * Each number picks the CSS variable `--draw-` of that number; the spoken label counts from 1.
 */
const COLOURS = [0, 1, 2, 3, 4];
const LINE_WIDTHS = [1, 1.5, 2, 3];
/**
 * A name's place in the list is the dash number that gets stored, so reordering them would change
 * studies already set.
 */
const STUDY_DASH_LABELS = ["Garis penuh", "Putus-putus", "Titik-titik"] as const;

interface PlotRowProps {
  plot: LabelledPlot;
  style: PlotStyle;
  onStyle(change: Partial<PlotStyle>): void;
}

function PlotRow({ plot: { label, kind, signed }, style, onStyle }: PlotRowProps) {
  // Radio buttons of one name exclude each other. With a name per row, choosing a colour for one
  // plot leaves the other plots' buttons alone.
  const group = useId();
  // A study or a script may come with a width that isn't offered.
  const widths = [...new Set([...LINE_WIDTHS, style.width])].sort();
  // A signed plot is coloured by its rise and fall, so it offers no colour. Width and dash are
  // offered for lines only.
  return (
    <li>
      <label>
        <input type="checkbox" checked={style.show} onChange={({ target }) => onStyle({ show: target.checked })} />
        {label}
      </label>
      {signed ? (
        <small>{t("Warna mengikuti naik dan turun")}</small>
      ) : (
        <div role="radiogroup" aria-label={t("Warna {label}", { label })}>
          {COLOURS.map((color) => (
            <input
              key={color}
              type="radio"
              name={group}
              aria-label={t("Warna {n}", { n: color + 1 })}
              style={{ color: `var(--draw-${color})` }}
              checked={color === style.color}
              onChange={() => onStyle({ color })}
            />
          ))}
        </div>
      )}
      {kind === "line" && (
        <>
          <select
            aria-label={t("Tebal {label}", { label })}
            value={style.width}
            onChange={({ target }) => onStyle({ width: Number(target.value) })}
          >
            {widths.map((width) => (
              <option key={width} value={width}>{`${formatNumber(width, decimalsOf(width))} px`}</option>
            ))}
          </select>
          <select
            aria-label={t("Gaya garis {label}", { label })}
            value={style.dash}
            onChange={({ target }) => onStyle({ dash: Number(target.value) })}
          >
            {STUDY_DASH_LABELS.map((name, dash) => (
              <option key={name} value={dash}>
                {t(name)}
              </option>
            ))}
          </select>
        </>
      )}
    </li>
  );
}

/**
 * Merges at two levels, so that other plots and earlier changes to this one stay: `{ p0: { color:
 * 2 } }` with a new width of 3 becomes `{ p0: { color: 2, width: 3 } }`. Only changes are stored,
 * not the full style.
 */
export function StyleTab({ study: { style }, def, onPatch }: TabProps) {
  return (
    <ul className="study-styles">
      {def.plots.map((plot) => (
        <PlotRow
          key={plot.key}
          plot={plot}
          style={styleOf(plot, style)}
          onStyle={(change) => onPatch({ style: { ...style, [plot.key]: { ...style[plot.key], ...change } } })}
        />
      ))}
    </ul>
  );
}
