import { DEFAULT_TZ, type Schedule } from "../../automation/schedule.ts";
import { isWrittenByAi } from "../../call/call.ts";
import { noLonger } from "../no-longer.ts";

/** What a schedule has beside its days and times. */
const RULES = ["tz", "every_min", "until", "end", "skip", "missed"] as const;

/**
 * The schedule that its caller means. An AI that moves a time gives that time alone, and all else stays as it was, except for
 * what another kind of schedule can't have.
 */
export function changedSchedule(asked: Schedule, before: Schedule | undefined): Schedule {
  if (!before || !isWrittenByAi()) return asked;
  const { server_offset_min: _, ...old } = before;
  const { tz, end, skip, missed } = old;
  const stays = asked.kind === old.kind ? old : { tz, skip, missed, ...(asked.kind !== "once" && { end }) };
  const whole = { ...stays, ...asked, ...(asked.skip && { skip: { ...skip, ...asked.skip } }) };
  const { every_min, until = "", times = [] } = whole;
  const isOver = !asked.every_min && !asked.until && times.every((time) => time >= until);
  return every_min && !isOver ? whole : { ...whole, every_min: undefined, until: undefined };
}

/** For the answer to whoever has changed a schedule: what it no longer has, and what it has kept without a word. */
export function scheduleChange(asked: object, before: Schedule | null = null, now: Schedule | null = null) {
  if (!before || !now) return {};
  const isUsual = (rule: (typeof RULES)[number]) => [undefined, DEFAULT_TZ, "catch_up"].includes(now[rule] as string);
  const kept = RULES.filter((rule) => before[rule] !== undefined && !isUsual(rule) && !(rule in asked));
  return {
    ...noLonger(before, now, [...RULES, "days", "times"]),
    ...(kept.length > 0 && {
      kept: `${kept.join(", ")}: not given, so as before. null for every_min, end or skip removes it`,
    }),
  };
}
