/*
 * Keeps chart drawings in memory and lets the tools list, save and delete them. Each change
 * replaces the array all, and deleted drawings go to removed, from where a save with put_back can
 * fetch them.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { unsavedDrawing } from "../../drawings/record.ts";
import { madeUpDrawings } from "../drawing-data.ts";
import { scene, type ToolAnswers } from "../fake-api.ts";
import { bars } from "./candles.ts";

// "drawings": one of every kind.
let all: ChartDrawing[] = scene("drawings") ? madeUpDrawings("XAUUSD", bars("XAUUSD", "H1", 110).candles, 24) : [];
let lastId = all.length;
const removed: ChartDrawing[] = [];

export const tools: ToolAnswers = {
  list_chart_drawings: ({ symbol = "" }) => {
    const drawings = all.filter((drawing) => drawing.symbol === symbol);
    return { symbol, count: drawings.length, drawings };
  },
  save_chart_drawing: ({ id, symbol = "", kind = "hline", points, put_back, ...fields }) => {
    const known = put_back ? [...all, ...removed.toReversed()] : all;
    // Newest deletions are searched first. An id that isn't found makes a new drawing, and only
    // then does lastId go up.
    const old = known.find((drawing) => drawing.id === id) ?? unsavedDrawing(++lastId, symbol, { kind, points: [] });
    // Omitted points keep the old ones; times may arrive as text, hence Number.
    const saved = { ...old, ...fields, points: points?.map(({ t, p }) => ({ t: Number(t), p })) ?? old.points };
    all = [...all.filter((drawing) => drawing !== old), saved].sort((a, b) => a.z - b.z || a.id - b.id);
    return saved;
  },
  delete_chart_drawing: ({ id }) => {
    const gone = all.filter((drawing) => drawing.id === id);
    removed.push(...gone);
    all = all.filter((drawing) => drawing.id !== id);
    return { removed: gone.length > 0 };
  },
};
