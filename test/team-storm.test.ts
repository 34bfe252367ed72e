import { expect, test, vi } from "vitest";
import { atBroker } from "../core/team/readings.ts";
import { sequence } from "../sim/terminal/random.ts";
import { teamCore } from "./team-core.ts";

const SEEDS = 40;
const STEPS = 14;
const WAITING = { order_type: "limit", entry_from: 1995, entry_to: 1995, sl: 1985 } as const;

/** Whatever the line, the market and the user do at any step: no order twice, none forgotten, and the true result. */
test.each(Array.from({ length: SEEDS }, (_, seed) => seed))("storm %i", { timeout: 30_000 }, async (seed) => {
  const random = sequence(seed + 1);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)];
  const { approved, desk, team, terminal, clock, key, opens } = await teamCore({}, { commission: 7 });
  const { account } = terminal;
  const id = await approved({ ...pick([{}, WAITING]), ...pick([{}, { breakeven_at: 4 }]) });

  const world = [
    () => terminal.setPrice("XAUUSD", pick([1984, 1995, 2000, 2010, 2020])),
    () => account.orders.delete(pick([...account.orders.keys()])),
    () => account.positions.size > 0 && terminal.close(pick([...account.positions.keys()])),
    () => (clock.ahead += 40 * 60_000),
    () => {},
  ];
  const work = [() => desk.execute(id), () => desk.recover(id), () => desk.track(id), () => desk.track(id)];
  for (let step = 0; step < STEPS; step++) {
    await vi.waitUntil(() => desk.reaches(key), { timeout: 10_000, interval: 5 });
    // In the middle of the desk's work, at any of its questions to the terminal.
    let ahead = Math.floor(random() * (step === 0 ? 16 : 6));
    const [meanwhile, drop] = [pick(world), pick([undefined, "before", "after"] as const)];
    const match = () => {
      if (ahead-- !== 0) return false;
      meanwhile();
      return true;
    };
    const undo = terminal.fault("*", { drop, match });
    const cancel = step > 2 && random() < 0.15 ? [desk.cancel(id, "no")] : [];
    await Promise.allSettled([work[0](), pick(work)(), ...cancel]);
    undo();
    if (team.need(id).outcome) expect([account.positions.size, account.orders.size]).toEqual([0, 0]);
  }

  await vi.waitUntil(() => desk.reaches(key), { timeout: 10_000, interval: 5 });
  await desk.recover(id);
  clock.ahead += 3_600_000;
  await desk.track(id);
  for (const ticket of [...account.positions.keys()]) terminal.close(ticket);
  // For a moment the broker may answer from what it read for a preview.
  await vi.waitUntil(async () => !atBroker(await desk.track(id)), 5000);
  const { execution } = team.need(id);
  expect(opens()).toBeLessThanOrEqual(2);
  expect([account.positions.size, account.orders.size]).toEqual([0, 0]);
  expect(execution?.profit ?? 0).toBeCloseTo(account.balance - 10_000);
});
