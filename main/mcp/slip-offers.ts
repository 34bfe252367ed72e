import type { ConfirmResult, SlipOffer } from "../../shared/orders.ts";
import type { Push } from "../page/push.ts";
import type { CallReport } from "./client-session.ts";

interface SlipOffersHooks {
  push: Push;
  /** Whether the token can still be confirmed. */
  isOpen: (token: string) => boolean;
  now: () => number;
}

/**
 * The order that an AI client prepared last, until its user answers it in the window's slip. The page with the slip may be
 * loaded anew meanwhile, and the AI may confirm the order itself: the slip must never ask about an order that has gone.
 */
export class SlipOffers {
  readonly #hooks: SlipOffersHooks;
  #last: { offer: SlipOffer; until: number } | undefined;

  constructor(hooks: SlipOffersHooks) {
    this.#hooks = hooks;
  }

  show(offer: SlipOffer): void {
    this.#last = { offer, until: this.#hooks.now() + offer.preview.expires_in_s * 1000 };
    this.#hooks.push("onSlip", offer);
  }

  /** For a page that has just been loaded. */
  get waiting(): SlipOffer | null {
    if (!this.#last) return null;
    const { offer, until } = this.#last;
    const left = Math.floor((until - this.#hooks.now()) / 1000);
    if (left <= 0 || !this.#hooks.isOpen(offer.preview.confirm_token)) return null;
    return { ...offer, preview: { ...offer.preview, expires_in_s: left } };
  }

  /** The user has put the slip away. */
  closed(token: unknown): void {
    if (this.#last?.offer.preview.confirm_token === token) this.#last = undefined;
  }

  /** Told of every finished call of an AI client. */
  called({ tool, args, ok, text, fate, spent, why }: CallReport): void {
    // The outcome of every token is passed on: the slip of an earlier offer may still be waiting for its own.
    const token = args.confirm_token;
    // If the token is still open after a refusal, the AI may not send this order, which goes on waiting for its user.
    if (tool !== "confirm_trade" || typeof token !== "string" || (!ok && this.#hooks.isOpen(token))) return;
    const answer = ok ? { ok, data: JSON.parse(text) as ConfirmResult } : { ok, error: text, fate, spent, why };
    this.#hooks.push("onSlipAnswered", token, answer);
  }
}
