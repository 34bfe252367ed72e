/** How long what an AI changed is offered to be put back, for a user who is there to see it. */
const OFFER_MS = 30_000;
const LOOK_AGAIN_MS = 1000;

interface OfferTime {
  /** Something else is offered now. */
  begin(): void;
  /** How much longer the offer stands; "unseen" while nobody has touched the window since it was made. */
  leftMs(): number | "unseen";
}

const touched: (() => void)[] = [];

/** The user has moved the pointer or pressed something, wherever in the window. */
export function noteUserIsHere(): void {
  for (const note of touched) note();
}

/** A press may be about to come, or its user reads what came of one. */
export const isHandOnBar = (): boolean =>
  Boolean(globalThis.document?.querySelector(".ai-bar:hover, .ai-bar:focus-within"));

export function offerTime(): OfferTime {
  let seenAt: number | undefined;
  touched.push(() => {
    seenAt ??= Date.now();
  });
  return {
    begin() {
      seenAt = undefined;
    },
    leftMs() {
      if (isHandOnBar()) return LOOK_AGAIN_MS;
      return seenAt === undefined ? "unseen" : Math.max(0, seenAt + OFFER_MS - Date.now());
    },
  };
}
