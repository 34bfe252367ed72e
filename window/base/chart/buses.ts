/** The times at the plot's two edges, in unix seconds. */
export interface SharedRange {
  from: number;
  to: number;
  /** The bars of empty room on the right, while the chart follows its newest bar. */
  pad: number | null;
}

type Listener<Source, Value> = (source: Source, value: Value) => void;

interface Bus<Source, Value> {
  /** Every listener hears it at once, the sender's own included. */
  set: (source: Source, value: Value) => void;
  subscribe: (listener: Listener<Source, Value>) => () => void;
}

/** Carries the time under one chart's crosshair to the others. */
type CrossBus = Bus<string, number | null>;

/** Carries the visible range between charts, and remembers it for one that joins later. */
export interface RangeBus extends Bus<unknown, SharedRange> {
  last: () => SharedRange | null;
}

function createBus<Source, Value>(): Bus<Source, Value> {
  const listeners = new Set<Listener<Source, Value>>();
  return {
    set(source, value) {
      for (const listener of [...listeners]) listener(source, value);
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

export const createCrossBus = (): CrossBus => createBus();

export function createRangeBus(): RangeBus {
  const bus = createBus<unknown, SharedRange>();
  let last: SharedRange | null = null;
  bus.subscribe((_, range) => {
    last = range;
  });
  return { ...bus, last: () => last };
}
