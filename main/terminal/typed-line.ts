/** A text that was pasted, with brackets around it: no Enter in it sends anything. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal's own language
const PASTED = /\x1b\[200~([\s\S]*?)\x1b\[201~/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal's own language
const KEYS = /\x1b\[[\d;<?]*[A-Za-z~]|\x1bO?[\s\S]?|[\s\S]/gu;
/** The arrow up, and Ctrl with P, R or Y. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal's own language
const BRINGS_BACK = /^(\x1b[[O]A|[\x10\x12\x19])$/;
/** What a backspace takes, and Ctrl+W. */
const LAST: Record<string, RegExp> = { "\x7f": /[\s\S]$/u, "\b": /[\s\S]$/u, "\x17": /\S*\s*$/ };
/** One key alone, or a number, may have answered an AI's question without an Enter. */
const WORDS = /[^\d\s]{2}/;

/**
 * What stands unsent in a session's line, worked out from the keys: no shell or AI program tells it. Where that is unsure,
 * something counts as standing there until an Enter, Ctrl+C or Ctrl+U.
 */
export class TypedLine {
  #text = "";
  /** The cursor may be anywhere, so a backspace may take nothing. */
  #moved = false;

  get hasWords(): boolean {
    return WORDS.test(this.#text);
  }

  type(typed: string): void {
    const keys = typed.replace(PASTED, (_, text: string) => text.replace(/\r\n?/g, "\n"));
    for (const [key] of keys.matchAll(KEYS)) this.#press(key);
  }

  clear(): void {
    this.#text = "";
    this.#moved = false;
  }

  #press(key: string): void {
    // Behind a backslash, an Enter begins another line of the same text.
    if (key === "\x03" || (key === "\r" && !this.#text.endsWith("\\"))) this.clear();
    else if (key === "\x15") this.#cut(/[^\n]*$/);
    else if (LAST[key]) this.#moved || this.#cut(LAST[key]);
    else if (BRINGS_BACK.test(key)) [this.#text, this.#moved] = ["an earlier line", true];
    else if (key >= " " || key === "\n" || key === "\r") this.#text += key;
    else this.#moved ||= this.#text !== "";
  }

  #cut(end: RegExp): void {
    this.#text = this.#text.replace(end, "");
    if (!this.#text) this.#moved = false;
  }
}
