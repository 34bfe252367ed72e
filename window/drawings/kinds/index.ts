/*
 * Maps each drawing tool to the object that describes it, so that a caller looks a tool up instead
 * of branching on its name. The short functions after the table read names and hints through it,
 * while point counts come from the shared POINTS, except for the two tools that get a fixed 2.
 */
import { POINTS } from "../../../shared/drawings.ts";
import type { DrawingTool } from "../record.ts";
import { arrow } from "./arrow.ts";
import { avwap } from "./avwap.ts";
import { brush } from "./brush.ts";
import { channel } from "./channel.ts";
import { elliott } from "./elliott.ts";
import { extended } from "./extended.ts";
import { fib } from "./fib.ts";
import { fibext } from "./fibext.ts";
import { grid } from "./grid.ts";
import { hline } from "./hline.ts";
import { hray } from "./hray.ts";
import { hs } from "./hs.ts";
import { icon } from "./icon.ts";
import type { Kind } from "./kind.ts";
import { long } from "./long.ts";
import { marker } from "./marker.ts";
import { note } from "./note.ts";
import { pitchfork } from "./pitchfork.ts";
import { pnote } from "./pnote.ts";
import { ray } from "./ray.ts";
import { rect } from "./rect.ts";
import { ruler } from "./ruler.ts";
import { short } from "./short.ts";
import { trend } from "./trend.ts";
import { vline } from "./vline.ts";
import { xabcd } from "./xabcd.ts";
import { zone } from "./zone.ts";

/**
 * The Record type keeps this complete: a tool added to DrawingTool without an entry here fails
 * type checking.
 */
export const KINDS: Record<DrawingTool, Kind> = {
  arrow,
  avwap,
  brush,
  channel,
  elliott,
  extended,
  fib,
  fibext,
  grid,
  hline,
  hray,
  hs,
  icon,
  long,
  marker,
  note,
  pitchfork,
  pnote,
  ray,
  rect,
  ruler,
  short,
  trend,
  vline,
  xabcd,
  zone,
};

/**
 * The name is asked for at each call, so keep no copy where the language may change.
 */
export const kindName = (tool: DrawingTool): string => KINDS[tool].name();
export const toolHint = (tool: DrawingTool): string => KINDS[tool].hint();

/** For a freehand stroke, the least number. */
export const pointCount = (tool: DrawingTool): number => (tool === "ruler" || tool === "grid" ? 2 : POINTS[tool]);
