import { flat } from "../core/desks/flat.ts";

/** Somebody else's text, which can't close the fence around it. */
export const fenced = (text: string, gap: "\n" | " " = "\n"): string =>
  ['"""', text.replace(/"{3,}/g, "''"), '"""'].join(gap);

/** The same within a line. */
export const quoted = (text: string, max = Infinity): string =>
  `"${flat(text, max).replace(/"{3,}/g, "''").replaceAll('"', "'")}"`;
