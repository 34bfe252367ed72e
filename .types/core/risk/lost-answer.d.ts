/** Whether a request may have been carried out although it failed here. */
export declare function isAnswerLost(error: unknown): boolean;
/** The order left, and nobody knows what became of it. */
export declare class AnswerLostError extends Error {
  constructor(cause: unknown);
}
