/** One line on the standard output. */
export function log(...parts: unknown[]): void {
  try {
    process.stdout.write(`[zuv] ${parts.map(String).join(" ")}\n`);
  } catch {
    // Nobody reads it any more.
  }
}
