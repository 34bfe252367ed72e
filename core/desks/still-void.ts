import { ct } from "../text/ct.ts";

interface VoidOrder {
  ticket: number;
  why: string;
  refusal: string;
}

/** For the user of an order that should be gone: the broker hasn't let go of it yet, and it is cancelled again and again. */
export const stillVoid = ({ ticket, why, refusal }: VoidOrder): string =>
  ct(
    "Order {ticket} sudah gugur, tetapi belum bisa dibatalkan dan masih bisa terisi; aplikasi terus mencobanya. {why} {refusal}",
    { ticket, why, refusal },
  );
