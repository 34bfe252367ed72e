/** What an AI is told whose call holds conditional orders. */
export const waitForYes = (held: readonly number[]): string =>
  `Conditional orders that AIs had set before now wait for the user's yes: ${held.map((id) => `#${id}`).join(", ")}. Tell them; "Tetap pasang" (English "Keep it set") on the Automation screen keeps one.`;
