/*
 * Reports on the link to the MetaTrader terminals, and still answers when no account can be
 * reached. The run step first collects what the bridge already holds, without waiting on a
 * terminal. Only if a ready broker is found does it go on to ask that broker for its account,
 * which adds the round trip time, the server time and the login to the same status.
 */
import { round } from "../../analysis/round.ts";
import type { Broker } from "../../broker/broker.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import type { Runtime } from "../../runtime.ts";
import { defineTool } from "../tool.ts";
import { turnedAway } from "../turned-away.ts";

const EVENTS_SHOWN = 10;

export const bridgeStatusTools = [
  defineTool({
    name: "bridge_status",
    title: "Bridge status",
    description:
      "Check whether the broker backend (MetaTrader 5 ZUV EA) is connected and healthy, list every connected MT5 account, and show the latest trade events pushed by the terminals. Call this first when other tools fail.",
    does: "reads",
    accounts: "none",
    unasked: "always",
    essential: true,
    async run(_, rt) {
      const broker = brokerInReach(rt);
      const status = {
        backend: "mt5-ea-bridge",
        ready: broker !== undefined,
        ...bridgeStatus(rt),
        ...turnedAway(rt),
        recent_events: rt.bridge.recentEvents(EVENTS_SHOWN),
      };
      // With no ready broker the status is returned as a normal result with ready false, so the
      // account list and the recent events still reach the caller.
      if (!broker) return status;
      const askedAt = performance.now();
      const { server_time, login, server } = await broker.getAccount();
      const round_trip_ms = Math.round(performance.now() - askedAt);
      return { ...status, round_trip_ms, server_time: isoFromUnix(server_time), login, server };
    },
  }),
];

/** The active account's broker. None while its terminal is away, or while it can't be told which account is meant. */
function brokerInReach(rt: Runtime): Broker | undefined {
  try {
    const { broker } = rt.resolve();
    return broker.ready ? broker : undefined;
  } catch {
    return undefined;
  }
}

function bridgeStatus({ bridge, book, active }: Runtime) {
  // The top-level fields describe one account: the active one, or else the first that is
  // connected. In the second case active_account below is still null, which tells a fallback from
  // a real choice.
  const inView = active ?? bridge.accounts[0] ?? "";
  const heartbeatAge = (account: string) => {
    const age = bridge.heartbeatAgeSec(account);
    return age === null ? null : round(age, 1);
  };
  return {
    listening_on: bridge.address,
    connected: bridge.isConnected(inView),
    healthy: bridge.isHealthy(inView),
    heartbeat_age_s: heartbeatAge(inView),
    ...bridge.infoOf(inView),
    active_account: active ?? null,
    accounts_connected: bridge.accounts.length,
    max_accounts: bridge.maxAccounts,
    accounts: bridge.accounts.map((account) => ({
      account,
      alias: book.get(account)?.alias ?? null,
      healthy: bridge.isHealthy(account),
      broker_connected: bridge.brokerUp(account),
      heartbeat_age_s: heartbeatAge(account),
      ...bridge.infoOf(account),
    })),
  };
}
