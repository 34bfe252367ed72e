/** A plain object, as JSON has it: no list, no null. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** For reading the fields of what ought to be a record: anything else has none. */
export const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
