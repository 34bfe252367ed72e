import { parseTypedTimeframe } from "../timeframes.ts";

const LONGEST = 6;

/** What a key makes of the text typed so far. An empty text is none; `chosen` is the timeframe that Enter took. */
export function typeKey(text: string, key: string): { text: string; chosen?: string } {
  if (text === "") return { text: /^\d$/.test(key) ? key : "" };
  if (key === "Escape") return { text: "" };
  if (key === "Backspace") return { text: text.slice(0, -1) };
  if (key === "Enter") {
    const chosen = parseTypedTimeframe(text)?.id;
    return chosen ? { text: "", chosen } : { text };
  }
  // A lot that was meant for its field is no timeframe, and must not pass for one.
  return { text: /^[\dhdwmst.,]$/i.test(key) && text.length < LONGEST ? text + key.toUpperCase() : text };
}
