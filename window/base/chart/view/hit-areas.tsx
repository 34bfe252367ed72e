// biome-ignore-all lint/a11y/noStaticElementInteractions: these are for the pointer; the keys are the surface's
import type { MouseEvent, PointerEvent } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { placeAt } from "../marks/place-at.ts";
import type { CandleChartProps } from "../props.ts";
import { longTimeLabel } from "../scales/time-axis.ts";
import type { ChartView } from "./chart-view.ts";
import { panDrag, priceAxisDrag, timeAxisDrag } from "./gestures.ts";
import { AXIS_W, TIME_AXIS_H } from "./layout.ts";
import { capture } from "./pointer.ts";

interface HitAreasProps extends Pick<CandleChartProps, "onMenu" | "onAxisMenu"> {
  view: ChartView;
}

/** The unseen rectangles over the plot, the panes and the two axes. */
export function HitAreas({ view, onMenu, onAxisMenu }: HitAreasProps) {
  // The panes lie between `plotBottom` and `bottom`; without panes the two are equal and that
  // rectangle has no height.
  const { plotW, plotBottom, bottom } = view.scene.usePart((scene) => scene.layout);
  // Both are passed on without the camera, so they must not depend on being called as its methods.
  const { reset, autoPrice } = view.camera;

  // The three ways to begin a drag share one signature, so the rectangle pressed decides what the
  // hand moves.
  const drags = (begin: typeof panDrag) => (event: PointerEvent) => {
    // Other buttons start no drag, which leaves the right one to the context menus.
    if (event.button !== 0) return;
    // With capture, moves and the release are still heard once the pointer has left the rectangle.
    capture(event);
    view.hands.press(begin, event);
  };

  // The scene is read at the click, so the menu gets the mappings of that moment, without this
  // component having to follow them.
  function openMenu(event: MouseEvent) {
    event.preventDefault();
    const scene = view.scene.get();
    const { geo } = scene;
    const { px: x, py: y } = geo.local(event);
    // A pixel falls between bars, so the index is rounded: 41.6 gives the time of bar 42.
    const timeText = longTimeLabel(scene, Math.round(geo.indexOfX(x)));
    onMenu?.({ ...placeAt(geo, x, y), timeText, x, y, clientX: event.clientX, clientY: event.clientY, reset });
  }

  const axisMenu = (axis: "price" | "time") => (event: MouseEvent) => {
    event.preventDefault();
    onAxisMenu?.(axis, { clientX: event.clientX, clientY: event.clientY, reset, auto: autoPrice });
  };

  // The panes' rectangle shares the plot's drag and double click, but has no context menu of its
  // own.
  return (
    <g className="chart-hit">
      <g className="chart-plot" onPointerDown={drags(panDrag)} onDoubleClick={reset}>
        <rect y={plotBottom} width={plotW} height={Math.max(0, bottom - plotBottom)} />
        <rect width={plotW} height={plotBottom} onContextMenu={openMenu} />
      </g>
      <rect
        className="chart-price-axis"
        x={plotW}
        width={AXIS_W}
        height={plotBottom}
        onPointerDown={drags(priceAxisDrag)}
        onDoubleClick={autoPrice}
        onContextMenu={axisMenu("price")}
      >
        <title>
          {t("Tarik untuk mengatur skala harga; dobel klik untuk skala otomatis; klik kanan untuk pilihan skala")}
        </title>
      </rect>
      <rect
        className="chart-time-axis"
        y={bottom}
        width={plotW}
        height={TIME_AXIS_H}
        onPointerDown={drags(timeAxisDrag)}
        onDoubleClick={reset}
        onContextMenu={axisMenu("time")}
      >
        <title>{t("Tarik untuk zoom; dobel klik untuk kembali ke candle terbaru; klik kanan untuk zona waktu")}</title>
      </rect>
    </g>
  );
}
