/** One word of a command line, safe whatever it holds. */

export const quotePosix = (word: string): string => `'${word.replaceAll("'", "'\\''")}'`;

/**
 * PowerShell takes typographic quotes for plain ones. Windows PowerShell hands an argument on to a program without
 * escaping the double quotes in it, nor a backslash at its end before the quote that it adds itself around blanks.
 */
export function quotePowershell(word: string): string {
  const escaped = word.replace(/(\\*)"/g, '$1$1\\"');
  const closed = /\s/.test(escaped) ? escaped.replace(/\\+$/, "$&$&") : escaped;
  return `'${closed.replace(/['\u2018-\u201b]/g, "$&$&")}'`;
}

/** For cmd.exe; no path on Windows holds a double quote. */
const quoteCmd = (word: string): string => `"${word}"`;

/** For command lines that the user copies into a shell of the system. */
export const quoteFor = (platform: NodeJS.Platform): ((word: string) => string) =>
  platform === "win32" ? quoteCmd : quotePosix;
