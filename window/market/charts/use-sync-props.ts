import { createContext, useContext, useEffect, useMemo, useState } from "react";
import { SINGLE_CHART } from "../../../shared/chart-layouts.ts";
import { createCrossBus, createRangeBus, type RangeBus } from "../../base/chart/buses.ts";
import type { CandleChartProps, ChartPlace } from "../../base/chart/props.ts";
import { useMultiChart } from "./multi-chart.ts";

const crossBus = createCrossBus();

/** There while time is synced; a new one each time, so that no old range is handed out. */
export const SharedRange = createContext<RangeBus | null>(null);

export const useNewRangeBus = (synced: boolean): RangeBus | null =>
  useMemo(() => (synced ? createRangeBus() : null), [synced]);

/** A frame's full chart and its lighter one hand to each other through it where they look. */
export const FramePlace = createContext<ChartPlace | undefined>(undefined);

type SyncProps = Pick<CandleChartProps, "lockTime" | "onCrossTime" | "rangeBus" | "place">;

/** Ties one chart to the crosshair and the range of the others. */
export function useSyncProps(id: string): SyncProps {
  const { lay, sync } = useMultiChart();
  const crossOn = sync.cross && lay !== SINGLE_CHART;
  const [lockTime, setLockTime] = useState<number | null>(null);
  useEffect(() => {
    if (!crossOn) return;
    let leader: string | undefined;
    const stop = crossBus.subscribe((source, time) => {
      // When the pointer goes from one chart to another, the first may report its leaving last: ignore that.
      if (time === null && source !== leader) return;
      leader = source;
      setLockTime(source === id ? null : time);
    });
    return () => {
      stop();
      setLockTime(null);
    };
  }, [crossOn, id]);
  const onCrossTime = useMemo(
    () => (crossOn ? (time: number | null) => crossBus.set(id, time) : undefined),
    [crossOn, id],
  );
  return { lockTime, onCrossTime, rangeBus: useContext(SharedRange), place: useContext(FramePlace) };
}
