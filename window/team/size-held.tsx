import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { SizeHeld as Held } from "../../shared/size-held.ts";

const TEXTS: Record<Held, Phrase> = {
  unread:
    'Kata-kata Anda tentang ukuran tidak terbaca sebagai angka, jadi order otomatisnya menunggu persetujuan Anda. Tulis misalnya "0,01 lot" atau "risiko 0,5%".',
  larger: "Ukurannya bisa lebih besar dari yang Anda tulis, jadi order otomatisnya menunggu persetujuan Anda.",
  some: "Order otomatis yang lebih besar dari ukuran yang Anda tulis menunggu persetujuan Anda.",
};

/** Stands where a watch or the team is told something of the size that its orders will wait for. */
export const SizeHeld = ({ held }: { held: Held | null | undefined }) => held && <p role="status">{t(TEXTS[held])}</p>;
