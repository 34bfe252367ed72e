import { toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { OrderError } from "../../shared/result.ts";

/**
 * The request was written to the terminal, and nothing tells what came of it. Every other failure of a request means that
 * it never left, or that the expert turned it down.
 */
export class NoAnswerError extends OrderError {
  constructor(reason: Reason, options?: ErrorOptions) {
    super(toAi(reason), { why: [reason] }, options);
  }
}

/** The terminal gave up waiting for the broker's server, which may have carried the request out all the same. */
export const RETCODE_TIMEOUT = 10_012;
export const RETCODE_INVALID_EXPIRATION = 10_022;

/** The code of the broker's refusal. The expert's protocol has no field for it: it stands in the text as "retcode 10019". */
export function retcodeOf(refusal: string): number | undefined {
  const code = /\bretcode (\d+)/.exec(refusal)?.[1];
  return code === undefined ? undefined : Number(code);
}
