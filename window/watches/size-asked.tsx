import { askedSize } from "../../shared/asked-size.ts";
import { t } from "../../shared/i18n/t.ts";

/** Stands wherever a watch is told something in its user's words: none of them sets the size. */
export const SizeAsked = ({ said }: { said: readonly string[] }) =>
  said.some(askedSize) && (
    <p role="status">
      {t(
        "Kata-kata Anda tentang ukuran tidak mengubah ukuran order. Order otomatis yang bisa lebih besar dari itu menunggu persetujuan Anda.",
      )}
    </p>
  );
