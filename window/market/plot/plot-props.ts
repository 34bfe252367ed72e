import type { ComponentProps } from "react";
import type { LiveChart } from "../../candles/live-chart.tsx";

/** A feature's share of what the chart is given. What is new on every render makes the chart paint again. */
export type PlotProps = Partial<ComponentProps<typeof LiveChart>>;
