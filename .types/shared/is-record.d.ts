/** A plain object, as JSON has it: no list, no null. */
export declare const isRecord: (value: unknown) => value is Record<string, unknown>;
