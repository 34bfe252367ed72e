import type { DrawingSource } from "../../../shared/drawings.ts";
import { aiSourceText } from "../record.ts";
import "./list.css";

/** With a source, it tells which AI it was. */
export const AiBadge = ({ source }: { source?: DrawingSource }) => (
  <span className="dw-ai" title={source && aiSourceText(source)}>
    AI
  </span>
);
