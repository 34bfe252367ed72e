import { OrderError, type OrderFacts } from "../result.ts";
import { ORDER_REASONS } from "./orders.ts";
import { aiText, type Reason, userText, type Wording } from "./wording.ts";

/** Everything that can be refused, and how it is said. */
const REASONS = { ...ORDER_REASONS };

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

/** To throw, for a single reason. */
export const refuse = <C extends Code>(code: C, ...facts: Given<C>): Refusal => new Refusal([because(code, ...facts)]);
