/*
 * Shows a picture on a stage and lets its user zoom and move it. Wheel, pointer, keys and buttons
 * each work out a next view with the functions of viewsOf and hand it to show, the one place that
 * stores it. The view is worked out anew on each render from the stored one, the picture's size
 * and the stage's size, and drawn as a width and an offset.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useId, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { type Point, type Size, type View, viewsOf, ZOOM_MAX, ZOOM_STEP } from "./zoom-view.ts";
import "./zoom-image.css";

/**
 * A press that travels less than this is still a click.
 */
const DRAG_PX = 4;
const ARROW_PX = 80;

interface ZoomImageProps {
  src: string;
  alt: string;
  full?: boolean;
  /** Goes to the full screen, or leaves it. */
  onFull(): void;
}

/** A picture to look into: by wheel, click, drag and keys. */
export function ZoomImage({ src, alt, full = false, onFull }: ZoomImageProps) {
  const stage = useRef<HTMLDivElement>(null);
  // A ref, since a press by itself changes nothing on screen. It holds where the press began on
  // the stage and the view at that time.
  const press = useRef<Point & { from: View; dragged: boolean }>(undefined);
  const helpId = useId();
  const [room, setRoom] = useState<Size>();
  const [size, setSize] = useState<Size>();
  /** None while the whole picture shows, so that it follows the stage's size. */
  const [zoomed, setZoomed] = useState<View>();

  // Until the picture has loaded and the stage is measured, 1 by 1 fills in, which keeps the
  // scales finite; the picture stays hidden that long.
  const views = viewsOf(size ?? { width: 1, height: 1 }, room ?? { width: 1, height: 1 });
  // Clamped again here because the stage may have changed its size since the view was stored.
  const view = zoomed ? views.clampView(zoomed) : views.fit;
  const atFit = views.atFit(view);
  const show = (next: View) => setZoomed(size && !views.atFit(next) ? next : undefined);
  const zoomBy = (factor: number, around?: Point) => show(views.zoomTo(view, view.s * factor, around));
  // Takes the view to start from, as a drag adds its whole distance to the view at the press,
  // while an arrow key adds a step to the current one.
  const moveBy = (from: View, x: number, y: number) =>
    show(views.clampView({ s: from.s, x: from.x + x, y: from.y + y }));
  const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { x = 0, y = 0 } = stage.current?.getBoundingClientRect() ?? {};
    return { x: clientX - x, y: clientY - y };
  };

  // An effect event, so that the listener, added only once, still works with the latest view and
  // sizes.
  const onWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    // The exponential makes equal turns back and forth cancel out: a deltaY of -100 zooms by about
    // 1.25, and +100 undoes it. Browsers report a trackpad pinch as a wheel with ctrlKey and small
    // deltas, hence the larger factor.
    zoomBy(Math.exp(-event.deltaY * (event.ctrlKey ? 0.01 : 0.0022)), pointOf(event));
  });
  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    // The observer also reports once when it starts, which gives room its first value.
    const observer = new ResizeObserver(() => setRoom({ width: element.clientWidth, height: element.clientHeight }));
    observer.observe(element);
    // React's own listener is passive, and couldn't keep the page from scrolling.
    element.addEventListener("wheel", onWheel, { passive: false });
    return () => {
      observer.disconnect();
      element.removeEventListener("wheel", onWheel);
    };
  }, []);

  const pointer = {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      // Keeps the moves coming when the pointer leaves the stage during a drag.
      event.currentTarget.setPointerCapture(event.pointerId);
      press.current = { ...pointOf(event), from: view, dragged: false };
    },
    onPointerMove(event: PointerEvent) {
      const held = press.current;
      if (!held) return;
      const { x, y } = pointOf(event);
      // Once a drag, it stays one, even if the pointer returns to its start, so letting go there
      // doesn't count as a click.
      held.dragged ||= Math.hypot(x - held.x, y - held.y) >= DRAG_PX;
      if (held.dragged) moveBy(held.from, x - held.x, y - held.y);
    },
    onPointerUp(event: PointerEvent) {
      // A click steps in at its point from the whole picture, and goes back to the whole from any
      // closer view.
      if (press.current?.dragged === false) show(atFit ? views.stepIn(view, pointOf(event)) : views.fit);
    },
    // Comes after the release and also when the browser cancels the press, so both end here.
    // Clearing it any earlier would lose the click that onPointerUp looks for.
    onLostPointerCapture() {
      press.current = undefined;
    },
  };

  const keys: Record<string, (() => void) | undefined> = {
    "+": () => zoomBy(ZOOM_STEP),
    "=": () => zoomBy(ZOOM_STEP),
    "-": () => zoomBy(1 / ZOOM_STEP),
    _: () => zoomBy(1 / ZOOM_STEP),
    0: () => show(views.fit),
    // The picture moves against the arrow, so that the left key brings its left side into sight.
    arrowleft: () => moveBy(view, ARROW_PX, 0),
    arrowright: () => moveBy(view, -ARROW_PX, 0),
    arrowup: () => moveBy(view, 0, ARROW_PX),
    arrowdown: () => moveBy(view, 0, -ARROW_PX),
    f: full ? undefined : onFull,
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const run = keys[event.key.toLowerCase()];
    // Combinations such as Ctrl and + are left to the browser, as are keys without an entry here.
    if (!run || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    run();
  };

  return (
    <figure className="zoom-image" onKeyDown={onKeyDown}>
      <div
        ref={stage}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys move and zoom it
        tabIndex={0}
        className="zoom-stage"
        role="img"
        aria-label={alt}
        aria-describedby={helpId}
        data-zoomed={!atFit}
        data-autofocus
        {...pointer}
      >
        <img
          src={src}
          alt=""
          draggable={false}
          hidden={!size || !room}
          style={{ width: (size?.width ?? 0) * view.s, translate: `${view.x}px ${view.y}px` }}
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => setSize({ width, height })}
        />
      </div>
      <fieldset className="zoom-tools" aria-label={t("Ukuran gambar")}>
        <IconButton label={t("Perkecil")} disabled={atFit} onClick={() => zoomBy(1 / ZOOM_STEP)}>
          <Icon name="minus" size={16} />
        </IconButton>
        <span>{size ? `${Math.round(view.s * 100)}%` : "–"}</span>
        <IconButton label={t("Perbesar")} disabled={view.s >= ZOOM_MAX} onClick={() => show(views.stepIn(view))}>
          <Icon name="plus" size={16} />
        </IconButton>
        <Button kind="quiet" disabled={atFit} onClick={() => show(views.fit)}>
          {t("Lihat utuh")}
        </Button>
        <IconButton label={full ? t("Keluar layar penuh") : t("Layar penuh")} onClick={onFull}>
          <Icon name={full ? "restore" : "maximise"} size={16} />
        </IconButton>
      </fieldset>
      <p id={helpId} className="unseen">
        {t(
          "Klik untuk memperbesar di titik itu, seret untuk menggeser. Tombol + dan − memperbesar atau memperkecil, 0 kembali utuh.",
        )}
      </p>
    </figure>
  );
}
