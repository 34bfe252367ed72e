import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import type { Position } from "../bridge/records.ts";
import { hasItsBroker } from "../broker/line.ts";
import { asProgram } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import type { OutgoingOrders } from "../store/outgoing-orders.ts";
import { arrived } from "./bundles/under-way.ts";
import type { TradeGuard } from "./guard.ts";
import { closing } from "./own-closes.ts";
import { tellEach } from "./tell-each.ts";

const LOOK_MS = 1000;

/** What a press in the window was to close, and is still open after its page or the program has gone. */
export interface CutCloses {
  account: string;
  open: readonly Pick<Position, "ticket" | "symbol" | "type" | "volume">[];
}

/** The presses that the window's page looks after itself. */
const ofPage = new Set<string>();

/**
 * The window looks at each position before it closes it, and goes on from one to the next: what a press is to close is noted
 * here as a whole, until that is through and there are no more `tickets`.
 */
export function noteCloses(guard: TradeGuard, press: string, tickets: readonly number[]): void {
  const token = `closes-${press}`;
  if (tickets.length === 0) {
    arrived(guard, token);
    ofPage.delete(token);
  } else if (guard.mode === "LIVE") {
    ofPage.add(token);
    try {
      // Not `announce`, which waits for the disk: the press itself is right behind this.
      guard.audit.outgoing.note({
        token,
        action: "closes",
        symbol: "",
        request: { tickets },
        account: guard.opts.accountKey,
      });
    } catch (error) {
      guard.opts.log?.("what a press is to close could not be written down:", errorText(error));
    }
  }
}

/** The window's page has gone: nobody sends any more what it hasn't sent by now. */
export const leaveCloses = (): void => ofPage.clear();

/** Those that nobody looks after any more. */
export const cutCloses = (outgoing: OutgoingOrders, account: string): ReturnType<OutgoingOrders["closes"]> =>
  outgoing.closes(account).filter(({ token }) => !ofPage.has(token));

/** Tells the user which positions are still open that a press was to close, when the program or the window's page went. */
export async function tellCutCloses(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const { broker, guard } = known;
  const { outgoing } = rt.audit;
  await tellEach(rt, known, cutCloses(outgoing, account), async ({ token, request: { tickets } }) => {
    const isMeant = (ticket: number) => tickets.includes(ticket);
    // What the page had sent goes on without it.
    const isOut = () =>
      outgoing
        .cutRequests(account)
        .some((one) => guard.previews.wasConfirmed(one.token) && closing(one.request.request).some(isMeant));
    while (isOut()) await sleep(LOOK_MS, undefined, { ref: false });
    const open = (await broker.getPositions()).filter(({ ticket }) => isMeant(ticket));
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
