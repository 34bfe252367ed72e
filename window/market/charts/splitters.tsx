import { Fragment, type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from "react";
import {
  type ChartLayoutNode,
  type ChartLayoutPart,
  parseChartLayout,
  splitWeights,
} from "../../../shared/chart-layouts.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { SplitSizes } from "./arrangement.ts";
import { movedDivider } from "./divider.ts";
import "./splitters.css";

const KEY_STEP = 0.02;
/** An enlarged chart stands alone in its split, and parts whose shares come to less than 1 leave some of that empty. */
const FULL = 100;

interface Grid {
  sizes: SplitSizes | undefined;
  /** Without weights the split goes back to its default ones. */
  onSizes(path: string, weights: number[] | undefined): void;
}

interface ChartSplittersProps extends Grid {
  lay: string;
  maxed: number | null;
  /** One for each chart of the layout. */
  panes: readonly ReactNode[];
}

/** Places the charts of a layout, with dividers to drag between them. */
export function ChartSplitters({ lay, maxed, panes, ...grid }: ChartSplittersProps) {
  let next = 0;
  function place(part: ChartLayoutPart, path: string): ReactNode {
    if (part === "x") return panes[next++];
    const parts = part.kids.map((kid, k) => place(kid, `${path}.${k}`));
    return <Split node={part} {...{ path, parts, ...grid }} />;
  }
  return (
    <div className="mk-grid" data-maxed={maxed === null ? undefined : ""}>
      {place(parseChartLayout(lay), "0")}
    </div>
  );
}

interface SplitProps extends Grid {
  node: ChartLayoutNode;
  path: string;
  parts: ReactNode[];
}

/** A drag draws only this again: what stands in its parts is given from outside, and is stored once, at the end. */
function Split({ node, path, parts, sizes, onSizes }: SplitProps) {
  const box = useRef<HTMLDivElement>(null);
  const start = useRef<{ position: number; length: number }>(undefined);
  const [preview, setPreview] = useState<number[]>();
  const kept = sizes?.[path]?.length === parts.length ? sizes[path] : splitWeights(node);
  const weights = preview ?? kept;
  const columns = node.d === "c";
  const positionOf = (event: PointerEvent) => (columns ? event.clientX : event.clientY);
  const sum = (count: number) => weights.slice(0, count).reduce((total, weight) => total + weight, 0);

  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0 || !box.current) return;
    const length = columns ? box.current.clientWidth : box.current.clientHeight;
    start.current = { position: positionOf(event), length: Math.max(1, length) };
    event.currentTarget.setPointerCapture(event.pointerId);
  }
  const dragged = (event: PointerEvent, at: number) =>
    start.current && movedDivider(kept, at, (positionOf(event) - start.current.position) / start.current.length);
  function onLostPointerCapture() {
    start.current = undefined;
    setPreview(undefined);
  }
  function onKeyDown(event: KeyboardEvent, at: number) {
    const way = (columns ? ["ArrowLeft", "Enter", "ArrowRight"] : ["ArrowUp", "Enter", "ArrowDown"]).indexOf(event.key);
    if (way < 0 || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    onSizes(path, event.key === "Enter" ? undefined : movedDivider(kept, at, (way - 1) * KEY_STEP));
  }

  const hint = t("Geser untuk mengubah ukuran. Klik dua kali untuk mengembalikan.");
  return (
    <div ref={box} className="mk-split" data-split={node.d}>
      {parts.map((part, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is nothing but its place
        <Fragment key={at}>
          {at > 0 && (
            // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
            <div
              className="mk-divider"
              role="separator"
              tabIndex={0}
              title={hint}
              aria-orientation={columns ? "vertical" : "horizontal"}
              aria-valuenow={Math.round((100 * sum(at)) / sum(parts.length))}
              {...{ onPointerDown, onLostPointerCapture }}
              onPointerMove={(event) => setPreview(dragged(event, at))}
              onPointerUp={(event) => preview && onSizes(path, dragged(event, at))}
              onDoubleClick={() => onSizes(path, undefined)}
              onKeyDown={(event) => onKeyDown(event, at)}
            />
          )}
          <div className="mk-part" style={{ flexGrow: FULL * weights[at] }}>
            {part}
          </div>
        </Fragment>
      ))}
    </div>
  );
}
