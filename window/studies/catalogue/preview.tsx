/*
 * Draws a small SVG of a study worked out on the candles it is given. The paths come from sampleOf
 * and are rendered in their order, so later ones lie on top. A line of text takes their place when
 * there are none, whether for too few candles or a failed calculation.
 */
import { memo } from "react";
import type { Candle, StudyEnv } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { studyEnv } from "../../candles/study-env.ts";
import type { StudyDefinition } from "../definitions.ts";
import { sampleOf } from "./sample.ts";
import { HEIGHT, WIDTH } from "./sketch.ts";

interface PreviewProps {
  def: StudyDefinition;
  candles: readonly Candle[];
}

/**
 * Turns an exception from the study's calculation into undefined, so that one failing study shows
 * the text instead of breaking the render around it.
 */
function sampleOrNone({ def, candles }: PreviewProps, env: StudyEnv) {
  try {
    return sampleOf(def, candles, env);
  } catch (error) {
    console.error(`[zuv] no sample of ${def.id}:`, error);
    return undefined;
  }
}

/** What a study would look like on the open chart. */
export const IndicatorPreview = memo(function IndicatorPreview(props: PreviewProps) {
  const paths = sampleOrNone(props, studyEnv.use());
  if (!paths) return <p className="study-sample">{t("Pratinjau muncul saat chart sudah memuat candle.")}</p>;
  return (
    <svg
      className="study-sample"
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      role="img"
      aria-label={t("Contoh {name} pada chart yang sedang terbuka", { name: props.def.short })}
      fill="none"
      strokeLinejoin="round"
    >
      {paths.map(({ paint, d }, order) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a path is known by its place alone
        <path key={order} d={d} {...paint} />
      ))}
    </svg>
  );
});
