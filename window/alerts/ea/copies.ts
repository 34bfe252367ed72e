import { z } from "zod";
import { asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { stored } from "../../base/state/stored.ts";
import { isChannelOp, isPlainPriceAlert, type PriceAlert } from "../records.ts";
import { priceAlerts } from "../store.ts";

const eaCopy = z.object({
  account: z.string(),
  symbol: z.string(),
  /** None while the expert has none: the alert is paused, or was deleted and may be put back. */
  ea: z.object({ id: z.int(), threshold: z.number(), level: z.number() }).optional(),
});
type EaCopy = z.output<typeof eaCopy>;

/** The copies that experts keep of the window's alerts, by the alert's id. */
const copies = stored("zuv.alertCopies", z.record(z.string(), eaCopy).catch({}), {});

function keep(id: string, copy: EaCopy | undefined): void {
  const { [id]: _, ...others } = copies.get();
  copies.set(copy ? { ...others, [id]: copy } : others);
}

/** `answer` is what the expert said to the copy of this alert at this level. */
export function noteCopy(id: string, of: EaCopy, level: number, answer: ToolAnswer<"set_alert">): void {
  if ("threshold" in answer) keep(id, { ...of, ea: { id: answer.id, threshold: answer.threshold, level } });
}

/** The expert keeps a level above or below the bid, and rings once. */
async function setCopy(id: string, copy: EaCopy, level: number): Promise<void> {
  const { symbol, account } = copy;
  const info = await callTool("get_symbol_info", { symbol, account });
  if (!info.ok || info.data.bid === level) return;
  const kind = level > info.data.bid ? "price_above" : "price_below";
  const set = await callTool("set_alert", { kind, value: level, symbol, account });
  if (set.ok) noteCopy(id, copy, level, set.data);
}

/** Whether the expert has it no more. */
async function dropCopy({ account, symbol, ea }: EaCopy): Promise<boolean> {
  const listed = await callTool("list_alerts", { account });
  if (!listed.ok || !Array.isArray(listed.data)) return false;
  // An expert may number its alerts anew: the number alone could be another alert's.
  const isThere = listed.data.some(
    (one) => one.id === ea?.id && one.threshold === ea?.threshold && one.symbol === symbol && one.state === "active",
  );
  return !isThere || (await callTool("delete_alert", { which: ea!.id, account })).ok;
}

const levelOf = (alert: PriceAlert | undefined): number | undefined =>
  alert?.state === "active" && alert.trigger === "once" && isPlainPriceAlert(alert) && !isChannelOp(alert.op)
    ? alert.price
    : undefined;

async function settle(id: string, copy: EaCopy): Promise<void> {
  const alert = priceAlerts.get().find((one) => one.id === id);
  // Once the alert has fired, its copy has rung as well, or is about to.
  if (alert?.state === "fired") return keep(id, undefined);
  const level = levelOf(alert);
  if (copy.ea?.level === level) return;
  if (copy.ea) {
    if (!(await dropCopy(copy))) return;
    keep(id, { ...copy, ea: undefined });
  }
  if (level !== undefined) await setCopy(id, copy, level);
}

let settled = Promise.resolve();

/**
 * Makes the copies that a connected expert keeps what their alerts have become: one that is left behind rings at a level
 * that nobody waits for, and stays silent at the new one. What fails is done at the next call.
 */
export function settleCopies(account: string | undefined): Promise<void> {
  const all = async () => {
    for (const [id, copy] of Object.entries(copies.get())) if (copy.account === account) await settle(id, copy);
  };
  settled = settled.then(() => asActor(undefined, all)).catch(reportError);
  return settled;
}
