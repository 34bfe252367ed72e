import { refuse, refusedFor } from "../../shared/refusals/refusals.ts";
import { byAi, theCall } from "../call/call.ts";
import { permit, whyNot } from "../call/may.ts";
import { opening } from "../risk/declined.ts";
import type { Runtime } from "../runtime.ts";
import { refusedOrder } from "./refused-order.ts";
import type { AnyTool, Subject } from "./tool.ts";

/**
 * Every call of a tool passes here, whichever door it came through. Fails when its caller, or the user, says no. Answers
 * whether the user was asked, and has agreed.
 */
export async function admit(
  tool: AnyTool,
  account: string,
  args: Record<string, unknown>,
  rt: Runtime,
): Promise<boolean> {
  const leaves = tool.leaves?.(args, rt);
  const there = <T>(work: () => T) => (account ? rt.withAccount(account, work) : work());
  const ends = there(() => tool.ends?.(args, rt));
  const needs = byAi() ? await there(() => tool.needs?.(args, rt)) : undefined;
  const act = { do: "call a tool", tool, leaves, ends, needs } as const;
  const known = "opensRisk" in tool && tool.opensRisk ? rt.accounts.get(account) : undefined;
  const refused = known && whyNot(act, rt.rules());
  if (refused) throw refusedOrder(tool, args, known, [refused]);
  const { declined } = (rt.accounts.get(account) ?? rt.detached).guard;
  const symbol = byAi() ? await there(() => tool.opensUnseen?.(args, rt)) : undefined;
  // Whoever works for it may trade anything.
  const deed = leaves || symbol ? opening(symbol) : undefined;
  const wasDeclined = deed && declined.last(deed) !== undefined;
  const ask = permit(act, rt.rules()) ?? (wasDeclined ? "declined" : undefined);
  const about = async () => (ask && account ? there(() => tool.about?.(args, rt)) : undefined);
  const asked: Subjects = [leaves ?? ends, await about()];
  const work = asked[0] ?? asked[1];
  const whose = rt.book.noteName(work?.account ?? account);
  await rt.hooks.beforeTool({ tool, account, args, work, whose, ask }).catch((error) => {
    if (deed && refusedFor(error, "user_declined", "question_stopped")) declined.add(theCall().by, deed);
    throw error;
  });
  if (!ask) return false;
  // While the question was open, its user may have forbidden all of this in the settings.
  permit(act, rt.rules());
  // A yes is for what the question named. Its user or another AI may have changed that, too.
  const now: Subjects = [tool.leaves?.(args, rt) ?? there(() => tool.ends?.(args, rt)), await about()];
  const other = now.find((one, at) => one && !isSame(one, asked[at]));
  if (other) throw refuse("question_means_other", { now: other.prompt });
  return true;
}

type Subjects = (Subject | undefined)[];

const isSame = (one: Subject, other?: Subject): boolean =>
  one.prompt === other?.prompt && one.count === other.count && one.exactly === other.exactly;
