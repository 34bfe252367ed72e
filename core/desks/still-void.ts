import { refusedFor } from "../../shared/refusals/refusals.ts";
import { ct } from "../text/ct.ts";

interface VoidOrder {
  ticket: number;
  why: string;
  refusal: string;
}

/** A cancel of what the broker had removed by itself, or filled, since it was read: the next look tells which. */
export const isGone = (error: unknown): boolean => refusedFor(error, "order_gone", "ea_order_gone");

/** For the user of an order that should be gone: the broker hasn't let go of it yet, and it is cancelled again and again. */
export const stillVoid = ({ ticket, why, refusal }: VoidOrder): string =>
  ct(
    "Order {ticket} sudah gugur, tetapi belum bisa dibatalkan dan masih bisa terisi; aplikasi terus mencobanya. {why} {refusal}",
    { ticket, why, refusal },
  );
