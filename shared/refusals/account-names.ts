/*
 * Pairs each reason why an account, or a name for one, can't be settled with three texts: `ai` for
 * the calling model, `id` in Indonesian and `en` in English. The type argument of `wording` lists
 * the values that a reason carries, and a text takes them through braces or, where `ai` is a
 * function, as its argument. A renamed value must therefore change in the type and in all texts of
 * its entry that use it.
 */
import { wording } from "./wording.ts";

/** Which account is meant, and what it is called. */
export const ACCOUNT_NAME_REASONS = {
  /** `what`: the thing that was to be kept, where it belongs to an account. */
  no_account: wording<{ what?: string }>({
    // `what` may be absent, so the sentence is chosen here: "a note" gives "no account is
    // connected yet: a note belongs to an account", while a missing or empty `what` gives the
    // short form without a dangling colon.
    ai: ({ what }) => (what ? `no account is connected yet: ${what} belongs to an account` : "no account is connected"),
    id: "Belum ada akun yang terhubung. Buka MT5 dengan EA ZUV terpasang di chart.",
    en: "No account is connected yet. Open MT5 with the ZUV EA on a chart.",
  }),
  several_accounts_connected: wording<{ accounts: string }>({
    ai: 'More than one MT5 account is connected and none is active. Name one with "account": {accounts}.',
    id: "Ada lebih dari satu akun MT5 yang terhubung dan belum ada akun aktif. Pilih akun dulu di pojok kiri atas ({accounts}).",
    en: "More than one MT5 account is connected and none is active. Choose one at the top left first ({accounts}).",
  }),
  no_active_account: wording<{ accounts: string }>({
    ai: 'No MT5 account is connected and none is active. Name one with "account": {accounts}.',
    id: "Tidak ada akun MT5 yang terhubung dan belum ada akun aktif. Pilih akun dulu di pojok kiri atas ({accounts}).",
    en: "No MT5 account is connected and none is active. Choose one at the top left first ({accounts}).",
  }),
  several_accounts_meant: wording<{ name: string; accounts: string }>({
    ai: '"{name}" matches more than one account: {accounts}. Use server:login.',
    id: '"{name}" cocok dengan lebih dari satu akun: {accounts}. Beri tiap akun nama sendiri di Pengaturan.',
    en: '"{name}" matches more than one account: {accounts}. Give each account a name of its own in Settings.',
  }),
  unknown_account: wording<{ name: string; accounts: string }>({
    ai: 'Unknown account "{name}". Known accounts: {accounts}.',
    id: 'Akun "{name}" tidak dikenal. Akun yang dikenal: {accounts}.',
    en: 'The account "{name}" is not known. Known accounts: {accounts}.',
  }),
  no_account_known: wording<{ name: string }>({
    ai: 'Unknown account "{name}": no MT5 account has connected yet.',
    id: 'Akun "{name}" tidak dikenal: belum ada akun MT5 yang pernah terhubung.',
    en: 'The account "{name}" is not known: no MT5 account has connected yet.',
  }),
  account_gone: wording<{ account: string }>({
    ai: "unknown account {account}",
    id: "Akun {account} sudah tidak ada di daftar akun.",
    en: "The account {account} is no longer in the list of accounts.",
  }),
  account_connected: wording<{ account: string }>({
    // What is refused is deleting the account from the list, which only the other two texts say;
    // this one names the account and the step that has to come first.
    ai: ({ account }) => `account ${account} is connected; detach its EA first`,
    id: "Akun ini sedang terhubung. Lepas EA-nya dari chart di MT5 dulu, baru hapus dari daftar.",
    en: "This account is connected. Take the EA off its chart in MT5 first, then delete the account from the list.",
  }),
  one_account_at_a_time: wording<{ tool: string }>({
    // Only the AI learns the tool's name and the forms that it can put in place of "all".
    ai: ({ tool }) =>
      `${tool} works on one account at a time: name the account (alias, login or server:login) instead of "all".`,
    id: "Tindakan ini hanya untuk satu akun, tidak bisa untuk semua akun sekaligus.",
    en: "This works on one account only, not on all of them at once.",
  }),

  alias_form: wording({
    ai: "alias: 1 to 24 letters, digits, spaces, dots, dashes or underscores, starting with a letter or digit",
    id: "Nama akun: 1 sampai 24 karakter (huruf, angka, spasi, titik, strip), diawali huruf atau angka.",
    en: "Account name: 1 to 24 characters (letters, digits, spaces, dots, dashes), starting with a letter or digit.",
  }),
  alias_reserved: wording<{ alias: string }>({
    // Repeats the alias that was tried, such as "semua", while the other two texts spell out both
    // reserved names and have to be edited by hand if another is added.
    ai: ({ alias }) => `alias: "${alias}" is reserved`,
    id: 'Nama "all" dan "semua" tidak bisa dipakai.',
    en: 'The names "all" and "semua" cannot be used.',
  }),
  alias_taken: wording<{ alias: string; account: string }>({
    // Covers a clash with another account's alias as well as with its login, since either one
    // names it.
    ai: ({ alias, account }) => `alias: "${alias}" already names account ${account}`,
    id: "Nama itu sudah dipakai akun lain (atau sama dengan login akun lain).",
    en: "Another account already uses that name (or has it as its login).",
  }),
};
