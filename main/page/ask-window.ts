import { z } from "zod";
import { recordOf } from "../../shared/is-record.ts";
import { Refusal, refuse } from "../../shared/refusals/refusals.ts";
import type { Push } from "./push.ts";

const USUAL_LIMIT_MS = 8000;

const whySchema = z.array(z.object({ code: z.string(), facts: z.looseObject({}) })).min(1);

type WindowRequest = { op: string; [field: string]: unknown };

interface AskWindowHooks {
  push: Push;
  /** Whether a window is open, or opens. */
  open: () => boolean;
}

/** They have the page ask its user, and do nothing by themselves. */
const QUESTIONS: ReadonlySet<string> = new Set(["ui_ask", "pin_ask"]);

interface Waiting {
  op: string;
  resolve: (data: unknown) => void;
  reject: (error: Error) => void;
  timer: NodeJS.Timeout;
}

const KINDS = {
  alert: "onAlertRequest",
  chart: "onChartRequest",
} as const;

/** Asks the page for what only it holds: its price alerts, the chart's view, the controls on the screen. */
export class AskWindow {
  readonly #hooks: AskWindowHooks;
  readonly #waiting = new Map<number, Waiting>();
  /** What the page has yet to hear, by number and in its order. */
  readonly #unheard = new Map<number, () => void>();
  #hears = false;
  #last = 0;

  constructor(hooks: AskWindowHooks) {
    this.#hooks = hooks;
  }

  /** `what` names in the failures what could not be reached. */
  ask(kind: keyof typeof KINDS, what: string, request: WindowRequest, limitMs = USUAL_LIMIT_MS): Promise<unknown> {
    if (!this.#hooks.open()) return Promise.reject(refuse("window_closed", { what }));
    return new Promise((resolve, reject) => {
      const id = ++this.#last;
      const late = () => {
        this.#waiting.delete(id);
        // Its asker may ask again, and must not get both.
        this.#unheard.delete(id);
        reject(refuse("window_silent", { what }));
      };
      this.#waiting.set(id, { op: request.op, resolve, reject, timer: setTimeout(late, limitMs) });
      this.#send(id, () => this.#hooks.push(KINDS[kind], id, request));
    });
  }

  /** Tells the page what it must not miss, such as where to go when its window has just been opened. */
  readonly tell: Push = (name, ...values) => this.#send(++this.#last, () => this.#hooks.push(name, ...values));

  #send(id: number, send: () => void): void {
    this.#unheard.set(id, send);
    if (this.#hears) this.heard();
  }

  readonly appAlerts = (request: WindowRequest): Promise<unknown> => this.ask("alert", "alerts", request);

  /** The page is gone, and a new one may load. It isn't asked again what the one before it has heard, and may have done. */
  begin(): void {
    this.#hears = false;
    for (const [id, { op, reject, timer }] of this.#waiting) {
      if (this.#unheard.has(id)) continue;
      this.#waiting.delete(id);
      clearTimeout(timer);
      reject(refuse(QUESTIONS.has(op) ? "question_page_gone" : "window_gone_midway"));
    }
  }

  /** The page listens. */
  heard(): void {
    this.#hears = true;
    for (const send of this.#unheard.values()) send();
    this.#unheard.clear();
  }

  /** The page's answer; one that nobody waits for any more is ignored. */
  reply(id: unknown, reply: unknown): void {
    const waiting = this.#waiting.get(id as number);
    if (!waiting) return;
    this.#waiting.delete(id as number);
    clearTimeout(waiting.timer);
    const { ok, data, error, why } = recordOf(reply);
    const reasons = whySchema.safeParse(why).data;
    if (ok === true) waiting.resolve(data);
    else if (reasons) waiting.reject(new Refusal(reasons));
    else
      waiting.reject(
        new Error(typeof error === "string" ? error : "the app window could not handle the alert request"),
      );
  }
}
