import { because, refuse, toUser } from "../../shared/refusals/refusals.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { FindingStatus, Watch, WatchFinding } from "../../shared/watch.ts";
import { wibDayStart } from "../../shared/wib.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { LineError } from "../broker/line.ts";
import { inNameOf, theCall } from "../call/call.ts";
import { heldSince } from "../risk/previews/beside.ts";
import { watchSource } from "./seat.ts";
import type { WatchStore } from "./store/store.ts";

export interface WatchEvent {
  kind:
    | "waiting"
    | "handed"
    | "not_handed"
    | "sent"
    | "simulated"
    | "refused"
    | "unsure"
    | "skipped"
    | "expired"
    | "cancelled"
    | "not_cancelled"
    | "moved"
    | "closed"
    | "closed_in_part"
    | "changed"
    | "action_refused"
    | "action_simulated";
  /** None once it is deleted. */
  watch: Watch | undefined;
  /** None when it is about an action. */
  finding: WatchFinding | undefined;
  /** For the user. */
  text: string;
}

/** What every piece of the desk's work needs. */
export interface Books {
  watches: WatchStore;
  now: () => number;
  /** The pause between two looks for what was lost. */
  lostMs: number;
  tell: (kind: WatchEvent["kind"], about: { watch_id: number; finding?: number }, text: string) => void;
  changed: () => void;
  log: (...words: string[]) => void;
}

/** Work at one account's broker. */
export interface Job extends Books, TradingAccount {}

/** How a finding ends without an order. */
export interface Ending {
  status: Extract<FindingStatus, "skipped" | "refused" | "expired" | "not_handed">;
  text: string;
}

export const changedMeanwhile = () => toUser(because("round_outdated"));

export function endFinding({ watches, tell }: Books, { id, watch_id }: WatchFinding, from: FindingStatus, end: Ending) {
  if (watches.findings.claimFinding(id, from, end.status, { note: end.text })) {
    tell(end.status, { watch_id, finding: id }, end.text);
  }
}

/** The watch's limit of entries a day, once it is reached. */
export function limitReached({ watches, now }: Books, { id, config }: Watch, mode: ExecutionMode): number | undefined {
  const most = config.max_entries_day;
  return most !== null && watches.findings.entriesSince(id, wibDayStart(now()), mode) >= most ? most : undefined;
}

/**
 * Whether an earlier round's order of the same symbol and side was still out when this finding's round began. Its AI
 * couldn't see that order at the broker, so this is most likely the same entry, found again.
 */
export function isFoundAgain({ watches }: Books, { watch_id, round_id, symbol, side }: WatchFinding): boolean {
  const { findings, rounds, tickets } = watches;
  const began = rounds.get(round_id)?.at ?? "";
  const booked = tickets.openOf(watch_id).filter(({ opened_at }) => opened_at > began);
  return [...findings.underWay(), ...booked.map(({ finding_id }) => findings.get(finding_id))].some(
    (one) => one?.watch_id === watch_id && one.round_id < round_id && one.symbol === symbol && one.side === side,
  );
}

/** As a part of the way to the stop. */
const SAME_PRICE = 0.1;

/**
 * Whether its round has reported the same entry before, as an AI does that wants parts of it to end at different targets.
 * Each would be sent at full size.
 */
export function isEnteredTwice({ watches }: Books, { id, round_id, symbol, side, order_type, ...own }: WatchFinding) {
  const isSame = ({ entry = 0 }: WatchFinding) =>
    order_type === "market" || Math.abs(entry - (own.entry ?? 0)) <= SAME_PRICE * Math.abs(entry - own.sl);
  return watches.findings
    .ofRound(round_id)
    .filter((one) => one.id < id && ["waiting", "sending", "sent", "dry_run"].includes(one.status))
    .some((one) => one.symbol === symbol && one.side === side && one.order_type === order_type && isSame(one));
}

/** What others have opened or placed like this finding since its round began: its AI may not have seen that. */
export function madeMeanwhile({ guard, watches, now }: Job, { round_id, created_at, ...finding }: WatchFinding) {
  const { symbol, side } = finding;
  const began = watches.rounds.get(round_id)?.at ?? created_at;
  return heldSince(guard, { symbol, side: side === "buy" ? "BUY" : "SELL" }, now() - Date.parse(began));
}

export const isOverdue = ({ now }: Books, { valid_until }: WatchFinding): boolean => Date.parse(valid_until) <= now();

/** What sends a preview. `clicked`: what the market stood at as its user pressed the button in the slip. */
export interface Yes {
  confirm_token: string;
  clicked?: number;
}

/**
 * Sends a request through the gate in the watch's name, so that the pause of trading by AI holds it, or in the user's
 * if they pressed the button. A request that was made in simulation is never sent, even if the mode has changed since.
 */
export function asWatch({ guard }: Job, watchId: number, preview: () => Promise<Yes>) {
  const { by, begun } = theCall();
  return inNameOf(by.kind === "owner" ? by : { kind: "seat", seat: watchSource(watchId) }, async () => {
    if (begun.mode === "DRY_RUN" && guard.mode === "LIVE") {
      throw refuse("simulation_ended");
    }
    const { confirm_token, clicked } = await preview();
    return guard.confirm(confirm_token, undefined, clicked);
  });
}

/** What the broker holds, by ticket. */
export interface Held {
  orders: Map<number, PendingOrder>;
  positions: Map<number, Position>;
}

/**
 * Orders first: one that fills between the two reads is then met twice, and not never. What is in both lists and still waits
 * is the rest of an order that has filled in part. Fails for a terminal without its broker, whose lists prove nothing.
 */
export async function readHeld(broker: Broker): Promise<Held> {
  const byTicket = <T extends { ticket: number }>(list: T[]) => new Map(list.map((one) => [one.ticket, one]));
  let orders = byTicket(await broker.getPendingOrders());
  const positions = byTicket(await broker.getPositions());
  if ([...orders.keys()].some((ticket) => positions.has(ticket))) orders = byTicket(await broker.getPendingOrders());
  if ((await broker.getAccount()).broker_connected === false) throw new LineError();
  return { orders, positions };
}

export const holds = ({ orders, positions }: Held, ticket: number): boolean =>
  orders.has(ticket) || positions.has(ticket);
