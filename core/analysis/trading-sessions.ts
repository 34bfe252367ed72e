/** The trading day in fixed UTC hours, start included and end excluded: one table for all figures by session. */
export const SESSIONS = { asia: [0, 7], london: [7, 16], new_york: [12, 21] } as const;

const { asia, london, new_york: newYork } = SESSIONS;
const PARTS_OF_THE_DAY = [
  ["Asia", asia[0], asia[1]],
  ["London", london[0], newYork[0]],
  ["London + New York", newYork[0], london[1]],
  ["New York", london[1], newYork[1]],
  ["Late", newYork[1], 24],
] as const;

/** The label of the session that a UTC hour (0 to under 24) falls in. */
export function sessionOf(utcHour: number): string {
  const [name, from, to] = PARTS_OF_THE_DAY.find(([, , end]) => utcHour < end) ?? PARTS_OF_THE_DAY[4];
  const hour = (value: number) => String(value).padStart(2, "0");
  return `${name} (${hour(from)}-${hour(to)} UTC)`;
}
