import { fateOf } from "../../shared/result.ts";
import { going } from "../call/call.ts";
import { durably } from "../store/db.ts";

/** How a sender notes its order on disk. */
interface Books {
  /** Puts on disk that the order may have left, with what it takes to find it again. */
  leaving: () => unknown;
  /** Notes that nothing has left after all. */
  stayed: () => unknown;
}

/**
 * Notes an order on disk, then sends it. If the program ends meanwhile, the broker is asked for it, and it is never
 * sent again. Throws only if nothing has left. Answers nothing if the answer was lost: then `findOrder` tells.
 */
export async function sendNoted<T>(books: Books, send: () => Promise<T>): Promise<T | undefined> {
  durably(books.leaving);
  try {
    return await going({ noted: true }, send);
  } catch (error) {
    if (fateOf(error) === "unknown") return undefined;
    books.stayed();
    throw error;
  }
}
