/** For each account. */
export const MAX_WATCHLISTS = 20;
export const MAX_WATCHLIST_SYMBOLS = 30;
export const MAX_WATCHLIST_NAME = 40;
