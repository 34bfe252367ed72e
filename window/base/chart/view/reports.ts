import type { RangeBus } from "../buses.ts";
import type { CandleChartProps } from "../props.ts";
import type { Camera } from "./camera.ts";
import { remembered } from "./remembered.ts";

/** Older candles are asked for when the left edge comes this near to the oldest. */
const NEAR_START_BARS = 20;

/** Tells the caller and the other charts where the view stands, each thing only when it changed. */
export interface Reports {
  /** After new props. */
  join: () => void;
  /** After a paint; `crossTime` is that of the candle under the crosshair. */
  tell: (crossTime: number | null) => void;
  everySecond: () => void;
  close: () => void;
}

export function openReports(camera: Camera, props: () => CandleChartProps): Reports {
  const token = Symbol("chart");
  let leave: (() => void) | undefined;
  let toldCross: number | null = null;

  const comparable = () => camera.bars.n >= 2;
  const nearStart = () => {
    const { bars, viewport } = camera;
    return bars.n > 0 && bars.n - viewport.offset - viewport.span < NEAR_START_BARS;
  };

  // Other bars show the same time at another place, so a new spacing takes the range anew.
  const joinBus = remembered((bus: RangeBus | null | undefined, lead: boolean | undefined, _spacing: number) => {
    leave?.();
    leave = bus?.subscribe((source, range) => source !== token && camera.take(range));
    const last = bus?.last();
    if (last) camera.take(last);
    else if (lead) bus?.set(token, camera.range());
  });
  const tellRange = remembered((from: number, to: number) => props().onRange?.(from, to));
  const askHistory = remembered((ask: (() => void) | undefined) => ask?.());

  function tellCross(time: number | null): void {
    if (time === toldCross) return;
    toldCross = time;
    props().onCrossTime?.(time);
  }

  return {
    join() {
      joinBus(comparable() ? props().rangeBus : null, props().rangeLead, camera.bars.spacing);
      askHistory(nearStart() ? props().onNeedHistory : undefined);
    },
    tell(crossTime) {
      const moved = camera.takeUserMove();
      if (comparable()) {
        const range = camera.range();
        tellRange(range.from, range.to);
        if (moved) props().rangeBus?.set(token, range);
      }
      tellCross(crossTime);
      askHistory(nearStart() ? props().onNeedHistory : undefined);
    },
    everySecond() {
      if (nearStart() && props().canLoadMore !== false) props().onNeedHistory?.();
    },
    close() {
      leave?.();
      tellCross(null);
    },
  };
}
