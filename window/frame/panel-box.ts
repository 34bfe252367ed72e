/*
 * Keeps a panel's box (shown or not, docked or floating, its place and sizes) in a small store
 * that components subscribe to. Stored JSON is read and mended once, when a store is made; from
 * then on the box in memory counts, and a set replaces it, writes it out and then tells the
 * listeners. The two stores at the end are made as the module loads, each under its own key, so
 * they share no state.
 */
import { useSyncExternalStore } from "react";
import { z } from "zod";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { readStoredJson, writeStoredJson } from "../widgets/stored-json.ts";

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

/**
 * The first letter names the edge: "bl" docks at the bottom, "lb" at the left.
 */
export const dockSideOf = (pos: PanelPlace): DockSide =>
  pos.startsWith("b") ? "bottom" : pos.startsWith("l") ? "left" : "right";
/** The rail that carries the panel's button, and the end of that rail. */
export const railOf = (pos: PanelPlace): "left" | "right" =>
  pos === "lt" || pos === "lb" || pos === "bl" ? "left" : "right";
export const railEndOf = (pos: PanelPlace): "top" | "bottom" => (pos === "lt" || pos === "rt" ? "top" : "bottom");

/** What was stored, mended field by field: it may come from another version. */
export function readPanelBox(stored: unknown, defaults: PanelBox): PanelBox {
  // A number out of range is clamped, and what is no number gives the fallback: for h, 90 becomes
  // 140, but the text "90" becomes the default height.
  const size = (least: number, most: number, fallback: number) =>
    z
      .number()
      .transform((value) => Math.min(most, Math.max(least, value)))
      .catch(fallback);
  // Each field has its own catch, so a bad one doesn't cost the others. The last catch is for a
  // value that is no object at all, such as undefined.
  return z
    .object({
      shown: z.literal(true).or(z.literal(false)).catch(false),
      mode: z.enum(["dock", "float"]).catch("dock"),
      pos: z.enum(["lt", "lb", "bl", "br", "rb", "rt"]).catch(defaults.pos),
      h: size(140, 2000, defaults.h),
      w: size(320, 3000, defaults.w),
      fx: size(0, 6000, defaults.fx),
      fy: size(0, 6000, defaults.fy),
      fw: size(420, 3000, defaults.fw),
      fh: size(180, 2000, defaults.fh),
    })
    .catch(defaults)
    .parse(stored);
}

interface PanelBoxStore {
  set(patch: Partial<PanelBox>): void;
  now(): PanelBox;
  use(): PanelBox;
}

export function panelBoxStore(key: string, defaults: PanelBox): PanelBoxStore {
  let box = readPanelBox(readStoredJson<unknown>(key, undefined), defaults);
  const listeners = new Set<() => void>();
  const now = () => box;
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  return {
    now,
    set: (patch) => {
      // It must be a new object: useSyncExternalStore compares snapshots by identity, and a box
      // changed in place would not be drawn again.
      box = { ...box, ...patch };
      writeStoredJson(key, box);
      for (const listener of listeners) listener();
    },
    use: () => useSyncExternalStore(subscribe, now, now),
  };
}

export const toolboxBoxStore = panelBoxStore("zuv.toolbox", {
  shown: false,
  mode: "dock",
  pos: "bl",
  h: 320,
  w: 620,
  fx: 80,
  fy: 90,
  fw: 820,
  fh: 380,
});

export const terminalBoxStore = panelBoxStore("zuv.term.box", {
  shown: false,
  mode: "dock",
  pos: "bl",
  h: 280,
  w: 560,
  fx: 120,
  fy: 70,
  fw: 780,
  fh: 420,
});
