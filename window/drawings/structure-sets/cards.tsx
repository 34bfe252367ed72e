/*
 * Lists the structure sets found among a symbol's drawings as cards, with controls to hide, redraw
 * or remove them. The list is grouped into sets, and each card splits its set into layers, one row
 * for each layer that has drawings. Hiding and redrawing call out from the card and report through
 * the host's message callback, while removal is left to the host. The cards keep no copy of the
 * drawings: what they show follows from the list they are given.
 */
import { useState } from "react";
import type { AnalysisLayer } from "../../../core/analysis/chart-analysis.ts";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { dayClockText } from "../../base/format.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { isAiDrawing } from "../record.ts";
import { AiBadge } from "../tools/ai-badge.tsx";
import { SmallAction } from "../tools/small-action.tsx";
import { isBrokerTimeframe, layerName, layersWhere } from "./layers.ts";
import { structureOptions } from "./options.ts";
import { drawStructureSet, type StructureSet, structureSetsOf } from "./sets.ts";
import { Swatch } from "./swatch.tsx";

interface Host {
  symbol: string;
  /** The chart's. */
  tf: string;
  onMsg(text: string): void;
  onRemove(set: StructureSet): void;
}

/**
 * One visible drawing is enough to make this false. It is true for an empty list, but rows are
 * made only for layers that have drawings.
 */
const allHidden = (drawings: readonly ChartDrawing[]) => drawings.every(({ hidden }) => hidden);

function summary({ tf, drawings }: StructureSet, chartTf: string): string {
  const n = drawings.length;
  // The default sort compares as text, so the last entry is the newest only while the stamps' text
  // order is also their time order. An empty set gives undefined, and the text then has the count
  // alone.
  const made = drawings
    .map(({ created_at }) => created_at)
    .sort()
    .at(-1);
  const count = made ? t("Dibuat {time}, {n} gambar", { time: dayClockText(made), n }) : t("{n} gambar", { n });
  return tf === chartTf ? count : `${count}. ${t("Tampil di timeframe {tf}.", { tf })}`;
}

function LayerRow({ layer, drawings, onFlip }: { layer: AnalysisLayer; drawings: ChartDrawing[]; onFlip(): void }) {
  const [name, hidden] = [layerName(layer), allHidden(drawings)];
  return (
    <li data-hidden={hidden || undefined}>
      <Swatch layer={layer} />
      <span>{name}</span>
      <small>{drawings.length}</small>
      <SmallAction
        label={hidden ? t("Tampilkan {name}", { name }) : t("Sembunyikan {name}", { name })}
        tip={hidden ? t("Tampilkan") : t("Sembunyikan")}
        icon={hidden ? "eye-off" : "eye"}
        aria-pressed={hidden}
        onClick={onFlip}
      />
    </li>
  );
}

function SetCard({ set, symbol, tf: chartTf, onMsg, onRemove }: Host & { set: StructureSet }) {
  const { tf, drawings } = set;
  const [busy, setBusy] = useState(false);
  const title = t("Struktur {tf}", { tf });
  const hidden = allHidden(drawings);
  const eye = hidden ? t("Tampilkan set di chart") : t("Sembunyikan set dari chart");
  const byAi = drawings.find(isAiDrawing);
  // Without a layer it gives the whole set, so one function serves both the card's eye and those
  // of the rows. A drawing whose layer isn't among the known ones counts in the summary but gets
  // no row.
  const of = (layer?: AnalysisLayer) => drawings.filter((drawing) => !layer || drawing.layer === layer);
  const layers = layersWhere((layer) => of(layer).length > 0);

  async function flip(layer?: AnalysisLayer) {
    if (!isBrokerTimeframe(tf)) return;
    // Decided from what is shown now: with 3 of 5 drawings hidden the action is "hide", and only
    // with all 5 hidden is it "show". So a mixed set is first hidden as a whole, and the next
    // press shows it.
    const action = allHidden(of(layer)) ? "show" : "hide";
    const answer = await callTool("update_chart_analysis", { symbol, timeframe: tf, action, layer }).catch(failed);
    if (!answer.ok) onMsg(answer.error);
  }

  // Redraws on the set's own timeframe, which may differ from the chart's. It asks for the layers
  // the set has now, not those ticked in the form, but takes the density from the current options.
  // With no known layer in the set, the key is left out instead of sending an empty list.
  async function refresh() {
    if (!isBrokerTimeframe(tf)) return;
    setBusy(true);
    const { density } = structureOptions.get();
    const result = await drawStructureSet(symbol, tf, { density, ...(layers.length > 0 && { layers }) });
    setBusy(false);
    onMsg(result.ok ? t("Struktur {tf} diperbarui, {n} gambar.", { tf, n: result.drawn }) : result.error);
  }

  return (
    <section className="structure-set" aria-label={title} {...AI_DENY}>
      <header>
        <b>{title}</b>
        {byAi && <AiBadge source={byAi.source} />}
        <SmallAction
          label={eye}
          tip={eye}
          icon={hidden ? "eye-off" : "eye"}
          aria-pressed={hidden}
          onClick={() => flip()}
        />
      </header>
      <small>{summary(set, chartTf)}</small>
      <ul>
        {layers.map((layer) => (
          <LayerRow key={layer} layer={layer} drawings={of(layer)} onFlip={() => flip(layer)} />
        ))}
      </ul>
      <footer>
        <Button small disabled={busy || !isBrokerTimeframe(tf)} onClick={refresh}>
          {busy ? t("Menggambar…") : t("Perbarui")}
        </Button>
        <Button small kind="quiet" onClick={() => onRemove(set)}>
          {t("Hapus set")}
        </Button>
      </footer>
    </section>
  );
}

/** A card for each structure set among the symbol's drawings. */
export function StructureSets({ list, ...host }: Host & { list: readonly ChartDrawing[] }) {
  // The symbol is part of the key, so a card's busy state isn't carried over to another symbol's
  // set of the same timeframe.
  return structureSetsOf(list, host.tf).map((set) => <SetCard key={`${host.symbol} ${set.tf}`} set={set} {...host} />);
}
