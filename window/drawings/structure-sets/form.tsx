/*
 * Lets the user choose what a structure drawing consists of and start it. The layer, density and
 * AI choices are written straight to the shared options, so they outlive the form, and the button
 * that opens it and the set cards read them from there. Only the layers are passed on by the form
 * itself, after those that don't suit the timeframe are taken out. The caller does the drawing and
 * answers with an error text or nothing.
 */
import { useState } from "react";
import { ANALYSIS_LAYERS, type AnalysisLayer } from "../../../core/analysis/chart-analysis.ts";
import { LANGUAGES, t } from "../../../shared/i18n/t.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { fitsTimeframe, isBrokerTimeframe, layerHint, layerName, layersWhere } from "./layers.ts";
import { structureOptions } from "./options.ts";
import { Swatch } from "./swatch.tsx";

/**
 * A layer that doesn't fit the timeframe is shown unticked and disabled, but its stored choice
 * stays. Sessions ticked on H1 thus look off on H4 and are ticked again back on H1.
 */
function LayerChoice({ tf }: { tf: string }) {
  const { layers } = structureOptions.use();
  // Rebuilds the whole list rather than appending to it, so the layers keep their fixed order
  // whatever the order of the clicks, and none can be in it twice.
  const choose = (layer: AnalysisLayer, on: boolean) =>
    structureOptions.patch({ layers: layersWhere((one) => (one === layer ? on : layers.includes(one))) });
  return (
    <fieldset>
      <legend>{t("Lapisan")}</legend>
      {ANALYSIS_LAYERS.map((layer) => (
        <label key={layer} className="structure-choice">
          <input
            type="checkbox"
            disabled={!fitsTimeframe(layer, tf)}
            checked={layers.includes(layer) && fitsTimeframe(layer, tf)}
            onChange={(event) => choose(layer, event.target.checked)}
          />
          <span>
            <Swatch layer={layer} /> {layerName(layer)}
          </span>
          <small>{layerHint(layer)}</small>
        </label>
      ))}
    </fieldset>
  );
}

/**
 * The same density is used when a card redraws an existing set, so a change here also affects the
 * next refresh there.
 */
function DensityChoice() {
  const { density } = structureOptions.use();
  return (
    <div>
      <div className="structure-row">
        {t("Kepadatan")}
        <SegmentedChoice
          label={t("Kepadatan")}
          value={density}
          options={[
            { value: "compact", label: t("Ringkas") },
            { value: "full", label: t("Lengkap") },
          ]}
          onChange={(density) => structureOptions.patch({ density })}
        />
      </div>
      <small>
        {density === "full"
          ? t("Lengkap: semua yang ditemukan, paling banyak 30 gambar.")
          : t("Ringkas: hanya yang terdekat dari harga.")}
      </small>
    </div>
  );
}

/**
 * Turning the question off only disables the language choice; the chosen language is kept for the
 * next time.
 */
function AskChoice() {
  const { ask, lang } = structureOptions.use();
  return (
    <div>
      <label className="structure-choice">
        <input
          type="checkbox"
          checked={ask}
          onChange={(event) => structureOptions.patch({ ask: event.target.checked })}
        />
        <span>{t("Minta AI menjelaskan setelah digambar")}</span>
        <small>{t("Membuka Terminal AI dan memakai kuota AI Anda.")}</small>
      </label>
      <fieldset className="structure-row" disabled={!ask}>
        {t("Bahasa jawaban")}
        <SegmentedChoice
          label={t("Bahasa jawaban")}
          value={lang}
          options={LANGUAGES}
          onChange={(lang) => structureOptions.patch({ lang })}
        />
      </fieldset>
    </div>
  );
}

interface StructureFormProps {
  /** Empty until the broker has named it. */
  symbol: string;
  tf: string;
  /** This timeframe has a set already. */
  drawn: boolean;
  /**
   * Held by the caller, so it survives the remount of this form when the symbol or timeframe
   * changes during a drawing.
   */
  busy: boolean;
  /** Answers why it failed. */
  onDraw(layers: AnalysisLayer[]): Promise<string | undefined>;
}

/** What is to be drawn, and the button that draws it. */
export function StructureForm({ symbol, tf, drawn, busy, onDraw }: StructureFormProps) {
  const [error, setError] = useState<string>();
  const { layers: chosen, ask } = structureOptions.use();
  // Filtered again because the stored choice may hold a layer that is disabled here: structure and
  // sessions on H4 leave structure alone, and sessions alone leave an empty list, which disables
  // the button.
  const layers = layersWhere((layer) => chosen.includes(layer) && fitsTimeframe(layer, tf));

  async function draw() {
    // Clears the former error first, so that it isn't on screen during a new attempt. The answer
    // is undefined on success, which leaves it cleared.
    setError(undefined);
    setError(await onDraw(layers));
  }

  // The AI attributes are put on the button only while the question is ticked, as only then can a
  // press lead to a prompt.
  return (
    <>
      <header>
        <h3>{t("Struktur chart")}</h3>
        <small>{t("{symbol} {tf}, dihitung langsung dari candle.", { symbol, tf })}</small>
      </header>
      <LayerChoice tf={tf} />
      <DensityChoice />
      <AskChoice />
      {!isBrokerTimeframe(tf) && (
        <p className="warn">{t("Struktur tersedia di timeframe MetaTrader, M1 sampai MN1.")}</p>
      )}
      {error && <ErrorText>{error}</ErrorText>}
      <Button
        kind="main"
        disabled={!symbol || !isBrokerTimeframe(tf) || busy || layers.length === 0}
        onClick={draw}
        {...(ask && aiConfirm("terminalInput"))}
      >
        {busy ? t("Menggambar…") : drawn ? t("Gambar ulang") : t("Gambar di chart")}
      </Button>
    </>
  );
}
