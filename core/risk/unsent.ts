import { errorText } from "../../shared/error-text.ts";
import type { CutOrders } from "../../shared/refusals/orders.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import { problemOf } from "../../shared/result.ts";
import { noteWarning } from "../accounts/recording.ts";
import { asProgram, theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import { durably } from "../store/db.ts";
import type { Unsent } from "../store/outgoing-orders.ts";
import type { Bundle } from "./bundles/bundle.ts";
import { underWay } from "./bundles/send-bundle.ts";
import { requestNote } from "./cut-requests.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { tellEach } from "./tell-each.ts";
import { goesAtOnce, ticketsOf } from "./turns.ts";

function unsentOf(preview: StoredPreview | Bundle): Unsent {
  if ("request" in preview) {
    const { token, request } = preview;
    return request.action === "open" ? { token, action: "open", request } : { token, action: "change", request };
  }
  const { token, kind, grid_id } = preview;
  if (kind === "grid") return { token, action: "grid", request: underWay(preview) };
  return { token, action: "changes", request: kind === "bulk" ? {} : { grid_id } };
}

/**
 * What was confirmed may have to wait for what was sent before it, and is checked once more then. Until it leaves it is noted
 * on disk as unsent. The note that it gets as it leaves takes the place of this one, so that never both are there.
 */
export async function notedUntilSent<Answer>(
  guard: TradeGuard,
  preview: StoredPreview | Bundle | undefined,
  confirm: () => Promise<Answer>,
): Promise<Answer> {
  if (!preview || guard.mode !== "LIVE" || theCall().noted || goesAtOnce(preview)) return confirm();
  const { audit, opts, turns } = guard;
  const attempt = (work: () => void) => {
    try {
      work();
    } catch (error) {
      opts.log?.("what waits to be sent could not be noted:", errorText(error));
    }
  };
  const unsent = unsentOf(preview);
  const token = unsent.action === "change" ? requestNote(unsent.token) : unsent.token;
  const row = { token, action: "unsent", symbol: preview.symbol, request: unsent, account: opts.accountKey };
  const note = () => audit.outgoing.note(row);
  // Only what waits anyway has the time to wait for the disk as well.
  attempt(() => (turns.isTaken ? durably(note) : note()));
  try {
    return await confirm();
  } finally {
    attempt(() => audit.outgoing.dropUnsent(token));
  }
}

/**
 * For a start, before anything new can be confirmed: tells the user of what hadn't left yet when the program ended. None of it
 * is at the broker, so no terminal has to be there.
 */
export async function tellUnsent(rt: Runtime): Promise<void> {
  const { audit, hooks } = rt;
  const tellOn = (account: string, known = rt.accounts.get(account)!) =>
    tellEach(rt, known, audit.outgoing.unsent(account), async ({ token: note, at, symbol, request: unsent }) => {
      const { token, action, request } = unsent;
      const orders = ordersOf(symbol, unsent);
      const why = [orders ? because("cut_orders_unsent", orders) : because("app_ended")];
      if (orders && !audit.outgoing.heard(note)) {
        audit.outgoing.noteHeard(note, "event");
        noteWarning(rt, account, symbol, why);
      }
      return async () => {
        if (action === "open") {
          const { side, type, volume, price } = request;
          const order = { account, symbol, side, type, volume, price, at };
          await hooks.onOrderCut({ ...order, hasArrived: false, neverLeft: true, left: [], why: [] });
        } else if (action === "grid") {
          const none = { filled: 0, waiting: 0, ended: 0, isOpen: false, why: [] };
          const { grid_id, side, price } = request;
          await hooks.onGridCut({ account, grid_id, symbol, side, price, orders: request.orders, ...none });
        } else if (action === "change") {
          await hooks.onRequestCut({
            account,
            what: "change",
            symbol,
            asked: 1,
            undone: 1,
            tickets: ticketsOf(request),
          });
        } else await hooks.onChangesCut({ account, symbol, grid_id: request.grid_id });
        const detail = problemOf(new Refusal(why));
        asProgram(() => audit.record("failed", { token, action, symbol, request, detail, account }));
        audit.outgoing.dropUnsent(note);
      };
    });
  await Promise.all([...rt.accounts.keys()].map((account) => tellOn(account)));
}

function ordersOf(symbol: string, { action, request }: Unsent): CutOrders | undefined {
  if (action === "grid") return { symbol, side: request.side, n: request.orders };
  if (action !== "open") return undefined;
  const { side, type, volume, price } = request;
  return { symbol, side, n: 1, type, volume, price };
}
