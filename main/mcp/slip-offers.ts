import { PREVIEW_TOOLS } from "../../core/tools/rights.ts";
import { recordOf } from "../../shared/is-record.ts";
import type { ConfirmResult, SentOrder, SlipOffer, TradePreview } from "../../shared/orders.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { Push } from "../page/push.ts";
import type { CallReport } from "./client-session.ts";

interface SlipOffersHooks {
  push: Push;
  /** Whether the token can still be confirmed. */
  isOpen: (token: string) => boolean;
  /** Whether it was sent, and waits for what was sent before it. */
  awaitsTurn: (token: string) => boolean;
  now: () => number;
}

/**
 * The orders that AIs prepared, each until the window puts its slip away. The page with the slips may be loaded
 * anew meanwhile, and an AI may confirm an order itself: a slip must never ask about an order that has gone. What the
 * window's user had sent by then is told by the next page.
 */
export class SlipOffers {
  readonly #hooks: SlipOffersHooks;
  #offers: { offer: SlipOffer; until: number }[] = [];
  /** What the window has had previewed by itself. */
  #previewed: SlipOffer[] = [];
  /** What this page has sent, and waits for. */
  #sending: SlipOffer[] = [];
  /** What an earlier page has sent without hearing what came of it. */
  #untold: SlipOffer[] = [];

  constructor(hooks: SlipOffersHooks) {
    this.#hooks = hooks;
  }

  show(prepared: SlipOffer): void {
    const at = this.#hooks.now();
    const offer = { ...prepared, at };
    this.#offers = [...this.#open(), { offer, until: at + offer.preview.expires_in_s * 1000 }];
    this.#hooks.push("onSlip", offer);
  }

  /** For a page that has just been loaded; the oldest first. */
  get waiting(): SlipOffer[] {
    const untold = this.#untold.map((each) => {
      const waits = this.#hooks.awaitsTurn(each.preview.confirm_token);
      return waits ? { ...each, sent: { ...each.sent!, waits } } : each;
    });
    const isSent = ({ preview }: SlipOffer) =>
      untold.some((each) => each.preview.confirm_token === preview.confirm_token);
    const open = this.#open().flatMap(({ offer, until }) => {
      // Its token is spent only once its turn has come.
      if (isSent(offer)) return [];
      const expires_in_s = Math.floor((until - this.#hooks.now()) / 1000);
      return { ...offer, preview: { ...offer.preview, expires_in_s } };
    });
    return [...open, ...untold];
  }

  /** Whether its user may still answer it. */
  waitsFor(token: string): boolean {
    return this.#open().some(({ offer }) => offer.preview.confirm_token === token);
  }

  #open() {
    const soon = this.#hooks.now() + 1000;
    return this.#offers.filter(({ offer, until }) => until >= soon && this.#hooks.isOpen(offer.preview.confirm_token));
  }

  /** The user has put the slip away, or the AI's next question took its place. */
  closed(token: unknown): void {
    this.#offers = this.#offers.filter(({ offer }) => offer.preview.confirm_token !== token);
    this.#untold = this.#untold.filter(({ preview }) => preview.confirm_token !== token);
  }

  /** The window's page has gone, and hears no answer any more. */
  pageGone(): void {
    this.#untold = [...this.#untold, ...this.#sending];
    this.#sending = [];
  }

  /** Follows a call of the window to its answer. */
  async ofWindow(tool: unknown, args: unknown, answered: Promise<IpcResult>): Promise<IpcResult> {
    if (tool !== "confirm_trade") {
      const answer = await answered;
      if (answer.ok && PREVIEW_TOOLS.has(String(tool))) this.#notePreview(String(tool), answer.data as TradePreview);
      return answer;
    }
    const token = recordOf(args).confirm_token;
    const isIt = ({ preview }: SlipOffer) => preview.confirm_token === token;
    const offer = this.#offers.find((each) => isIt(each.offer))?.offer ?? this.#previewed.find(isIt);
    if (offer) this.#sending = [...this.#sending, { ...offer, sent: { at: this.#hooks.now() } }];
    const answer = await answered;
    this.#sending = this.#sending.filter((each) => !isIt(each));
    if (this.#untold.some(isIt)) this.answered(String(token), answer as IpcResult<ConfirmResult>);
    return answer;
  }

  #notePreview(tool: string, preview: TradePreview): void {
    const open = this.#previewed.filter((each) => this.#hooks.isOpen(each.preview.confirm_token));
    this.#previewed = [...open, { tool, preview }];
  }

  /** It is known, or known better, what came of an order. */
  answered(token: string, answer: IpcResult<ConfirmResult>): void {
    // Whoever came too late with the same token learns nothing of the order.
    const isLate = !answer.ok && answer.spent;
    this.#untold = this.#untold.map((each) =>
      each.preview.confirm_token === token && !isLate ? { ...each, sent: { ...each.sent!, answer } } : each,
    );
    this.#hooks.push("onSlipAnswered", token, answer);
  }

  /** A page that is loaded anew doesn't open it again by itself. */
  putAside(token: unknown): void {
    this.#note(token, { aside: true });
  }

  #note(token: unknown, news: Partial<SlipOffer>): void {
    this.#offers = this.#offers.map((each) =>
      each.offer.preview.confirm_token === token ? { ...each, offer: { ...each.offer, ...news } } : each,
    );
  }

  /** The new orders that have gone out while this offer waits. */
  alsoSent(token: string, alsoSent: readonly SentOrder[]): void {
    this.#note(token, { alsoSent });
    this.#hooks.push("onSlipAlsoSent", token, alsoSent);
  }

  /** Told of every finished call of an AI client. */
  called({ tool, args, ok, text, fate, spent, why }: CallReport): void {
    // The outcome of every token is passed on: the slip of an earlier offer may still be waiting for its own.
    const token = args.confirm_token;
    // If the token is still open after a refusal, the AI may not send this order, which goes on waiting for its user.
    if (tool !== "confirm_trade" || typeof token !== "string" || (!ok && this.#hooks.isOpen(token))) return;
    const answer = ok ? { ok, data: JSON.parse(text) as ConfirmResult } : { ok, error: text, fate, spent, why };
    this.answered(token, answer);
  }
}
