import { errorText } from "../error-text.ts";
import { OrderError, type OrderFacts } from "../result.ts";
import { ACCOUNT_NAME_REASONS } from "./account-names.ts";
import { ACCOUNT_REASONS } from "./accounts.ts";
import { AUTOMATION_REASONS } from "./automations.ts";
import { DESK_TOOL_REASONS } from "./desk-tools.ts";
import { DESK_REASONS } from "./desks.ts";
import { INPUT_REASONS } from "./inputs.ts";
import { KEPT_REASONS } from "./kept.ts";
import { MARKET_REASONS } from "./market.ts";
import { ORDER_REASONS } from "./orders.ts";
import { PERMISSION_REASONS } from "./permissions.ts";
import { TASK_REASONS } from "./tasks.ts";
import { WINDOW_REASONS } from "./window.ts";
import { aiText, type Reason, userText, type Wording, wording } from "./wording.ts";

/** Everything that can be refused, and how it is said. */
const REASONS = {
  ...ORDER_REASONS,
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
  /** Words that nobody here has put in two languages. */
  as_it_came: wording<{ words: string }>({ ai: "{words}", id: "{words}", en: "{words}" }),
};

export type Code = keyof typeof REASONS;
type FactsOf<C extends Code> = (typeof REASONS)[C] extends Wording<infer Facts> ? Facts : never;
type Given<C extends Code> = Record<never, never> extends FactsOf<C> ? [facts?: FactsOf<C>] : [facts: FactsOf<C>];

/** A reason, with the facts that its words need. */
export const because = <C extends Code>(code: C, ...[facts = {} as FactsOf<C>]: Given<C>): Reason => ({ code, facts });

/** One from a later version of the program has no words here. */
const wordsOf = ({ code }: Reason): Wording<object> | undefined =>
  Object.hasOwn(REASONS, code) ? (REASONS[code as Code] as Wording<object>) : undefined;

/** The reason in an AI's words. */
export function toAi(reason: Reason): string {
  const words = wordsOf(reason);
  return words ? aiText(words, reason.facts, toAi) : reason.code;
}

/** The reason in the words and the language of the user. */
export function toUser(reason: Reason): string {
  const words = wordsOf(reason);
  return words ? userText(words, reason.facts, toUser) : reason.code;
}

/** A refusal, with every reason that was found. Its message is what an AI reads, and what the logs keep. */
export class Refusal extends OrderError {
  override readonly name = "Refusal";
  readonly reasons: readonly Reason[];

  constructor(reasons: readonly Reason[], facts?: Pick<OrderFacts, "spent">) {
    const texts = reasons.map(toAi);
    super(texts.length === 1 ? texts[0] : ["Not allowed:", ...texts].join("\n- "), {
      fate: "refused",
      why: reasons,
      ...facts,
    });
    this.reasons = reasons;
  }
}

/** Why something failed; of what nobody has given a code, its own words. */
export const reasonsOf = (error: unknown): readonly Reason[] =>
  (error instanceof OrderError && error.facts.why) || [because("as_it_came", { words: errorText(error) })];

/** Why something failed, for the user, as part of a note. */
export const userWords = (error: unknown): string => reasonsOf(error).map(toUser).join(" ");
/** Whether something was refused for one of these reasons. */
export const refusedFor = (error: unknown, ...codes: Code[]): boolean =>
  error instanceof OrderError && (error.facts.why ?? []).some(({ code }) => codes.some((one) => one === code));

/** To throw, for a single reason. */
export const refuse = <C extends Code>(code: C, ...facts: Given<C>): Refusal => new Refusal([because(code, ...facts)]);

/** To throw for a call whose inputs are missing or don't go together; `give` tells an AI what to give instead. */
export const unfit = (give: string): Refusal => refuse("unfit_inputs", { give });
