/**
 * How a screen tells what an AI may do with its controls: spread one of these on an element, and it holds for all that
 * is inside. The nearest mark decides, but nothing overrides a deny around it. What has no mark is denied.
 */

/** The user's permissions that an allowed area can be subject to. */
type AreaKind = "chart" | "look" | "export";

/** Those that ask first, unless the user has set them otherwise. */
type ConfirmKind =
  "order" | "position" | "risk" | "terminalInput" | "alert" | "journal" | "watchlist" | "language" | "drawing";

export interface AiMark {
  "data-ai": "allow" | "confirm" | "deny";
  "data-ai-kind"?: ConfirmKind;
  "data-ai-area"?: AreaKind;
  "data-ai-hard"?: "";
  "data-ai-about"?: string;
  "data-ai-exactly"?: string;
}

/**
 * What a press in it trades at the broker. If the user declines that to an AI, it doesn't get there by a tool of its own
 * either. An empty name stands for any symbol; `opens`: by a new order; `isShown`: a slip shows that before it is sent.
 */
export const aiTrades = (symbols: readonly string[], opens = false, isShown = false) => ({
  "data-ai-trades": JSON.stringify({ symbols: [...new Set(symbols)], risky: opens, isShown }),
});

/** What a press in it closes or changes: a no to that is about these positions and orders alone. */
export const aiManages = (entries: readonly { symbol: string; ticket: number }[], does?: "end" | "change") => ({
  "data-ai-trades": JSON.stringify({
    symbols: [...new Set(entries.map(({ symbol }) => symbol))],
    risky: false,
    does,
    tickets: entries.map(({ ticket }) => ticket),
  }),
});

/** A market order that a press on this control sends at once: the question about an AI's press tells what it comes to. */
export const aiSends = (order: { account: string; symbol: string; side: "BUY" | "SELL"; lots: number }) => ({
  "data-ai-sends": JSON.stringify(order),
});

export const AI_ALLOW: AiMark = { "data-ai": "allow" };
export const AI_DENY: AiMark = { "data-ai": "deny" };
/** Denied, and an AI isn't even told the names in it. */
export const AI_HARD_DENY: AiMark = { "data-ai": "deny", "data-ai-hard": "" };

export const aiAllow = (area: AreaKind): AiMark => ({ "data-ai": "allow", "data-ai-area": area });
/**
 * `about` says what a press acts on, where the control's own name doesn't: which position, or how many lots of what. The
 * user reads it in the question, and their yes is void once it has changed. So is the press of an AI that was told something
 * else. `exactly` takes its place there if the words leave out what matters, or change with the price.
 */
export const aiConfirm = (kind: ConfirmKind, about?: string, exactly?: string): AiMark => ({
  "data-ai": "confirm",
  "data-ai-kind": kind,
  "data-ai-about": about,
  "data-ai-exactly": exactly,
});
