import type { Thread } from "../../core/call/call.ts";
import type { Runtime } from "../../core/runtime.ts";

interface Ask {
  session: number;
  account: string;
  /** Grows with each. */
  place: number;
}

export type AsksOfThread = Required<Pick<Thread, "askedOn" | "written">>;

/**
 * On which accounts the user has asked for something in the terminal's sessions, and how often in words. Its AI may begin with
 * that only when they look at another.
 */
export class TerminalAsks {
  #asks: Ask[] = [];
  #count = 0;
  /** The session of each text. */
  readonly #written: number[] = [];

  /** The user presses Enter in this session, or has a request typed or an AI started there. */
  note(session: number, { active: account, audit }: Pick<Runtime, "active" | "audit">): void {
    if (!account) return;
    const others = this.#asks.filter((ask) => ask.session !== session || ask.account !== account);
    this.#asks = [...others, { session, account, place: ++this.#count }];
    // An AI that ends before it has called a tool may be taken up again in any tab, or after the program has ended.
    audit.noteWork("terminal", [...new Set([...audit.lastWorkOf("terminal"), account])].sort());
  }

  /** They have written something there. A mere Enter may only let its AI call a tool. */
  noteWords(session: number): void {
    this.#written.push(session);
  }

  /** For an AI in this session: `askedOn` answers the accounts since its last call. An AI that doesn't tell its session hears of all. */
  follow(session: number): AsksOfThread {
    let heard = 0;
    const isThere = (one: number) => !session || one === session;
    return {
      askedOn: () => {
        const news = this.#asks.filter((ask) => ask.place > heard && isThere(ask.session));
        heard = this.#count;
        return news.map(({ account }) => account);
      },
      written: () => this.#written.filter(isThere).length,
    };
  }
}
