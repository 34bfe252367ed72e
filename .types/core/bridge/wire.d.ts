import type { Line } from "./line-reader.ts";
/** A command's parameters; one without a value is not sent. */
export type BridgeParams = Readonly<Record<string, string | number | null | undefined>>;
type JsonObject = Record<string, unknown>;
export declare function encodeParams(cmd: string, params: BridgeParams): string;
/** The object that a pushed event carries; an unreadable payload is kept as `raw`. */
export declare function readEvent(payload: string): JsonObject;
/** Answers a reply's data, or fails with the expert's own words. */
export declare function readReply(cmd: string, { payload, parsed }: Line): unknown;
