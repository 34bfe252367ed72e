import type { Broker } from "./broker.ts";
/** The suffix that most names carry, "" when most carry none; nothing when no name starts with a known base. */
export declare function guessSuffix(names: readonly string[]): string | undefined;
export declare function matchSymbol(text: string, names: readonly string[]): string | undefined;
/**
 * The account's own name of what a caller calls XAUUSD. It never fails: where no name can be found, the text goes on as
 * written, and the command that follows reports the real problem.
 */
export declare function resolveSymbol(broker: Broker, text: string): Promise<string>;
