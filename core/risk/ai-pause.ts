import { existsSync, rmSync, writeFileSync } from "node:fs";
import { z } from "zod";
import type { AiPause } from "../../shared/status.ts";
import { readJsonFile } from "../read-json-file.ts";
import { replaceFile } from "../replace-file.ts";

const MAX_REASON = 200;

const pauseSchema = z.object({
  paused: z.boolean(),
  by: z.enum(["user", "ai"]).catch("user"),
  ais: z.string().array().optional().catch(undefined),
  reason: z
    .string()
    .catch("")
    .transform((reason) => reason.slice(0, MAX_REASON)),
  at: z.string().catch(() => new Date().toISOString()),
});

/** Whose pause it is: the user's, or that of these AIs. */
export type PausedBy = "user" | readonly string[];

export function aiPause(by: PausedBy, reason = "", at = new Date().toISOString()): AiPause {
  const whose = by === "user" ? { by } : { by: "ai" as const, ais: by };
  return { paused: true, ...whose, reason: reason.trim().slice(0, MAX_REASON), at };
}

/** The stored pause; nothing if trading by AI isn't paused. */
export function readAiPause(file: string): AiPause | undefined {
  if (!existsSync(file)) return undefined;
  const { paused, ...pause } = pauseSchema.parse(readJsonFile(file));
  return paused ? { paused, ...pause } : undefined;
}

/** Stores the pause, or its end, so that it holds after the next start, even if the disk is full. Fails if it can't. */
export function writeAiPause(file: string, pause: AiPause | undefined): void {
  try {
    replaceFile(file, `${JSON.stringify(pause ?? { paused: false })}\n`);
  } catch {
    // Neither needs room on the disk: without a file there is no pause, and an unreadable file counts as a pause.
    if (pause) writeFileSync(file, "");
    else rmSync(file, { force: true });
  }
}
