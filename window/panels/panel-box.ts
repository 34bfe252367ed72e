import { z } from "zod";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { clamped, fields, keyOf } from "../base/state/schemas.ts";
import { type Stored, stored } from "../base/state/stored.ts";

export type PanelPlace = "lt" | "lb" | "bl" | "br" | "rb" | "rt";
export type DockSide = "bottom" | "left" | "right";

/** A panel that is docked to an edge or floats over the screen; it keeps a size for each. */
export interface PanelBox {
  shown: boolean;
  mode: "dock" | "float";
  pos: PanelPlace;
  /** Height at the bottom, and width at a side. */
  h: number;
  w: number;
  /** Where it floats, from its host's top left corner. */
  fx: number;
  fy: number;
  fw: number;
  fh: number;
}

export const PANEL_PLACES = {
  lt: "Kiri atas",
  lb: "Kiri bawah",
  bl: "Bawah kiri",
  br: "Bawah kanan",
  rb: "Kanan bawah",
  rt: "Kanan atas",
} as const satisfies Record<PanelPlace, Phrase>;
const MODES = { dock: "Tempel", float: "Melayang" } as const satisfies Record<PanelBox["mode"], Phrase>;

export const placeLabel = (pos: PanelPlace): string => t(PANEL_PLACES[pos]);
export const boxModeLabel = (mode: PanelBox["mode"]): string => t(MODES[mode]);

export const dockSideOf = (pos: PanelPlace): DockSide =>
  pos.startsWith("b") ? "bottom" : pos.startsWith("l") ? "left" : "right";
/** Where it stands in the market screen's layout; floating, it belongs to the right. */
export const marketSideOf = ({ mode, pos }: PanelBox): DockSide => (mode === "float" ? "right" : dockSideOf(pos));
/** The rail that carries the panel's button, and the end of that rail. */
export const railOf = (pos: PanelPlace): "left" | "right" =>
  pos === "lt" || pos === "lb" || pos === "bl" ? "left" : "right";
export const railEndOf = (pos: PanelPlace): "top" | "bottom" => (pos === "lt" || pos === "rt" ? "top" : "bottom");

const panelBoxStore = (key: `zuv.${string}`, sizes: Omit<PanelBox, "shown" | "mode" | "pos">): Stored<PanelBox> =>
  stored(
    key,
    fields({
      shown: z.boolean().catch(false),
      mode: keyOf(MODES).catch("dock"),
      pos: keyOf(PANEL_PLACES).catch("bl"),
      h: clamped(140, 2000).catch(sizes.h),
      w: clamped(320, 3000).catch(sizes.w),
      fx: clamped(0, 6000).catch(sizes.fx),
      fy: clamped(0, 6000).catch(sizes.fy),
      fw: clamped(420, 3000).catch(sizes.fw),
      fh: clamped(180, 2000).catch(sizes.fh),
    }),
  );

export const toolboxBoxStore = panelBoxStore("zuv.toolbox", { h: 320, w: 620, fx: 80, fy: 90, fw: 820, fh: 380 });

export const terminalBoxStore = panelBoxStore("zuv.term.box", { h: 280, w: 560, fx: 120, fy: 70, fw: 780, fh: 420 });
