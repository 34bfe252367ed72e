import { isRecord, recordOf } from "../../shared/is-record.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { fateOf } from "../../shared/result.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { type LostOrder, lastingName, type Thread, theCall } from "../call/call.ts";
import type { Confirmable } from "../risk/open-previews.ts";
import type { AnyTool } from "./tool.ts";

type Args = Record<string, unknown>;

const SHOW_ORDERS = ["get_positions", "get_pending_orders"] as const;
/** A client that comes back after a break, its own or the program's, may ask for its order again at once. */
const REMEMBERED_MS = 15 * 60_000;

/** What comes to more when it is done twice. Of a position, all can be closed only once. */
const addsUp = (tool: AnyTool, { volume }: Args): boolean =>
  ("opensRisk" in tool && tool.opensRisk) || (tool.name === "preview_close_position" && volume !== undefined);

/** What to look for. Nothing for a stop that was moved or an order that was cancelled: twice comes to the same. */
function lostOrder(symbol: unknown, request: unknown): LostOrder[] {
  const { action, type } = recordOf(request);
  if (["modify", "modify_order", "cancel", "auto"].includes(String(action))) return [];
  // An order that fills at once is never among the waiting ones.
  const atOnce = action === "close" || (action === "open" && type === "market");
  const unread = new Set<string>(atOnce ? ["get_positions"] : SHOW_ORDERS);
  return [{ symbol: typeof symbol === "string" ? symbol : "", unread }];
}

/** Those of a client on one account. What an earlier session of it has lost counts as well: it may not have been told. */
function lostOn({ key, guard }: TradingAccount, thread: Thread): LostOrder[] {
  thread.lost ??= new Map();
  const known = thread.lost.get(key);
  if (known) return known;
  const earlier = guard.audit
    .lostBy(lastingName(), key, REMEMBERED_MS)
    .flatMap(({ symbol, request }) => lostOrder(symbol, request));
  thread.lost.set(key, earlier);
  return earlier;
}

/** A list of another symbol, or of winners alone, doesn't show whether the order is there. */
function shows({ symbol, min_profit }: Args, order: LostOrder): boolean {
  if (min_profit !== undefined) return false;
  if (!symbol) return true;
  // One of the two may lack what the broker appends to its names.
  const [asked, lost] = [String(symbol).trim().toUpperCase(), order.symbol.toUpperCase()];
  return lost !== "" && (lost.startsWith(asked) || asked.startsWith(lost));
}

/**
 * Once the answer to an order of a client was lost, that client gets no new one on that account before it has looked for
 * the first where it would stand: a model that is only told to look often just says the same again. `confirmed` is the
 * preview that the tool sends, if it sends one.
 */
export async function lookingFirst(
  tool: AnyTool,
  args: Args,
  account: TradingAccount,
  run: () => unknown,
  confirmed?: Confirmable,
): Promise<unknown> {
  const { thread, by } = theCall();
  if (!thread || by.kind !== "ai") return run();
  // An order that is lost while a list is being read isn't in that list.
  const lost = [...lostOn(account, thread)];
  if (lost.length > 0 && addsUp(tool, args)) {
    const tools = SHOW_ORDERS.filter((name) => lost.some(({ unread }) => unread.has(name)));
    throw refuse("order_unread", { account: account.key, tools: tools.join(" and ") });
  }
  const note = () => {
    const request = tool.name === "quick_order" ? { action: "open", type: "market" } : recordOf(confirmed).request;
    lostOn(account, thread).push(...lostOrder(confirmed?.symbol ?? args.symbol, request));
  };
  try {
    const answer = await run();
    // With a note, the list is only what was last known.
    if (SHOW_ORDERS.some((name) => name === tool.name) && isRecord(answer) && !answer.note) {
      for (const order of lost) if (shows(args, order)) order.unread.delete(tool.name);
      const left = lostOn(account, thread).filter(({ unread }) => unread.size > 0);
      thread.lost?.set(account.key, left);
    }
    if (isRecord(answer) && answer.fate === "unknown") note();
    return answer;
  } catch (error) {
    if (fateOf(error) === "unknown") note();
    throw error;
  }
}
