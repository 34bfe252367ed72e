import type { Runtime } from "../../core/runtime.ts";

interface Ask {
  session: number;
  account: string;
  /** Grows with each. */
  place: number;
}

/**
 * On which accounts the user has asked for something in the terminal's sessions. Its AI may begin with that only when they
 * look at another.
 */
export class TerminalAsks {
  #asks: Ask[] = [];
  #count = 0;

  /** The user presses Enter in this session, or has a request typed or an AI started there. */
  note(session: number, { active: account, audit }: Pick<Runtime, "active" | "audit">): void {
    if (!account) return;
    const others = this.#asks.filter((ask) => ask.session !== session || ask.account !== account);
    this.#asks = [...others, { session, account, place: ++this.#count }];
    // An AI that ends before it has called a tool may be taken up again in any tab, or after the program has ended.
    audit.noteWork("terminal", [...new Set([...audit.lastWorkOf("terminal"), account])].sort());
  }

  /** For an AI in this session: each call answers the accounts since the last. An AI that doesn't tell its session hears of all. */
  follow(session: number): () => string[] {
    let heard = 0;
    return () => {
      const news = this.#asks.filter((ask) => ask.place > heard && (!session || ask.session === session));
      heard = this.#count;
      return news.map(({ account }) => account);
    };
  }
}
