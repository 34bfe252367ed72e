import { z } from "zod";
import type { EaCondEntry, EaCondTaken } from "./records.ts";
import type { Ask } from "./server.ts";

const removed = z.object({ status: z.enum(["pending", "sent", "dry_run", "failed", "expired"]) });

/**
 * Takes a conditional order out of an expert. Only the list tells an ended one's ticket, or why it was refused, and the removal
 * wipes them: so the list is asked for right ahead of it, and the removal doesn't wait for the answer.
 */
export async function takeConditional(ask: Ask, id: number): Promise<EaCondTaken> {
  const [list, removal] = await Promise.allSettled([ask("cond_list"), ask("cond_del", { id })]);
  const entries: unknown = list.status === "fulfilled" ? list.value : undefined;
  const entry = Array.isArray(entries) ? (entries as EaCondEntry[]).find((one) => one.id === id) : undefined;
  // It does nothing any more, whatever became of its removal.
  if (entry && entry.status !== "pending") return entry;
  if (removal.status === "rejected") throw removal.reason;
  return { status: removed.safeParse(removal.value).data?.status, result: "" };
}
