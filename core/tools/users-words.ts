import { noOrderWords, onlyEnds, stillWanted, wantsNoOrder } from "../../shared/no-order.ts";
import { theCall } from "../call/call.ts";
import { wordsFor } from "../desks/words-for.ts";
import { ct } from "../text/ct.ts";

/**
 * AI Chat tells its user's wish in words of its own: what they have written of these symbols goes along with the `text` for
 * whoever works by it. `against`: those of them that want no order. `settled`: words for which they have chosen since what becomes
 * of the orders.
 */
export function withUsersWords(
  symbols: readonly string[],
  text: string,
  settled = "",
): { text: string; against?: string } {
  const said = stillWanted(theCall().said ?? []);
  const symbol = symbols.join(" ");
  // What they wanted closed or protected before was open then: here it would become a rule for what this opens.
  const isOfThen = (words: string) => onlyEnds(words) && !wantsNoOrder(`buy\n${words}`);
  const about = said
    .map((words, at) => (at < said.length - 1 ? wordsFor({ symbol }, words) : words))
    .filter((words, at) => at === said.length - 1 || !isOfThen(words))
    .filter((words) => words && !settled.includes(words));
  const missing = about.filter((words) => !text.includes(words));
  const head = ct("Kata-kata pemilik akun saat memintanya:");
  const added = missing.length === 0 || text.includes(head) ? missing : [head, ...missing];
  return { text: [text, ...added].join("\n"), against: noOrderWords(about.join("\n")) };
}
