import { wording } from "./wording.ts";

/** Work that would have gone to another account than the one that it is for. Accounts are named as tools take them. */
export const ACCOUNT_REASONS = {
  account_changed: wording<{ before: readonly string[]; now: string }>({
    ai: 'no account was named, and this would go to "{now}", while you were working on "{before}", or had read it as well, in this session or one before it. Nothing was done, and reading again changes nothing: call again with "account" for the one that is meant. Once is enough; when in doubt, ask the user.',
    id: "AI bekerja di akun {before} atau membacanya juga, sedangkan ini untuk akun {now}. Tidak ada yang dikirim atau diubah; AI harus menyebut akunnya.",
    en: "The AI was working on account {before}, or had read it as well, while this was for {now}. Nothing was sent or changed; the AI must name the account.",
  }),

  account_renamed: wording<{ name: string; before: readonly string[]; now: string; until: string }>({
    ai: '"{name}" is now the name of {now}, and was that of {before} until {until}: what you read or were asked for before then may be about that one. Nothing was done, and the same call again changes nothing: call again with "account" for the one that is meant, as {now} or {before}. Once is enough; when in doubt, ask the user.',
    id: "Nama {name} dulu milik akun lain, dan AI mungkin masih mengenalnya begitu. Tidak ada yang dikirim atau diubah; AI harus menyebut akun yang dimaksud.",
    en: "The name {name} was another account's before, and the AI may still know it as that. Nothing was sent or changed; the AI must say which account is meant.",
  }),

  account_not_chosen: wording<{ active: string }>({
    ai: 'no account was named, and the active one, "{active}", took the place of another while that was away. The user has not accepted it yet. Nothing was done: ask the user, then call again with "account".',
    id: "Akun {active} aktif sendiri dan belum Anda pilih. Tidak ada yang dikirim atau diubah. Jawab dulu pertanyaan akun di atas layar.",
    en: "Account {active} became active by itself and you have not chosen it yet. Nothing was sent or changed. Answer the account question above the screen first.",
  }),

  account_none_chosen: wording<{ meant: string }>({
    ai: 'no account was named, and none is active: this would go to "{meant}", which the user has not chosen. Nothing was done: ask the user, then call again with "account".',
    id: "Belum ada akun aktif, dan akun {meant} belum Anda pilih. Tidak ada yang dikirim atau diubah. Jawab dulu pertanyaan akun di atas layar.",
    en: "No account is active, and you have not chosen account {meant} yet. Nothing was sent or changed. Answer the account question above the screen first.",
  }),

  account_all_shown: wording<{ last: string }>({
    ai: 'no account was named, and the app window shows all accounts together: this would go to "{last}", which was open before. Nothing was done: call again with "account" for the one that is meant; when in doubt, ask the user.',
    id: "Layar menampilkan semua akun, jadi belum jelas akun mana yang dimaksud. Tidak ada yang dikirim atau diubah. Buka dulu akunnya.",
    en: "The screen shows all accounts, so it is not clear which one is meant. Nothing was sent or changed. Open that account first.",
  }),

  task_account: wording<{ task: string; active: string }>({
    ai: 'the scheduled task that you work for is for account "{task}", and "{active}" is the active one. Nothing was done: call again with "account": "{task}".',
    id: "Tugas terjadwal ini untuk akun {task}, sedangkan akun yang aktif sekarang {active}. AI harus menyebut akunnya.",
    en: "This scheduled task is for account {task}, while {active} is the active one now. The AI must name the account.",
  }),

  /** `other` was named, and the task's own words don't mean that one. */
  task_other_account: wording<{ number: number; task: string; other: string }>({
    ai: 'the scheduled task {number} that you work for is for account "{task}", and its text does not speak of "{other}", so nothing was sent, closed, changed or scheduled there. Reading there is free. If the task is meant for "{other}" as well, tell the user: its text has to name that account.',
    id: "Tugas ini hanya untuk akun {task}, jadi AI tidak boleh bertindak di akun {other}. Bila akun itu juga dimaksud, sebutkan dalam isi tugasnya.",
    en: "This task is for account {task} only, so the AI may not act on account {other}. If you mean that one too, name it in the task's text.",
  }),

  account_not_shown: wording<{ wanted: string; shown: string }>({
    ai: 'this is for account "{wanted}", while the app window shows "{shown}". Nothing was done there: use the tools that need no window, or ask the user to switch to "{wanted}".',
    id: "Ini untuk akun {wanted}, sedangkan layar menampilkan akun {shown}. Ganti ke akun {wanted}, lalu coba lagi.",
    en: "This is for account {wanted}, while the screen shows account {shown}. Switch to account {wanted}, then try again.",
  }),
};
