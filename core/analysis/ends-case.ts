interface Entry {
  ticket: number;
}

/**
 * Whether nothing of a team case is open any more once `closing` are closed: the team then cancels what still waits of it. `tickets`:
 * of all that the case has at the broker. `open`: every position, also those that are being closed.
 */
export const endsCase = (tickets: readonly number[], closing: readonly number[], open: readonly Entry[]): boolean =>
  tickets.some((ticket) => closing.includes(ticket)) &&
  !open.some(({ ticket }) => tickets.includes(ticket) && !closing.includes(ticket));
