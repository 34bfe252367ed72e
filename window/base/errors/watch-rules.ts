import { type ErrorRule, says } from "./rule.ts";

/** What the tools of the watches refuse their user. */
export const watchRules: readonly ErrorRule[] = [
  [
    /^this finding is not waiting for a decision \(it is \w+\)$/,
    says("Peluang ini tidak lagi menunggu keputusan Anda."),
  ],
  [/^(this finding no longer exists|no finding \d+ on this account)$/, says("Peluang ini sudah tidak ada.")],
  [
    /^no watch named "(.*)" on this account; list_watches shows them$/,
    (_, name) => `Pantauan "${name}" sudah tidak ada.`,
  ],
  [
    /^(.+) is not a symbol of this account's broker; list_symbols finds the right name$/,
    (_, symbol) => `Simbol ${symbol} tidak ada di broker akun ini. Pilih dari daftar.`,
  ],
  [
    /^this account already has (\d+) watches; delete one first$/,
    (_, most) => `Akun ini sudah punya ${most} pantauan. Hapus satu dulu.`,
  ],
];
