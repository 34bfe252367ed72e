import { createContext, useContext } from "react";
import type { Failure } from "../../../../shared/result.ts";

/** Waits for a tool's answer and has the section say why it failed. Answers the data, or nothing after a failure. */
export type Attempt = <Data>(call: Promise<{ ok: true; data?: Data } | Failure>) => Promise<Data | undefined>;

export const AttemptContext = createContext<Attempt | undefined>(undefined);

export function useAttempt(): Attempt {
  const attempt = useContext(AttemptContext);
  if (!attempt) throw new Error("useAttempt outside provider");
  return attempt;
}
