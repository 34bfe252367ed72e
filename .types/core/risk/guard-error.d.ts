/** A refusal, with every reason that was found. */
export declare class GuardError extends Error {
  readonly name = "GuardError";
  readonly reasons: readonly string[];
  constructor(reasons: readonly string[]);
}
/** A failure in one line: the reasons of a refusal, or the message of any other error. */
export declare function failureLine(error: unknown): string;
