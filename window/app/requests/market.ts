/*
 * Lets an AI read and change how the charts are arranged, how they look, and which workspaces are
 * saved. Each change reads its fields, calls the market screen, and then answers with the state
 * read back from it, in the same shape as the matching read. The read answers also carry the
 * possible choices, such as the chart kinds and the largest number of charts.
 */
import { z } from "zod";
import { MAX_CHARTS } from "../../../shared/chart-layouts.ts";
import { fieldsOf, type Ops, type WindowRequest } from "../../ai-control/op.ts";
import { CHART_KINDS } from "../../base/chart/kinds/chart-kinds.ts";
import { CANDLE_PALETTES, CHART_BACKGROUNDS } from "../../base/chart-colors.ts";
import type { MarketScreenHandle } from "../../market/handles/market-screen.ts";
import { changing, orThrow, reading } from "../../market/handles/reach.ts";

const text = z.string().optional();
/**
 * Every field is optional, so a request may name just what it wants changed. The values inside
 * `sync` are not checked here but passed on to `setLayout`.
 */
const LAYOUT = {
  charts: z.number().optional(),
  slots: z.array(z.object({ symbol: text, timeframe: text })).optional(),
  active: z.number().optional(),
  sync: z.record(z.string(), z.unknown()).optional(),
};

/**
 * The screen counts charts from 0, the answer from 1. If `active` is 1, `active_chart` is 2, and
 * only the slot with `chart: 2` is marked active.
 */
function layoutAnswer(screen: MarketScreenHandle) {
  const { lay, slots, active, sync } = screen.layout();
  return {
    charts: slots.length,
    layout: lay,
    active_chart: active + 1,
    slots: slots.map(({ symbol, tf }, at) => ({
      chart: at + 1,
      symbol,
      timeframe: tf,
      ...(at === active && { active: true }),
    })),
    sync,
    max_charts: MAX_CHARTS,
  };
}

const styleAnswer = (screen: MarketScreenHandle) => ({
  ...screen.style(),
  kinds: CHART_KINDS.map(({ id }) => id),
  palettes: Object.keys(CANDLE_PALETTES),
  backgrounds: Object.keys(CHART_BACKGROUNDS),
});

/**
 * Trimmed, so that saving and opening find the same workspace whatever blanks stand around its
 * name.
 */
const nameIn = (request: WindowRequest) => fieldsOf(request, { name: z.string().trim() }).name;

/** How the charts are arranged and how they look. */
export const MARKET_OPS: Ops = {
  layout_get: reading(layoutAnswer),
  layout_set: changing((screen, request) => {
    // A layout that the screen rejects throws here, so the answer below is given only for one that
    // was accepted.
    orThrow(screen.setLayout(fieldsOf(request, LAYOUT)));
    return layoutAnswer(screen);
  }),

  style_get: reading(styleAnswer),
  style_set: changing((screen, request) => {
    orThrow(screen.setStyle(fieldsOf(request, { kind: text, palette: text, background: text })));
    return styleAnswer(screen);
  }),

  workspaces: reading((screen) => ({ workspaces: screen.workspaces(), now: layoutAnswer(screen) })),
  workspace_save: changing((screen, request) => {
    const name = nameIn(request);
    // Looked up before saving, because afterwards the newly saved one would bear this name as
    // well. The old entry goes into the answer only if there was one.
    const replaced = screen.workspaces().find((one) => one.name === name);
    orThrow(screen.saveWorkspace(name));
    return { saved: name, ...(replaced && { replaced }), workspaces: screen.workspaces() };
  }),
  workspace_open: changing((screen, request) => {
    const name = nameIn(request);
    screen.openWorkspace(name);
    return { opened: name, now: layoutAnswer(screen) };
  }),
};
