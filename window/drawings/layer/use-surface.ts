import { type RefObject, useEffect, useEffectEvent } from "react";
import type { ChartGeometry, PagePoint } from "../../base/chart/geometry.ts";
import { useCommands } from "../../base/widgets/commands.ts";
import { keyboardTaken, useLayer } from "../../base/widgets/layers.ts";
import { isLocked } from "../prefs.ts";
import { CLICK_PX, type DrawingHand } from "./hand.ts";
import type { DrawingKeys } from "./keys.ts";

const INSIDES = "[data-drawing]:not([data-selected]) > :is(.dw-area, .dw-band, .dw-outcome)";

/** The topmost drawing that isn't selected and has this point in its inside, where a drag pans the chart. */
function inside(layer: SVGGElement | null, { px, py }: ReturnType<ChartGeometry["local"]>): number | null {
  const areas = [...(layer?.querySelectorAll<SVGPathElement>(INSIDES) ?? [])];
  const under = areas.findLast((area) => area.isPointInFill(new DOMPoint(px, py)));
  return under ? Number(under.parentElement?.getAttribute("data-drawing")) : null;
}

/** On a row of a list the key may be meant for what stands there, such as an order. */
const isOnOtherRow = () => document.activeElement?.closest("tr, li:not([data-selected])") instanceof Element;

/** What reaches the layer from outside itself: the keys, and presses on the bare plot or anywhere in the window. */
export function useSurface(
  layer: RefObject<SVGGElement | null>,
  hand: DrawingHand,
  keys: DrawingKeys,
  geo: ChartGeometry,
  onMenu: (id: number, at: PagePoint) => void,
) {
  const { editor } = hand;
  const tool = editor.tool.use();
  const selected = editor.selected.usePart((drawing) => drawing !== null);
  const measured = hand.measurement.usePart((points) => points !== null);
  const drafting = hand.draft.usePart((draft) => draft !== null);

  function selectIfClicked(id: number, { clientX, clientY }: PointerEvent): void {
    const release = (up: PointerEvent) => {
      if (Math.hypot(up.clientX - clientX, up.clientY - clientY) <= CLICK_PX) editor.select(id);
    };
    addEventListener("pointerup", release, { once: true });
  }
  const onRightClick = useEffectEvent((event: MouseEvent) => {
    const onPlot = event.target instanceof Element && event.target.closest(".chart-plot");
    const under = onPlot && !tool ? inside(layer.current, geo.local(event)) : null;
    if (under === null) return;
    event.preventDefault();
    event.stopPropagation();
    editor.select(under);
    onMenu(under, event);
  });

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.target === event.currentTarget && keys.down(event, geo)) event.preventDefault();
  });
  // On the bare plot, a press with Shift begins to measure, and any other press clears the selection.
  const onPress = useEffectEvent((event: PointerEvent) => {
    const onPlot = event.target instanceof Element && event.target.closest(".chart-plot");
    if (event.button !== 0 || !onPlot) return;
    const { px: x, py: y } = geo.local(event);
    if (!event.shiftKey || y > geo.top + geo.plotH) {
      const under = inside(layer.current, geo.local(event));
      editor.select(null);
      if (under !== null) selectIfClicked(under, event);
      return;
    }
    event.stopPropagation();
    layer.current?.setPointerCapture(event.pointerId);
    hand.press({ x, y }, "ruler");
  });

  // Listens on the surface itself, to hear keys and presses before the chart pans.
  useEffect(() => {
    const surface = layer.current?.ownerSVGElement;
    const listening = new AbortController();
    const { signal } = listening;
    surface?.addEventListener("keydown", (event) => onKeyDown(event), { signal });
    surface?.addEventListener("pointerdown", (event) => onPress(event), { signal });
    surface?.addEventListener("contextmenu", (event) => onRightClick(event), { signal });
    for (const name of ["keyup", "blur"]) surface?.addEventListener(name, () => keys.up(), { signal });
    addEventListener("pointerdown", () => hand.measurement.set(null), { signal, capture: true });
    return () => listening.abort();
  }, [layer, hand, keys]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of tool drops the draft
  useEffect(() => {
    hand.draft.set(null);
    keys.pen.set(null);
  }, [hand, keys, tool]);

  const selectedKey = editor.selected.usePart((drawing) => drawing && editor.drawings.keyOf(drawing.id));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another drawing is held as a whole
  useEffect(() => keys.grip.set(null), [keys, selectedKey]);

  useEffect(() => {
    if ((tool || selected) && !keyboardTaken()) layer.current?.ownerSVGElement?.focus({ preventScroll: true });
  }, [layer, tool, selected]);

  function onEscape() {
    const busy = tool || drafting || hand.drag.get();
    hand.abandon();
    hand.measurement.set(null);
    if (busy) editor.pick(null);
    else editor.select(null);
  }
  useLayer("beside", layer, onEscape, tool !== null || selected || measured || drafting);

  const deletable = () => {
    const drawing = editor.selected.get();
    return drawing && !tool && !isLocked(drawing) && !isOnOtherRow() ? [drawing.id] : [];
  };
  useCommands([
    { keys: ["Delete", "Backspace"], when: () => deletable().length > 0, run: () => editor.delete(deletable()) },
  ]);
}
