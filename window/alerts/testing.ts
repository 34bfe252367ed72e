import { newAlertRecord, type PriceAlert } from "./records.ts";

/** For tests: EURUSD crossing 1.1 on H1, an alert of no account, but for the fields given. */
export const alertWith = (fields: Partial<PriceAlert> = {}): PriceAlert => ({
  ...newAlertRecord({
    ...{ id: "a", symbol: "EURUSD", tf: "H1", digits: 5, account: undefined },
    ...{ cond: { op: "cross", price: 1.1 }, now: 1 },
  }),
  ...fields,
});

export const studySource = (type: string, plot: string, inputs = {}) => ({ type, plot, inputs, name: type });
