/**
 * Names of what an order does, by which a user's no to an AI is known again, whichever way the same comes. Other lots and
 * levels make it no other deed.
 */
export const openingName = (symbol: string, side: string): string => `open ${side} ${symbol}`;
export const isOpening = (deed: string): boolean => deed.startsWith("open ");
export const closingName = (ticket: number): string => `close ${ticket}`;
export const cancellingName = (ticket: number): string => `cancel ${ticket}`;
