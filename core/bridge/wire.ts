import { isRecord } from "../../shared/is-record.ts";
import { because, Refusal, refuse } from "../../shared/refusals/refusals.ts";
import { reasonOf } from "./expert-words.ts";
import type { Line } from "./line-reader.ts";
import { NoAnswerError, RETCODE_TIMEOUT, retcodeOf } from "./no-answer.ts";

/** A command's parameters; one without a value is not sent. */
export type BridgeParams = Readonly<Record<string, string | number | null | undefined>>;

type JsonObject = Record<string, unknown>;

export function encodeParams(cmd: string, params: BridgeParams): string {
  return Object.entries(params)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => {
      if (typeof value === "number" && !Number.isFinite(value)) {
        throw refuse("not_a_number", { name, command: cmd });
      }
      return `${name}=${typeof value === "number" ? decimal(value) : sanitize(String(value))}`;
    })
    .join(";");
}

/** Takes out what would end the line, the parameter or its name, and the control characters: a NUL ends the expert's text. */
export function sanitize(text: string): string {
  return text.replace(/[\p{Cc};=]/gu, "");
}

/** Never "1e-7" or "1e+21": the expert would read that as a price of 1. */
function decimal(value: number): string {
  const text = String(value);
  if (text.includes("e+")) return String(BigInt(value));
  return text.includes("e-") ? value.toFixed(20).replace(/\.?0+$/, "") : text;
}

/** The object that a pushed event carries; an unreadable payload is kept as `raw`. */
export function readEvent(payload: string): JsonObject {
  try {
    const event: unknown = JSON.parse(payload);
    if (isRecord(event)) return event;
  } catch {
    // kept as it came
  }
  return { raw: payload };
}

/** Answers a reply's data, or fails with the reason that the expert gives. */
export function readReply(cmd: string, { payload, parsed }: Line): unknown {
  let reply: unknown;
  try {
    reply = parsed ? parsed.reply : JSON.parse(payload);
  } catch {
    // an unreadable reply is refused below
  }
  if (!isRecord(reply) || (reply.ok !== undefined && typeof reply.ok !== "boolean")) {
    throw new NoAnswerError(because("answer_unreadable", { command: cmd, text: payload.slice(0, 200) }));
  }
  const { ok, error, data } = reply;
  if (ok ?? !error) return data;
  const words = typeof error === "string" ? error : "";
  const reason = words ? reasonOf(words) : because("refused_silently", { command: cmd });
  // With an error, an answer and no `ok`, nobody can tell whether the request was carried out.
  const isOpen = (ok === undefined && Boolean(data)) || retcodeOf(words) === RETCODE_TIMEOUT;
  throw isOpen ? new NoAnswerError(reason) : new Refusal([reason]);
}
