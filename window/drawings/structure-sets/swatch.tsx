/*
 * Paints an empty element in the layer's colour, set inline for each layer.
 */
import type { AnalysisLayer } from "../../../core/analysis/chart-analysis.ts";
import { layerColor } from "./layers.ts";
import "./structure.css";

export const Swatch = ({ layer }: { layer: AnalysisLayer }) => (
  <i className="structure-swatch" style={{ background: layerColor(layer) }} />
);
