/*
 * Puts the screen's full chart into the market area, alone or in the active one of several frames.
 * ChartGrid picks the form by the stored layout; Frames then builds one frame for each slot, hands
 * the plot to no more than one of them, and leaves their arrangement to the splitters. Keys and
 * dividers only write to the multi-chart store, and the new state comes back through its hooks.
 */
import { type ReactElement, useState } from "react";
import { SINGLE_CHART } from "../../../shared/chart-layouts.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { useCommands } from "../../base/widgets/commands.ts";
import { useMarketCandles } from "../context.tsx";
import { userTouches } from "../handles/user-touches.ts";
import { FIRST_CHART } from "./arrangement.ts";
import { activateChart, maxedChart, resizeSplit, toggleMaxed, useMultiChart } from "./multi-chart.ts";
import { placeOf } from "./places.ts";
import { ChartSlotFrame } from "./slot-frame.tsx";
import { ChartSplitters } from "./splitters.tsx";
import { FramePlace, SharedRange, useNewRangeBus } from "./use-sync-props.ts";

const SLOW_ABOVE = 6;

/** The screen's full chart alone, or in the active one of several frames. */
export function ChartGrid({ children: plot }: { children: ReactElement }) {
  const { lay, slots } = useMultiChart();
  const account = useAccountKey();
  return (
    <div className="mk-charts" {...userTouches}>
      {lay === SINGLE_CHART ? (
        <FramePlace key={slots[0]?.id ?? FIRST_CHART} value={placeOf(account, slots[0]?.id)}>
          {plot}
        </FramePlace>
      ) : (
        <Frames plot={plot} />
      )}
    </div>
  );
}

function Frames({ plot }: { plot: ReactElement }) {
  const { lay, slots, active, sizes, sync } = useMultiChart();
  const maxed = maxedChart.use();

  // Until its candles have come the full chart shows those of the frame that it left: the new frame keeps its own.
  const { candles } = useMarketCandles();
  const main = slots[active].id;
  const [plotIn, setPlotIn] = useState(main);
  // An error counts as an answer too: otherwise a frame whose candles fail would wait for the plot
  // without end. Set while rendering, the state makes React render again at once.
  if (plotIn !== main && (candles.error !== undefined || !(candles.stale || candles.loading))) setPlotIn(main);

  // Adding the length keeps the remainder from going negative: one step left of chart 0 of 4 is (0
  // − 1 + 4) % 4 = 3.
  const step = (by: number) => () => activateChart((active + by + slots.length) % slots.length);
  useCommands([
    { keys: "Alt+Enter", run: () => toggleMaxed(active) },
    { keys: "Alt+ArrowRight", run: step(1) },
    { keys: "Alt+ArrowLeft", run: step(-1) },
  ]);

  const panes = slots.map((slot, index) => (
    <ChartSlotFrame
      key={slot.id}
      {...slot}
      index={index}
      active={index === active}
      maxed={index === maxed}
      slow={slots.length > SLOW_ABOVE}
      plot={index === active && slot.id === plotIn ? plot : null}
    />
  ));
  return (
    <SharedRange value={useNewRangeBus(sync.time)}>
      <ChartSplitters {...{ lay, maxed, panes }} sizes={sizes[lay]} onSizes={resizeSplit} />
    </SharedRange>
  );
}
