/** Two colours for a light background, then the same two for a dark one. */
export type LightAndDark = readonly [string, string, string, string];

export type LineStyle = "solid" | "dash" | "dot";

/** A price worth a dotted line: yesterday's close, the visible high or low, the ask. */
export interface PriceMark {
  price: number;
  label: string;
  tone: "up" | "down" | "muted";
}

/** In all of these an empty colour is as good as none. */
interface CandleParts {
  bodyUp?: string;
  bodyDown?: string;
  borderUp?: string;
  borderDown?: string;
  wickUp?: string;
  wickDown?: string;
}

/** How a chart is to look. What can be switched off is on unless it says false, where nothing else is noted. */
export interface ChartLook {
  /** Bars of empty room right of the newest. */
  padRight?: number;
  /** Per cent of the price range. */
  padTop?: number;
  padBottom?: number;
  labelDigits?: number;
  /** Panel and grid. */
  bg?: LightAndDark;
  /** Up and down. */
  candle?: LightAndDark;
  /** `volume` shows only when true. */
  legend?: { title?: boolean; ohlc?: boolean; change?: boolean; studyValues?: boolean; volume?: boolean };
  countdown?: boolean;
  hGrid?: boolean;
  lastLine?: boolean;
  body?: boolean;
  borders?: boolean;
  wick?: boolean;

  // Off unless they say true.
  prevClose?: boolean;
  highLow?: boolean;
  mdy?: boolean;
  h12?: boolean;
  vGrid?: boolean;
  /** A bar is up or down by its close against the close before, not against its own open. */
  byPrevClose?: boolean;

  ask?: number;
  cross?: LineStyle;
  /** Size of the axes' figures, in pixels. */
  text?: number;
  lastColor?: string;
  crossColor?: string;
  parts?: CandleParts;

  // Added by the view on the way to the painter.
  marks?: readonly PriceMark[];
  /** The last price's tag on a percent scale. */
  valueLabel?: (price: number) => string;
  up?: string;
  down?: string;
}
