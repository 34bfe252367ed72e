/** The parts that there are, one after the other. */
export const joined = (between: string, ...parts: (string | false | null | undefined | 0)[]): string =>
  parts.filter(Boolean).join(between);
