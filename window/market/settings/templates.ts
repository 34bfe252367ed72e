import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { type ChartSettings, normalizeChartSettings } from "../../base/chart-settings.ts";
import { stored } from "../../base/state/stored.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { tooLong } from "../../base/widgets/limited-text.tsx";
import { offerTakeBack } from "../../base/widgets/take-back.tsx";

export const MAX_TEMPLATES = 20;
export const TEMPLATE_NAME_LENGTH = 30;

type Templates = Record<string, ChartSettings>;

const read = (value: unknown): Templates =>
  Object.fromEntries(
    Object.entries(isRecord(value) ? value : {})
      .slice(0, MAX_TEMPLATES)
      .map(([name, settings]) => [name, normalizeChartSettings(settings)]),
  );

/** Settings that the user keeps under a name. */
export const chartTemplates = stored("zuv.chart.templates", z.unknown().transform(read), {});

/** Whether the list is full: a further template would be cut off when the list is next read. */
export const noRoomFor = (templates: Templates, name: string): boolean =>
  Object.keys(templates).length >= MAX_TEMPLATES && !Object.hasOwn(templates, name);

/** A known name keeps its place in the list. Answers whether it was taken. */
export function saveTemplate(typed: string, settings: ChartSettings): boolean {
  const name = typed.trim();
  if (!name || tooLong(name, TEMPLATE_NAME_LENGTH) || noRoomFor(chartTemplates.get(), name)) return false;
  chartTemplates.patch({ [name]: normalizeChartSettings(settings) });
  return true;
}

export function deleteTemplate(name: string): void {
  const { [name]: deleted, ...others } = chartTemplates.get();
  chartTemplates.set(others);
  const back = async () => {
    const present = chartTemplates.get();
    if (noRoomFor(present, name)) {
      throw new Error(t("Paling banyak {n} template. Hapus satu dulu.", { n: MAX_TEMPLATES }));
    }
    chartTemplates.set({ [name]: deleted, ...present });
  };
  offerTakeBack({ text: t("{name} dihapus.", { name }), back, ai: AI_DENY });
}
