import { iso } from "../../iso.ts";
import type { Move } from "./move.ts";

/** The computer's clock was set: an approval and an order of the time `from` then on still last for as long as they should. */
export const clockSet =
  (by: number, from: number): Move =>
  ({ risk, execution }) => {
    const { lock } = risk;
    const isMoved = (at: string | undefined) => at !== undefined && Date.parse(at) >= from;
    const moved = (at: string) => iso(Date.parse(at) + by);
    const change = {
      ...(lock &&
        isMoved(lock.approved_at) && {
          risk: {
            ...risk,
            lock: { ...lock, approved_at: moved(lock.approved_at), expires_at: moved(lock.expires_at) },
          },
        }),
      ...(execution &&
        isMoved(execution.sent_at) && { execution: { ...execution, sent_at: moved(execution.sent_at) } }),
    };
    return Object.keys(change).length > 0 ? change : undefined;
  };
