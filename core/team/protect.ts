import { userWords } from "../../shared/refusals/refusals.ts";
import { lineBroke } from "../broker/line.ts";
import { inNameOf, PROGRAM } from "../call/call.ts";
import { flat } from "../desks/flat.ts";
import { ct } from "../text/ct.ts";
import { carryOut, type Job } from "./job.ts";
import { guardNote, remember } from "./moves/order.ts";

/** Gives the plan's break-even and trailing rule to each position that lacks it. The expert applies it by itself. */
export async function protectIn(job: Job, positions: readonly number[]): Promise<void> {
  const { plan, hand } = job.read();
  const ruled = [...(hand.ruled ?? [])];
  const bare = positions.filter((ticket) => !ruled.includes(ticket));
  const { breakeven_at, trail_distance } = plan ?? {};
  if (bare.length === 0 || !(breakeven_at || trail_distance)) return;
  const rule = {
    ...(breakeven_at && { be_trigger: breakeven_at, be_offset: 0 }),
    ...(trail_distance && { trail: trail_distance }),
  };

  const failures: string[] = [];
  for (const ticket of bare) {
    try {
      await inNameOf(PROGRAM, () => carryOut(job, () => job.guard.previewAuto(ticket, rule)));
      ruled.push(ticket);
    } catch (error) {
      failures.push(`${ticket}: ${userWords(error)}`);
      // A refusal is final; what only couldn't be sent is tried at the next look.
      if (job.guard.mode === "LIVE" && !(await lineBroke(job.broker, error))) ruled.push(ticket);
    }
  }
  if (ruled.length > (hand.ruled?.length ?? 0)) job.move(remember({ ruled }));

  const set = [
    ct("Aturan pengaman dipasang di EA"),
    breakeven_at ? ct(": SL ke entry di +{x}", { x: breakeven_at }) : "",
    trail_distance ? ct(", trailing {x}", { x: trail_distance }) : "",
  ];
  const failed = { n: failures.length, why: failures[0] ?? "" };
  const text = failed.n
    ? flat(ct("Aturan pengaman tidak terpasang di {n} posisi: {why}", failed), 380)
    : `${set.join("")}.`;
  if (failed.n && job.notes().some((note) => note.text === text.trim())) return;
  job.move(guardNote("app", text, { rule, failed: failed.n }));
}
