import type { TeamPlan } from "../../shared/team.ts";
import type { Broker } from "../broker/broker.ts";
import { refuseStray } from "../risk/distances.ts";

type Levels = Pick<TeamPlan, "entry_from" | "sl"> & Partial<TeamPlan>;

/** Refuses what can't be meant as a plan's prices. A plan can be written down while the terminal is away. */
export async function refuseStrayPlan(
  broker: Pick<Broker, "getSymbolInfo">,
  symbol: string,
  { entry_from, entry_to, sl, tps = [], breakeven_at, trail_distance }: Levels,
): Promise<void> {
  const info = await broker.getSymbolInfo(symbol).catch(() => undefined);
  if (!info) return;
  const targets = tps.map((tp, i) => [`tps[${i}]`, tp]);
  refuseStray(info, { entry_from, entry_to }, { breakeven_at, trail_distance });
  refuseStray(info, { sl, ...Object.fromEntries(targets) }, {}, entry_from);
}
