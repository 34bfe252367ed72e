/*
 * Takes a picture of the window or its chart, stores it in a temporary folder and returns it as
 * Base64 with its facts. The order matters: the chart moves first, then the page is asked where
 * the target lies, and only then is the picture taken. keep() then writes the file and deletes the
 * oldest beyond the limit.
 */
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { z } from "zod";
import type { Window } from "../../desktop/window.ts";
import type { ChartMove } from "../../shared/chart-view.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import type { AskWindow } from "./ask-window.ts";

const MAX_WIDTH = 1600;
const KEPT = 30;
const CHART_MOVES_MS = 400;
const PAINT_MS = 120;

export interface ScreenshotRequest {
  /** "window", else the chart. */
  target?: string;
  /** The chart goes there first. */
  symbol?: string;
  timeframe?: string;
}

interface Screenshot {
  captured: "window" | "chart";
  width: number;
  height: number;
  bytes: number;
  file: string;
  /** Base64. */
  png: string;
  [fact: string]: unknown;
}

const areaSchema = z.looseObject({
  rect: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }).nullish(),
});

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** The AI's own bar and pointer float over the chart, and would hide from it what it wants to see. */
async function withoutOverlay<T>(window: Window, take: () => Promise<T>): Promise<T> {
  // The class does the hiding in the page; `take` has to wait for a repaint itself before it
  // captures.
  const mark = (on: boolean) => window.run(`document.body.classList.toggle("picturing", ${on})`);
  try {
    await mark(true);
    return await take();
  } finally {
    // Runs after a failed picture too, or the overlay would stay hidden from the user.
    await mark(false);
  }
}

/** A picture of the chart or of the whole window, for an AI that looks at the screen. */
export async function screenshot(
  window: Window | undefined,
  asking: Pick<AskWindow, "ask">,
  request: ScreenshotRequest,
  moveChart: (move: ChartMove) => Promise<unknown>,
): Promise<Screenshot> {
  if (!window) throw refuse("window_closed");
  if (window.minimized) {
    throw refuse("window_out_of_sight");
  }
  const captured = request.target === "window" ? "window" : "chart";
  const { symbol, timeframe } = request;
  // A symbol or timeframe sent along with target "window" is ignored, and the chart stays where it
  // is.
  if (captured === "chart" && (symbol || timeframe)) {
    await moveChart({ symbol, timeframe });
    await wait(CHART_MOVES_MS);
  }
  // Whatever else the page answers beside `rect` passes through into the result.
  const { rect, ...facts } = areaSchema.parse(await asking.ask("chart", "screen", { op: "rect", target: captured }));
  // A function, so that the paint delay starts after the overlay is hidden. Without a rectangle
  // none is handed to picture().
  const take = () => wait(PAINT_MS).then(() => window.picture({ rect: rect ?? undefined, maxWidth: MAX_WIDTH }));
  const { data, width, height } = await (captured === "chart" ? withoutOverlay(window, take) : take());
  if (data.length === 0 || width === 0 || height === 0) {
    throw refuse("empty_picture");
  }
  const file = await keep(join(tmpdir(), "zuv-shots"), captured, data);
  return { captured, ...facts, width, height, bytes: data.length, file, png: data.toString("base64") };
}

/** Keeps the newest pictures, the one just taken among them. */
export async function keep(folder: string, name: string, png: Uint8Array, now = new Date()): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // 2026-02-01T00:00:00.000Z becomes 2026-02-01T00-00-00-000Z: no colons, which Windows refuses in
  // file names, and a fixed width, so text order is time order.
  const file = join(folder, `${name}-${now.toISOString().replace(/[:.]/g, "-")}.png`);
  await writeFile(file, png, { mode: 0o600 });
  // Cuts at the first hyphen, so "chart-2026…" compares as "-2026…". A `name` with a hyphen of its
  // own would break the order.
  const timeOf = (picture: string) => picture.slice(picture.indexOf("-"));
  const pictures = (await readdir(folder)).filter((picture) => picture.endsWith(".png"));
  // With 31 pictures this is the single oldest; with 30 or fewer it is empty.
  const old = pictures.sort((a, b) => timeOf(a).localeCompare(timeOf(b))).slice(0, -KEPT);
  // A picture that can't be deleted doesn't fail the call, as the new one is already written.
  await Promise.all(old.map((picture) => rm(join(folder, picture), { force: true }))).catch(() => {});
  return file;
}
