const OPENING = /^\d+\t(\s*\{\s*"ok"\s*:\s*true\s*,\s*"data"\s*:\s*\[)/;
const [QUOTE, COMMA, BACKSLASH] = [0x22, 0x2c, 0x5c];
const [LIST, RECORD] = [0x5b, 0x7b];
const [LIST_END, RECORD_END] = [0x5d, 0x7d];

/**
 * A long reply is nearly always one list: deals, candles, symbols. It is parsed while it arrives, a piece at a time, so
 * that the other terminals needn't wait while 15 MB are joined and parsed at once.
 */
export class ListReply {
  readonly #opening: string;
  readonly #items: unknown[] = [];
  /** The text after the last whole item. */
  #rest = "";
  /** How deep inside an item the text ends that was read so far: 0 between two items, -1 after the list. */
  #depth = 0;
  #isInText = false;
  #isEscaped = false;
  #isBroken = false;

  /** Nothing when the line doesn't begin like such a reply. */
  static start(line: string): ListReply | undefined {
    const opening = OPENING.exec(line);
    if (!opening) return undefined;
    const reply = new ListReply(opening[1]);
    reply.push(line.slice(opening[0].length));
    return reply;
  }

  private constructor(opening: string) {
    this.#opening = opening;
  }

  push(text: string): void {
    if (this.#isBroken) return;
    const cut = this.#lastComma(text);
    if (cut === -1) {
      this.#rest += text;
      return;
    }
    try {
      const items = JSON.parse(`[${this.#rest}${text.slice(0, cut)}]`);
      this.#isBroken = items.length === 0;
      for (const item of items) this.#items.push(item);
    } catch {
      this.#isBroken = true;
    }
    this.#rest = text.slice(cut + 1);
  }

  /** The whole reply; nothing when it can't be read. */
  end(): unknown {
    if (this.#isBroken) return undefined;
    try {
      const reply = JSON.parse(this.#opening + this.#rest);
      if (this.#items.length > 0 && reply.data.length === 0) return undefined;
      return { ...reply, data: this.#items.concat(reply.data) };
    } catch {
      return undefined;
    }
  }

  /** Where the last comma between two items stands. */
  #lastComma(text: string): number {
    let depth = this.#depth;
    let isInText = this.#isInText;
    let isEscaped = this.#isEscaped;
    let comma = -1;
    for (let i = 0; i < text.length && depth >= 0; i++) {
      const char = text.charCodeAt(i);
      if (isEscaped) isEscaped = false;
      else if (char === QUOTE) isInText = !isInText;
      else if (isInText) isEscaped = char === BACKSLASH;
      else if (char === COMMA && depth === 0) comma = i;
      else if (char === RECORD || char === LIST) depth += 1;
      else if (char === RECORD_END || char === LIST_END) depth -= 1;
    }
    this.#depth = depth;
    this.#isInText = isInText;
    this.#isEscaped = isEscaped;
    return comma;
  }
}
