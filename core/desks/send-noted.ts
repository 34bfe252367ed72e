import { fateOf } from "../../shared/result.ts";

/** The books of whoever sends an order by itself. */
interface Books {
  /** Puts on disk that the order may have left, with what it takes to find it again. */
  leaving: () => unknown;
  /** Nothing has left after all. */
  stayed: () => unknown;
}

/**
 * Sends an order that is on disk before it goes: whatever ends the program, the broker is asked for it, and it is never
 * sent again. Throws only when nothing has left. Answers nothing when the answer was lost: then `findOrder` tells.
 */
export async function sendNoted<T>(books: Books, send: () => Promise<T>): Promise<T | undefined> {
  books.leaving();
  try {
    return await send();
  } catch (error) {
    if (fateOf(error) === "unknown") return undefined;
    books.stayed();
    throw error;
  }
}
