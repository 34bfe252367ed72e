import { CLOSING_TOOLS, PREVIEW_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { AiRunStep } from "../../shared/ai-activity.ts";
import { textOf } from "../../shared/text-of.ts";
import { type AiCallRecord, notDone } from "./activity.ts";

interface Refused extends Pick<AiRunStep, "tool" | "account"> {
  text: string;
}

/** What each scheduled task's AI was refused in this run, by what that was about. */
export class RefusedWork {
  readonly #refused = new Map<number, Map<string, Refused>>();
  /** What the prepared orders are about, by their tokens. */
  readonly #prepared = new Map<string, string>();

  begin(task: number): void {
    this.#refused.delete(task);
  }

  /**
   * Answers what stands refused by now, if this call was for an order, a close or a change. A refusal is over once the same was
   * sent after all; that it could be prepared only ends one of its preparation.
   */
  called(task: number, { tool, args }: Pick<AiCallRecord, "tool" | "args">, step: AiRunStep): string[] | undefined {
    const isPreview = PREVIEW_TOOLS.has(tool);
    if (!isPreview && !SENDING_TOOLS.has(tool)) return undefined;
    const { ticket, tickets, symbol } = args;
    const own = [step.account, textOf(ticket ?? symbol).toLowerCase() || JSON.stringify(tickets)].join(" ");
    const about = this.#prepared.get(textOf(args.confirm_token)) ?? own;
    if (isPreview && step.ok && step.token) this.#prepared.set(step.token, about);
    const refused = this.#refused.get(task) ?? new Map<string, Refused>();
    this.#refused.set(task, refused);
    // One whose answer was lost may have gone out, and one that had gone out before is refused a second time.
    if (!step.ok && !step.unsure && !step.spent) {
      const text = [notDone(step).result, step.more].filter(Boolean).join(". ");
      refused.set(about, { tool, account: step.account, text });
    } else if (step.ok) {
      const closesAll = tool === "close_all_now" && !args.only_profit;
      for (const [key, before] of refused) {
        const isSame = key === about && (!isPreview || PREVIEW_TOOLS.has(before.tool));
        const isClosed = closesAll && before.account === step.account && CLOSING_TOOLS.has(before.tool);
        if (isSame || isClosed) refused.delete(key);
      }
    }
    return [...refused.values()].map(({ text }) => text);
  }
}
