import { useEffect, useState } from "react";
import { useAccount } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";

const CLOCK_CHANGE = 10 * 60_000;

/**
 * The broker's clock minus ours. A slow answer makes it read too low, so the largest reading counts, until the broker
 * puts its clock back.
 */
export function nextClockOffset(held: number | undefined, read: number): number {
  return held === undefined || read > held || held - read >= CLOCK_CHANGE ? read : held;
}

interface BrokerClock {
  account: string | undefined;
  serverTime: string;
  offset: number;
}

/** Kept for the whole window: a reading counts at the moment when it arrives, not when a later screen looks at it. */
const clocks = new Map<string | undefined, BrokerClock>();

function readClock(account: string | undefined, serverTime: string): BrokerClock | undefined {
  const held = clocks.get(account);
  if (held?.serverTime === serverTime) return held;
  const read = Date.parse(serverTime) - Date.now();
  if (Number.isNaN(read)) return held;
  const clock = { account, serverTime, offset: nextClockOffset(held?.offset, read) };
  clocks.set(account, clock);
  return clock;
}

/** The same for an account that is no longer the active one, as it was last read. */
export const lastClockOffset = (account: string): number | undefined => clocks.get(account)?.offset;

const QUARTER_HOUR = 15 * 60_000;

/** How far the clock of one account's broker is ahead of another's, in seconds; 0 while either isn't known. */
export function clockAhead(account: string | undefined, of: string | undefined): number {
  const [own = Number.NaN, other = Number.NaN] = [account, of].map((key) => clocks.get(key)?.offset);
  return ((Math.round((own - other) / QUARTER_HOUR) || 0) * QUARTER_HOUR) / 1000;
}

/** The broker's clock minus ours, in milliseconds; none until the active account's first figures came. */
export function useServerClockOffset(): number | undefined {
  const account = useAccountKey();
  const serverTime = useAccount().data?.server_time;
  const [held, setHeld] = useState<Omit<BrokerClock, "serverTime">>();
  useEffect(() => {
    const now = serverTime ? readClock(account, serverTime) : undefined;
    if (!now) return;
    // The same object while the offset is the same, so that nothing is drawn again.
    setHeld((before) =>
      before?.account === now.account && before?.offset === now.offset ? before : { account, offset: now.offset },
    );
  }, [account, serverTime]);
  return held?.account === account ? held?.offset : undefined;
}

/** The same for any account. The clock of one that has never been the active one is read once, while it is `wanted`. */
export function useClockOffsetOf(account: string | undefined, wanted: boolean): number | undefined {
  const active = useServerClockOffset();
  const isActive = useAccountKey() === account;
  const known = isActive || !account ? active : lastClockOffset(account);
  const asked = wanted && known === undefined && !isActive;
  const serverTime = useTool("get_account_summary", { account }, 1500, asked).data?.server_time;
  return asked && serverTime ? readClock(account, serverTime)?.offset : known;
}
