import { isRecord } from "../../shared/is-record.ts";
import { isoFromUnix, withoutZone } from "../broker/server-time.ts";
import { Pictured } from "./result.ts";

/** Tools tell the broker's times to the second. What our own clock tells has milliseconds, and is UTC. */
const BROKER_TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/;

/**
 * An answer as AIs read it: the broker's times end without the Z that the window relies on, since an AI takes that for UTC
 * and would be hours off. An event's `time`, in seconds, would mislead it as well.
 */
export function withBrokerTimes(value: unknown): unknown {
  if (typeof value === "string") return BROKER_TIME.test(value) ? withoutZone(value) : value;
  if (Array.isArray(value)) return value.map(withBrokerTimes);
  if (value instanceof Pictured) return new Pictured(withBrokerTimes(value.answer), value.png);
  if (!isRecord(value) || value instanceof Date) return value;
  const parts = Object.entries(value).map(([name, part]) => {
    if (name === "time" && typeof part === "number") return [name, withoutZone(isoFromUnix(part))];
    // A strategy's own figures stay as they were written.
    return [name, name === "params" ? part : withBrokerTimes(part)];
  });
  return Object.fromEntries(parts);
}
