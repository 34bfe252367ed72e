import type { TeamCase } from "../../shared/team.ts";
import type { Runtime } from "../runtime.ts";
import { ct } from "../text/ct.ts";
import type { Move } from "./moves/move.ts";
import { leftToPress } from "./moves/order.ts";

/**
 * The user wants to send the team's orders from now on. That holds for every case that has sent none yet, also for those
 * that open later: none of them becomes automatic again by itself.
 */
export function toAdvisor({ automations, team }: Pick<Runtime, "automations" | "team">): void {
  for (const status of ["pending", "paused"]) {
    for (const { id, data } of automations.list("task", { status })) {
      if (data.team) automations.patch(id, { data: { ...data, team: { ...data.team, mode: "advisor" } } });
    }
  }
  const text = ct("Tim Anda ubah ke Penasihat, jadi order peluang ini menunggu Eksekusi Anda.");
  for (const { id } of team.running()) team.move(id, stopBeforeOrder(text));
}

/** Whether the case may still send an order by itself. */
export const sendsYet = ({ mode, execution, outcome }: TeamCase): boolean =>
  mode !== "advisor" && !execution && !outcome;

/** `why`: for its user. */
export const stopBeforeOrder =
  (why: string): Move =>
  (now, at) =>
    sendsYet(now) ? leftToPress(why)(now, at) : undefined;
