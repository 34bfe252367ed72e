import { type CSSProperties, type PointerEvent, type RefObject, useEffect, useState } from "react";
import { store } from "../base/state/store.ts";
import { type DockSide, dockSideOf, type PanelBox } from "./panel-box.ts";

type PanelSide = DockSide | "float";
/** The least sizes, in pixels. */
export type PanelMinimums = Pick<PanelBox, "h" | "w" | "fw" | "fh">;

interface Size {
  width: number;
  height: number;
}

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), Math.max(least, most));

/** The height that always stays inside the host of a floating box, so that it can be taken hold of. */
const REACHABLE = 40;

export function draggedTo(box: PanelBox, dx: number, dy: number, host: Size): Pick<PanelBox, "fx" | "fy"> {
  return {
    fx: clamp(box.fx + dx, 0, host.width - Math.min(box.fw, host.width)),
    fy: clamp(box.fy + dy, 0, host.height - REACHABLE),
  };
}

/** A docked box grows away from its edge, a floating one from its bottom right corner. */
export function resizedBy(
  box: PanelBox,
  side: PanelSide,
  dx: number,
  dy: number,
  host: Size,
  least: PanelMinimums,
): Partial<PanelBox> {
  if (side === "bottom") return { h: clamp(box.h - dy, least.h, host.height - 120) };
  if (side === "left") return { w: clamp(box.w + dx, least.w, host.width - 260) };
  if (side === "right") return { w: clamp(box.w - dx, least.w, host.width - 260) };
  return { fw: clamp(box.fw + dx, least.fw, host.width), fh: clamp(box.fh + dy, least.fh, host.height) };
}

/** The floating box that was touched last lies over the other one. */
const frontBox = store("");

function styleOf(box: PanelBox, side: PanelSide, raised: boolean): CSSProperties {
  if (side === "bottom") return { height: box.h };
  if (side !== "float") return { width: box.w };
  const { fx: left, fy: top, fw: width, fh: height } = box;
  // In a smaller window it shrinks and scrolls, and has its own size again in a larger one.
  return { left, top, width, height, maxWidth: "100%", maxHeight: `calc(100% - ${top}px)`, zIndex: raised ? 31 : 30 };
}

/**
 * Moves, sizes and raises a panel's box. `element` is the box; its parent is the host that bounds it. While a gesture
 * lasts only the box moves; it is stored once, at its end.
 */
export function usePanelBox(
  tag: string,
  box: PanelBox,
  set: (patch: Partial<PanelBox>) => void,
  element: RefObject<HTMLElement | null>,
  least: PanelMinimums,
) {
  const [preview, setPreview] = useState<Partial<PanelBox>>();
  const raised = frontBox.use() === tag;
  const float = box.mode === "float";
  const side: PanelSide = float ? "float" : dockSideOf(box.pos);
  const hostOf = () => element.current?.parentElement?.getBoundingClientRect();

  useEffect(() => {
    if (!float) return;
    const keepReachable = () => {
      const host = element.current?.parentElement?.getBoundingClientRect();
      if (!host) return;
      const place = draggedTo(box, 0, 0, host);
      if (place.fx !== box.fx || place.fy !== box.fy) set(place);
    };
    keepReachable();
    addEventListener("resize", keepReachable);
    return () => removeEventListener("resize", keepReachable);
  }, [float, box, set, element]);

  const gesture = (event: PointerEvent, patchOf: (dx: number, dy: number, host: Size) => Partial<PanelBox>) => {
    const host = hostOf();
    if (!host || event.button !== 0) return;
    event.preventDefault();
    let patch: Partial<PanelBox> | undefined;
    const move = (next: globalThis.PointerEvent) => {
      patch = patchOf(next.clientX - event.clientX, next.clientY - event.clientY, host);
      setPreview(patch);
    };
    const end = () => {
      removeEventListener("pointermove", move);
      removeEventListener("pointerup", end);
      removeEventListener("pointercancel", end);
      if (patch) set(patch);
      setPreview(undefined);
    };
    addEventListener("pointermove", move);
    addEventListener("pointerup", end);
    addEventListener("pointercancel", end);
  };

  return {
    side,
    float,
    moving: preview !== undefined,
    style: styleOf({ ...box, ...preview }, side, raised),
    /** For the title bar. Its own buttons don't drag the box along. */
    drag: (event: PointerEvent) => {
      if (!float || (event.target as Element).closest("button, a, input, select, [role=menu]")) return;
      gesture(event, (dx, dy, host) => draggedTo(box, dx, dy, host));
    },
    /** For the grip at its free edge. */
    resize: (event: PointerEvent) => {
      // From the size that it has here: there may be no room for the stored one.
      const { width: w, height: h } = element.current?.getBoundingClientRect() ?? { width: box.w, height: box.h };
      const shown = { ...box, w, h, fw: w, fh: h };
      gesture(event, (dx, dy, host) => resizedBy(shown, side, dx, dy, host, least));
    },
    /** For the whole box. */
    raise: () => {
      if (float) frontBox.set(tag);
    },
  };
}
