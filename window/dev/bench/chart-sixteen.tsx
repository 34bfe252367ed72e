/*
 * Mounts sixteen charts of the same candles in a grid, tied together by a shared range bus and a
 * crosshair bus. Pointing at one chart sends its time to the others, and a loop over the frames
 * keeps in `seen` how much painting that causes.
 */
import { useEffect, useState } from "react";
import { createCrossBus, createRangeBus } from "../../base/chart/buses.ts";
import { CandleChart } from "../../base/chart/candle-chart.tsx";
import { madeUpCandles } from "../chart-data.ts";
import { countPaints, mount } from "./mount.ts";

const CANDLES = madeUpCandles(900);
const IDS = Array.from({ length: 16 }, (_, k) => `C${k}`);
const crossBus = createCrossBus();
const rangeBus = createRangeBus();

function Slot({ id }: { id: string }) {
  const [lockTime, setLockTime] = useState<number | null>(null);
  // A chart skips its own messages, so that its crosshair isn't locked by itself. What `subscribe`
  // returns serves as the effect's cleanup.
  useEffect(() => crossBus.subscribe((source, time) => source !== id && setLockTime(time)), [id]);
  return (
    <CandleChart
      title={`${id} M15`}
      digits={2}
      candles={CANDLES}
      height={240}
      rangeBus={rangeBus}
      lockTime={lockTime}
      onCrossTime={(time) => crossBus.set(id, time)}
    />
  );
}

mount(
  <div style={{ display: "grid", gridTemplateColumns: "repeat(4, 1fr)" }}>
    {IDS.map((id) => (
      <Slot key={id} id={id} />
    ))}
  </div>,
);

const paints = countPaints();

/** The most paints of one chart between two frames, and the charts that were painted at all. */
export const seen = { mostInAFrame: 0, charts: 0 };
const painted = new Set<HTMLCanvasElement>();

requestAnimationFrame(function tally() {
  requestAnimationFrame(tally);
  // Canvases are noted before the counts are cleared; `charts` thus grows over the whole run,
  // while the counts start again at each frame.
  for (const canvas of paints.keys()) painted.add(canvas);
  Object.assign(seen, { mostInAFrame: Math.max(seen.mostInAFrame, ...paints.values()), charts: painted.size });
  paints.clear();
});
