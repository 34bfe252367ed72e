import { existsSync } from "node:fs";
import { z } from "zod";
import { readJsonFile } from "../../core/read-json-file.ts";
import { replaceFile } from "../../core/replace-file.ts";
import type { PinConfig } from "../../shared/pin.ts";

export const pinConfigSchema = z.object({
  bio: z.boolean().default(true),
  idleMin: z.literal([0, 1, 5, 15, 30, 60]).default(15),
  onSleep: z.boolean().default(true),
  onMinimize: z.boolean().default(false),
  showAccount: z.boolean().default(true),
  hideNotes: z.boolean().default(true),
  aiOrders: z.enum(["send", "hold"]).default("send"),
  ask: z.object({ risk: z.boolean().default(false), ai: z.boolean().default(false) }).prefault({}),
}) satisfies z.ZodType<PinConfig>;

const hex = (length: number) => z.string().regex(new RegExp(`^[0-9a-f]{${length}}$`));

const pinFile = z.object({
  v: z.literal(1),
  /** Null, with the salt, while no PIN is set. */
  hash: hex(64).nullable().default(null),
  salt: hex(32).nullable().default(null),
  cfg: pinConfigSchema.prefault({}),
  /** Wrong tries and holds since the last good PIN. */
  fails: z.int().min(0).default(0),
  holds: z.int().min(0).default(0),
  /** Milliseconds since 1970; 0 for none. */
  holdUntil: z.number().default(0),
});
export type PinFile = z.infer<typeof pinFile>;

/**
 * A file that can't be read means no PIN: the owner removes a forgotten PIN by deleting the file anyway. Nothing is
 * answered for one, since its owner believes the lock to be on.
 */
export function readPinFile(path: string, log: (...parts: unknown[]) => void): PinFile | undefined {
  if (!existsSync(path)) return noPin();
  try {
    return pinFile.parse(readJsonFile(path));
  } catch (error) {
    log("pin: pin.json could not be read, the lock starts off:", (error as Error).message);
    return undefined;
  }
}

export const noPin = (): PinFile => pinFile.parse({ v: 1 });

export const writePinFile = (path: string, file: PinFile): void => replaceFile(path, JSON.stringify(file), 0o600);
