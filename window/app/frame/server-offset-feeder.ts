import { useEffect } from "react";
import { useServerClockOffset } from "../../account/server-clock.ts";
import { envOfOffset, setServerEnv } from "../../candles/study-env.ts";

/** Keeps the studies told of the active account's clock; without it they would take the broker's time for UTC. */
export function ServerOffsetFeeder(): null {
  const offset = useServerClockOffset();
  useEffect(() => setServerEnv(envOfOffset(offset)), [offset]);
  return null;
}
