import { Refusal, reasonsOf, refuse, refusedFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OpenRequest, OrderType } from "../bridge/records.ts";
import { byAi, type Call, theCall } from "../call/call.ts";
import { permit, whyNot } from "../call/may.ts";
import { beyondDayProblems } from "../risk/beyond-day.ts";
import { LEAVING, opening } from "../risk/declined.ts";
import { unreadBeside } from "../risk/unread.ts";
import { widerAgain } from "../risk/wider-again.ts";
import type { Runtime } from "../runtime.ts";
import { tasksBeside } from "./agent/waiting-work.ts";
import { requireWishes } from "./changed-wishes.ts";
import { requireLook } from "./look-first.ts";
import { refusedOrder } from "./refused-order.ts";
import type { AnyTool, Subject } from "./tool.ts";

/** The user was asked whether the call may be made, and has agreed. */
export interface Yes extends Pick<Call, "agreed" | "agreedBeside" | "agreedTo"> {
  /** Tells them why it was not done all the same. `isSure`: nothing of it was. */
  undone(why: readonly Reason[], isSure: boolean): void;
  /** It no longer goes on, whatever came of it. */
  over(): void;
}

/**
 * Every call of a tool passes here, whichever door it came through. Fails when its caller, or the user, says no. Answers
 * nothing where nobody was asked.
 */
export async function admit(
  tool: AnyTool,
  account: string,
  args: Record<string, unknown>,
  rt: Runtime,
): Promise<Yes | undefined> {
  const leaves = tool.leaves?.(args, rt);
  const there = <T>(work: () => T) => (account ? rt.withAccount(account, work) : work());
  const ends = there(() => tool.ends?.(args, rt));
  const needs = byAi() ? await there(() => tool.needs?.(args, rt)) : undefined;
  const act = { do: "call a tool", tool, leaves, ends, needs } as const;
  const known = "opensRisk" in tool && tool.opensRisk ? rt.accounts.get(account) : undefined;
  // Nobody is asked about an order that the gate refuses anyway, as while AI orders are paused.
  const held = () => (tool.opensUnseen ? whyNot({ do: "trade", opens: true }, rt.rules()) : undefined);
  const refused = known && (whyNot(act, rt.rules()) ?? held());
  if (refused) throw refusedOrder(tool, args, known, [refused]);
  const { declined } = (rt.accounts.get(account) ?? rt.detached).guard;
  const symbol = byAi() ? await there(() => tool.opensUnseen?.(args, rt)) : undefined;
  // Whoever works for it may trade anything.
  const deed = leaves || symbol ? opening(symbol) : undefined;
  const isNewWork = leaves !== undefined && !ends;
  const wasDeclined = [deed ?? [], isNewWork ? LEAVING : []].flat().some((one) => declined.last(one) !== undefined);
  const ask = permit(act, rt.rules()) ?? (wasDeclined ? "declined" : undefined);
  await requireWishes(tool, args, account, rt);
  const about = async () => (ask && account ? there(() => tool.about?.(args, rt)) : undefined);
  // What would hold the order after their yes comes before it.
  const beside = ask && symbol ? await there(() => besideOrder(tool, symbol, args, rt)) : undefined;
  const others = ask && isNewWork ? tasksBeside(rt, leaves.account ?? account, leaves) : [];
  const asked: Subjects = [leaves ?? ends, await about()];
  const work = asked[0] ?? asked[1];
  const whose = rt.book.noteName(work?.account ?? account);
  const request = { tool, account, args, work, beside: beside?.why ?? others, whose, ask };
  const over = () => rt.hooks.askedOver(request);
  /** An order of which they read in the question alone never reaches the gate, which writes down what is refused. */
  const notSent = (error: unknown) =>
    known && symbol && error instanceof Refusal ? refusedOrder(tool, args, known, reasonsOf(error)) : error;
  await rt.hooks.beforeTool(request).catch((error) => {
    if (ask) over();
    if (deed && refusedFor(error, "user_declined", "question_stopped")) declined.add(theCall().by, deed);
    throw notSent(error);
  });
  if (!ask) return undefined;
  const undone: Yes["undone"] = (...why) => rt.hooks.notDone(request, ...why);
  try {
    // While the question was open, its user may have forbidden all of this in the settings.
    permit(act, rt.rules());
    // A yes is for what the question named. Its user or another AI may have changed that, too.
    const now: Subjects = [tool.leaves?.(args, rt) ?? there(() => tool.ends?.(args, rt)), await about()];
    const other = now.find((one, at) => one && !isSame(one, asked[at]));
    if (other) throw refuse("question_means_other", { now: other.prompt });
  } catch (error) {
    undone(reasonsOf(error), true);
    throw notSent(error);
  }
  return { agreed: true, agreedBeside: beside?.all, agreedTo: beside?.cost, undone, over };
}

/**
 * What the user must know of an order of which they read in a question alone. Fails where its AI has to look for another first,
 * or may not send it by itself whatever they say.
 */
async function besideOrder(tool: AnyTool, symbol: string, args: Record<string, unknown>, rt: Runtime) {
  const account = rt.account();
  await requireLook(tool, args, account);
  // A conditional order without a price of its own enters at its level.
  const {
    side,
    type = "market",
    level,
    price = level,
    comment,
    sl,
  } = args as Pick<OpenRequest, "side" | "price" | "sl"> & {
    type?: OrderType;
    level?: number;
    comment?: string;
  };
  const { why, all } = await unreadBeside(account.guard, { symbol, side, type, price, comment });
  const cost = await tool.costs?.(args, rt);
  if (cost) {
    const order = { action: "open", symbol, side, type: "limit", price: cost.entry, sl, volume: cost.lots } as const;
    const only = [...(await beyondDayProblems(account.guard, [order])), ...(await widerAgain(account.guard, [order]))];
    if (only.length > 0) throw refusedOrder(tool, args, account, only);
  }
  return { why: cost ? [...cost.why, ...why] : why, all, cost };
}

type Subjects = (Subject | undefined)[];

const isSame = (one: Subject, other?: Subject): boolean =>
  one.prompt === other?.prompt && one.count === other.count && one.exactly === other.exactly;
