import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { sum } from "../analysis/sum.ts";
import type { Position } from "../bridge/records.ts";
import { hasItsBroker } from "../broker/line.ts";
import { asProgram } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import type { OutgoingOrders } from "../store/outgoing-orders.ts";
import { arrived } from "./bundles/under-way.ts";
import type { TradeGuard } from "./guard.ts";
import { closing } from "./own-closes.ts";
import { tellEach } from "./tell-each.ts";

/** What presses in the window were to close, and is still open after their page or the program has gone. */
export interface CutCloses {
  account: string;
  open: readonly Pick<Position, "ticket" | "symbol" | "type" | "volume">[];
}

const LOOK_MS = 100;

/** By account: the note of what the window's page looks after itself, and the tickets of each press. */
const ofPage = new Map<string | undefined, { token: string; presses: Map<string, readonly number[]> }>();

/**
 * The window looks at each position before it closes it, and goes on from one to the next: what a press is to close is noted
 * here as a whole, until that is through and there are no more `tickets`. All presses of a page share one note, since their
 * user is told of them together.
 */
export function noteCloses(guard: TradeGuard, press: string, tickets: readonly number[]): void {
  const account = guard.opts.accountKey;
  const { token, presses } = ofPage.get(account) ?? { token: `closes-${press}`, presses: new Map() };
  if (tickets.length === 0) presses.delete(press);
  else if (guard.mode === "LIVE") presses.set(press, tickets);
  if (presses.size === 0) {
    arrived(guard, token);
    ofPage.delete(account);
    return;
  }
  ofPage.set(account, { token, presses });
  try {
    // Not `announce`, which waits for the disk: the press itself is right behind this.
    const request = { tickets: [...new Set([...presses.values()].flat())] };
    guard.audit.outgoing.note({ token, action: "closes", symbol: "", request, account });
  } catch (error) {
    guard.opts.log?.("what a press is to close could not be written down:", errorText(error));
  }
}

/**
 * For a quit, while presses in the window are still closing something: waits until they are through, and answers how many of
 * their positions are open all the same.
 */
export function closesUnderWay({ accounts }: Runtime): (() => Promise<number>) | undefined {
  if (ofPage.size === 0) return undefined;
  const asked = [...ofPage].map(([account, { presses }]) => ({ account, tickets: [...presses.values()].flat() }));
  const leftOf = async ({ account = "", tickets }: (typeof asked)[number]) => {
    const positions = await accounts.get(account)?.broker.getPositions();
    return positions?.filter(({ ticket }) => tickets.includes(ticket)).length ?? 0;
  };
  return async () => {
    while (ofPage.size > 0) await sleep(LOOK_MS);
    // Where nobody can say what is open, all of it may be.
    const left = asked.map((one) => asProgram(() => leftOf(one)).catch(() => one.tickets.length));
    return sum(await Promise.all(left), (n) => n);
  };
}

/** The window's page has gone: nobody sends any more what it hasn't sent by now. */
export const leaveCloses = (): void => ofPage.clear();

/** Those that nobody looks after any more. */
export const cutCloses = (outgoing: OutgoingOrders, account: string): ReturnType<OutgoingOrders["closes"]> =>
  outgoing.closes(account).filter(({ token }) => ofPage.get(account)?.token !== token);

/** What of it is open even now: its user may have closed some before they could read of it. */
export const stillOpen = ({ accounts }: Runtime, { account, open }: CutCloses): Promise<CutCloses["open"]> =>
  asProgram(() => accounts.get(account)!.broker.getPositions()).then(
    (positions) => open.filter(({ ticket }) => positions.some((position) => position.ticket === ticket)),
    () => open,
  );

/**
 * Tells the user which positions are still open that presses were to close, when the program or the window's page went. What
 * the page had sent goes on without it, and the next one tells in a slip what came of that.
 */
export async function tellCutCloses(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const { broker, guard } = known;
  const { outgoing } = rt.audit;
  await tellEach(rt, known, cutCloses(outgoing, account), async ({ token, request: { tickets } }) => {
    const out = outgoing
      .cutRequests(account)
      .filter((one) => guard.previews.wasConfirmed(one.token))
      .flatMap((one) => closing(one.request.request));
    const isLeft = (ticket: number) => tickets.includes(ticket) && !out.includes(ticket);
    const open = (await broker.getPositions()).filter(({ ticket }) => isLeft(ticket));
    // The terminal has lost its broker: it is asked again once that is back.
    if (!(await hasItsBroker(broker))) return;
    if (open.length === 0) {
      arrived(guard, token);
      return;
    }
    return async () => {
      await rt.hooks.onClosesCut({ account, open });
      const request = { action: "close_many", tickets: open.map(({ ticket }) => ticket).join(",") };
      const detail = { error: "the window or the program was closed before these positions were" };
      asProgram(() => rt.audit.record("failed", { token, action: "close_many", symbol: "", request, detail, account }));
    };
  });
}
