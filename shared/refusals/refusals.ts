import { errorText } from "../error-text.ts";
import { OrderError, type OrderFacts } from "../result.ts";
import { ACCOUNT_NAME_REASONS } from "./account-names.ts";
import { ACCOUNT_REASONS } from "./accounts.ts";
import { AUTOMATION_REASONS } from "./automations.ts";
import { CONFIRMING_REASONS } from "./confirming.ts";
import { DESK_TOOL_REASONS } from "./desk-tools.ts";
import { DESK_REASONS } from "./desks.ts";
import { AS_IT_CAME, EXPERT_REASONS, UNKNOWN_REASONS } from "./expert.ts";
import { FIGURE_REASONS } from "./figures.ts";
import { GRID_REASONS } from "./grids.ts";
import { INPUT_REASONS } from "./inputs.ts";
import { KEPT_REASONS } from "./kept.ts";
import { LIMIT_REASONS } from "./limits.ts";
import { MARKET_REASONS } from "./market.ts";
import { ORDER_REASONS } from "./orders.ts";
import { PERMISSION_REASONS } from "./permissions.ts";
import { TASK_REASONS } from "./tasks.ts";
import { TEAM_CHECK_REASONS } from "./team-checks.ts";
import { ANSWER_REASONS, LINE_REASONS } from "./terminal.ts";
import { WINDOW_REASONS } from "./window.ts";
import { aiText, asShown, type Reason, userText, type Wording } from "./wording.ts";

/** Everything that can be refused. */
const REASONS = {
  ...ORDER_REASONS,
  ...LIMIT_REASONS,
  ...GRID_REASONS,
  ...CONFIRMING_REASONS,
  ...PERMISSION_REASONS,
  ...ACCOUNT_REASONS,
  ...ACCOUNT_NAME_REASONS,
  ...INPUT_REASONS,
  ...MARKET_REASONS,
  ...KEPT_REASONS,
  ...TASK_REASONS,
  ...AUTOMATION_REASONS,
  ...DESK_REASONS,
  ...DESK_TOOL_REASONS,
  ...WINDOW_REASONS,
  ...LINE_REASONS,
  ...ANSWER_REASONS,
  ...EXPERT_REASONS,
  ...UNKNOWN_REASONS,
  ...FIGURE_REASONS,
  ...TEAM_CHECK_REASONS,
  ...AS_IT_CAME,
};

export type Code = keyof typeof REASONS;
type FactsOf<C extends Code> = (typeof REASONS)[C] extends Wording<infer Facts> ? Facts : never;
type Given<C extends Code> = Record<never, never> extends FactsOf<C> ? [facts?: FactsOf<C>] : [facts: FactsOf<C>];

/** A reason, with the facts that its words need. */
export const because = <C extends Code>(code: C, ...[facts = {} as FactsOf<C>]: Given<C>): Reason => ({ code, facts });

/** How each code is said. */
export const WORDINGS: Readonly<Record<string, Wording<never>>> = REASONS;

/** The words for a reason; none for one of a later version of the program. */
const wordsOf = ({ code }: Reason): Wording<object> | undefined =>
  Object.hasOwn(WORDINGS, code) ? (WORDINGS[code] as Wording<object>) : undefined;

/** A stored reason may be of another version, and lack facts that its words need by now: then its code stands for it. */
function said(reason: Reason, textOf: typeof aiText, say: (inner: Reason) => string): string {
  const words = wordsOf(reason);
  try {
    return (words && textOf(words, reason.facts, say)) ?? reason.code;
  } catch {
    return reason.code;
  }
}

/** The reason in an AI's words. */
export const toAi = (reason: Reason): string => said(reason, aiText, toAi);

/** The reason in the words and the language of the user. */
export const toUser = (reason: Reason): string => asShown(said(reason, userText, inSentence));

/** A broker's own words, and the EA's, come without the full stop that keeps them from what the reason around them says next. */
const inSentence = (reason: Reason): string => toUser(reason).replace(/[^.!?:…]$/, "$&.");

/** A refusal, with every reason that was found. Its message is what an AI reads, and what the logs keep. */
export class Refusal extends OrderError {
  override readonly name = "Refusal";

  constructor(reasons: readonly Reason[], facts?: Pick<OrderFacts, "spent">) {
    const texts = reasons.map(toAi);
    const message = texts.length === 1 ? texts[0] : ["Not allowed:", ...texts].join("\n- ");
    super(message, { fate: "refused", why: reasons, ...facts });
  }
}

/** Why something failed; its own words, where it came without a code. */
export const reasonsOf = (error: unknown): readonly Reason[] =>
  (error instanceof OrderError && error.facts.why) || [because("as_it_came", { words: errorText(error) })];

/** Texts of an answer for an AI, and beside them the reasons that the user's words are made of. */
export function remarks<Name extends string>(name: Name, why: readonly Reason[]) {
  return { [name]: why.map(toAi), ...(why.length > 0 && { why }) } as Record<Name, string[]> & {
    why?: readonly Reason[];
  };
}

/** Why something failed, for the user, as part of a note. */
export const userWords = (error: unknown): string => reasonsOf(error).map(toUser).join(" ");

/** Whether one of these codes is among the reasons. */
export const isFor = (why: readonly Reason[] | undefined, ...codes: readonly Code[]): boolean =>
  why?.some(({ code }) => (codes as readonly string[]).includes(code)) ?? false;

/** Whether something was refused for one of these reasons. */
export const refusedFor = (error: unknown, ...codes: readonly Code[]): boolean => isFor(reasonsOf(error), ...codes);

/** Whether the user's own risk limits are among the reasons: those name the limit. */
export const isOfLimits = (why: readonly Reason[]): boolean =>
  why.some(({ facts }) => "limit" in facts && typeof facts.limit === "string");

/** Whether it was the line to the terminal that failed, and not what was asked. */
export const isLineFault = (why: readonly Reason[] | undefined): boolean =>
  why?.some(({ code }) => Object.hasOwn(LINE_REASONS, code)) ?? false;

/** To throw, for a single reason. */
export const refuse = <C extends Code>(code: C, ...facts: Given<C>): Refusal => new Refusal([because(code, ...facts)]);

/** To throw for a call whose inputs are missing or don't go together; `give` tells an AI what to give instead. */
export const unfit = (give: string): Refusal => refuse("unfit_inputs", { give });
