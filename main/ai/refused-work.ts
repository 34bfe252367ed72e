import { CLOSING_TOOLS, PREVIEW_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { AiRunStep } from "../../shared/ai-activity.ts";
import { t } from "../../shared/i18n/t.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { textOf } from "../../shared/text-of.ts";
import { type AiCallRecord, type BecameOf, hasGone, notDone } from "./activity.ts";
import { leavesSomeOut } from "./activity-outcome.ts";

interface Undone extends Pick<AiRunStep, "tool" | "account"> {
  text: string;
  /** Of what was prepared: its user may send it from the slip. */
  token?: string;
  /** Its user needs no word of it: its slip asks them, of which they were told, or they themselves have stopped or declined it. */
  isKnown?: boolean;
  /** The AI was told to leave it to a slip, which may name each position. */
  toPrepare?: boolean;
  /** It was only prepared, and stands undone once its AI has ended its work without sending it. */
  toSend?: boolean;
}

interface Run {
  /** By what it was for. */
  undone: Map<string, Undone>;
  calledAt: number;
  /** The AI has ended its work. */
  isOver: boolean;
  /** What its user was last told of it on the desktop. */
  told: string;
}

interface Prepared {
  task: number;
  about: string;
  step: AiRunStep;
}

/** An AI that calls nothing for so long may have given up, or its program doesn't tell that it has. */
const PAUSE_MS = 60_000;

/** Each is for one order now: refused by one of them, an AI may send it by another. */
const ONE_ORDER: ReadonlySet<string> = new Set(["preview_order", "place_bracket_order", "quick_order"]);

/** The same for another try with other figures, and for nothing else: a purchase doesn't make up for a refused sale. */
function aimOf({ tool, args }: Pick<AiCallRecord, "tool" | "args">, account = ""): string {
  const { action, side, ticket, grid_id, symbol, tickets } = args;
  const on = textOf(ticket ?? grid_id ?? symbol) || JSON.stringify(tickets);
  return [account, ONE_ORDER.has(tool) ? "order" : tool, textOf(action), textOf(side), on].join(" ").toLowerCase();
}

/** Until its work is over, an AI may yet send what it has prepared. */
const standing = ({ undone, isOver }: Run): Undone[] => [...undone.values()].filter(({ toSend }) => isOver || !toSend);

/**
 * What each scheduled task's AI was refused in this run, has left to its user's slip or has only prepared, and what isn't done
 * since.
 */
export class RefusedWork {
  readonly #runs = new Map<number, Run>();
  /** By their tokens. */
  readonly #prepared = new Map<string, Prepared>();

  begin(task: number): void {
    this.#runs.delete(task);
  }

  /**
   * Answers whether this call was for an order, a close or a change. A refusal is over once the same was sent after all; that
   * it could be prepared only ends one of its preparation.
   */
  called(task: number, call: Omit<AiCallRecord, "at">, step: AiRunStep, now: number) {
    const { tool, args, why } = call;
    const run = this.#runOf(task);
    run.calledAt = now;
    run.isOver = false;
    const isPreview = PREVIEW_TOOLS.has(tool);
    if (!isPreview && !SENDING_TOOLS.has(tool)) return false;
    const { undone } = run;
    const token = textOf(args.confirm_token);
    const about = this.#prepared.get(token)?.about ?? aimOf(call, step.account);
    if (isPreview && step.ok && step.token) this.#prepared.set(step.token, { task, about, step });
    // One whose answer was lost may have gone out, and one that had gone out before is refused a second time.
    if (!step.ok && !step.unsure && !step.spent) {
      if (isFor(why, "waits_in_slip") && undone.get(about)?.isKnown) return true;
      const text = [notDone(step).result, step.more].filter(Boolean).join(". ");
      const isKnown = isFor(why, "task_stopped", "declined", "user_declined");
      const toPrepare = isFor(why, "terminal_prepares");
      undone.set(about, { tool, account: step.account, text, token, isKnown, toPrepare });
    } else if (step.ok) {
      const closesAll = tool === "close_all_now" && !args.only_profit;
      for (const [key, before] of undone) {
        const isSame = key === about && (!isPreview || PREVIEW_TOOLS.has(before.tool));
        const isClosed = closesAll && before.account === step.account && CLOSING_TOOLS.has(before.tool);
        if (isSame || isClosed) undone.delete(key);
      }
    } else if (!call.spent && undone.get(about)?.toSend) {
      undone.delete(about);
    }
    if (isPreview && step.ok) {
      // Sending the others doesn't make that good.
      const rest = `${about} rest`;
      if (leavesSomeOut(call)) undone.set(rest, { tool, account: step.account, text: `${step.what}. ${step.more}` });
      else undone.delete(rest);
      // What was refused before stays told as that.
      if (step.token && !undone.has(about)) {
        const what = [step.what, step.changes?.what].filter(Boolean).join(": ");
        const text = `${what}. ${t("Hanya disiapkan, belum dikirim")}`;
        undone.set(about, { tool, account: step.account, text, token: step.token, toSend: true });
      }
    }
    return true;
  }

  /** A slip asks the user for what was prepared with this token. Answers the task for which that was. */
  offered(token: string): number | undefined {
    const { task, about, step } = this.#prepared.get(token) ?? {};
    if (task === undefined || !step) return undefined;
    const { tool, account } = step;
    const { undone } = this.#runOf(task);
    for (const [key, before] of undone) {
      const isIt = before.toPrepare && before.tool === "close_all_now" && before.account === account;
      if (isIt && step.changes?.deed === "close") undone.delete(key);
    }
    const text = `${step.changes ? notDone(step).result : step.what}. ${t("Hanya disiapkan di slip, belum dikirim")}`;
    undone.set(about!, { tool, account, text, token, isKnown: true });
    return task;
  }

  /** Looks what has been sent from slips since. Answers the tasks of which that is news. */
  look(becameOf: BecameOf): number[] {
    return [...this.#runs].flatMap(([task, { undone }]) => {
      const gone = [...undone].filter(([, { token }]) => token && hasGone(token, becameOf));
      for (const [about] of gone) undone.delete(about);
      return gone.length > 0 ? [task] : [];
    });
  }

  /** What stands undone by now, in its user's words. */
  of(task: number): string[] {
    const run = this.#runs.get(task);
    return run ? standing(run).map(({ text }) => text) : [];
  }

  /** What its user is to be told now: an AI that is still at work may yet do it. */
  untold(isAtWork: (task: number) => boolean, now: number): { task: number; refused: string }[] {
    return [...this.#runs].flatMap(([task, run]) => {
      run.isOver = !isAtWork(task);
      if (!run.isOver && now - run.calledAt < PAUSE_MS) return [];
      const refused = standing(run)
        .flatMap(({ text, isKnown }) => (isKnown ? [] : text))
        .join("; ");
      if (refused === run.told) return [];
      run.told = refused;
      return refused ? [{ task, refused }] : [];
    });
  }

  #runOf(task: number): Run {
    const run = this.#runs.get(task) ?? { undone: new Map(), calledAt: 0, isOver: false, told: "" };
    this.#runs.set(task, run);
    return run;
  }
}
