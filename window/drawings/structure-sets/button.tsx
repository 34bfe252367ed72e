/*
 * Shows a toolbar button that opens a popover with the structure form, and carries out what the
 * form asks for. A press sets the anchor, which both places the popover and marks it as open. The
 * form hands its layers to the drawing function, which adds the stored density; success closes the
 * popover, while a failure goes back to the form as text.
 */
import { useState } from "react";
import { type AnalysisLayer, analysisSet } from "../../../core/analysis/chart-analysis.ts";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { LineIcon } from "../../base/widgets/icons.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { hideDraw } from "../prefs.ts";
import type { ChartDrawings } from "../store/chart-drawings.ts";
import { StructureForm } from "./form.tsx";
import { isBrokerTimeframe } from "./layers.ts";
import { structureOptions } from "./options.ts";
import { drawStructureSet, structureExplainPrompt } from "./sets.ts";

const SWINGS = "M3 19l5-9 4 5.5L19.5 4M8 10h2M13 10h8";

interface StructureButtonProps {
  drawings: ChartDrawings;
  tf: string;
  /** The class of the word beside the icon. */
  wordClass: string;
  onMsg(text: string): void;
  /** Hands a prompt to the terminal's AI. */
  onAsk(prompt: string): void;
}

/** Draws the chart's structure as one set. */
export function StructureButton({ drawings, tf, wordClass, onMsg, onAsk }: StructureButtonProps) {
  const { symbol } = drawings;
  const [anchor, setAnchor] = useState<Element>();
  const [busy, setBusy] = useState(false);
  // Only the set of the chart's own timeframe counts: one drawn for H1 leaves this false on M15.
  const drawn = drawings.state.usePart(({ list }) => list.some(({ set }) => set === analysisSet(tf)));

  async function draw(layers: AnalysisLayer[]): Promise<string | undefined> {
    if (!isBrokerTimeframe(tf)) return;
    // Read once at the press, so flipping the AI choice while the set is being drawn doesn't alter
    // this run.
    const { density, ask, lang } = structureOptions.get();
    setBusy(true);
    const result = await drawStructureSet(symbol, tf, { layers, density });
    setBusy(false);
    // Returned before the anchor is cleared, so the popover stays open and the form can show the
    // reason.
    if (!result.ok) return result.error;
    setAnchor(undefined);
    if (result.drawn === 0) onMsg(t("Tidak ada struktur yang bisa digambar dari candle {tf} saat ini.", { tf }));
    else {
      hideDraw.set(false);
      onMsg(t("{n} gambar struktur di chart {tf}. Kelola di tab Gambar.", { n: result.drawn, tf }));
      if (ask) onAsk(structureExplainPrompt(symbol, tf, lang));
    }
  }

  // The key remounts the form on another symbol or timeframe, which drops an error that belonged
  // to the former chart.
  return (
    <>
      <Tip text={t("Gambar struktur chart sebagai satu set")}>
        <Button
          kind="quiet"
          aria-label={t("Struktur chart")}
          aria-haspopup="dialog"
          aria-expanded={anchor !== undefined}
          onClick={({ currentTarget }) => setAnchor(anchor ? undefined : currentTarget)}
        >
          <LineIcon path={SWINGS} size={18} />
          <span className={wordClass}>{t("Struktur")}</span>
        </Button>
      </Tip>
      {anchor && (
        <Popover
          label={t("Struktur chart")}
          className="structure-form"
          anchor={anchor}
          onClose={() => setAnchor(undefined)}
        >
          <StructureForm key={`${symbol} ${tf}`} {...{ symbol, tf, drawn, busy }} onDraw={draw} />
        </Popover>
      )}
    </>
  );
}
