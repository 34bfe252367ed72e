export const MT5_BARS = [10000, 25000, 50000, 100000] as const;

/** What the program may change in the terminal's own settings; algorithmic trading is only ever switched on. */
export interface Mt5Patch {
  algo?: true;
  keepOnSwitch?: boolean;
  maxBars?: (typeof MT5_BARS)[number];
}

/** Null where the settings file lacks the value. */
export interface Mt5ConfigValues {
  algo: boolean | null;
  keepOnSwitch: boolean | null;
  webRequest: "off" | "empty" | "listed" | null;
  push: boolean | null;
  maxBars: number | null;
}

export interface Mt5ConfigView extends Mt5ConfigValues {
  supported: boolean;
  found: boolean;
  /** More than one terminal runs now. */
  many: boolean;
}

export interface Mt5Restarted {
  closed: number;
  started: number;
}
