/*
 * Words the refusals given when a permission, a pause, a lock or the user's own decision stops a
 * request, each as one text for the AI and as an Indonesian and an English one for the user.
 * Lookup tables hold sentence parts by permission kind, control mode and sender, and small helpers
 * turn a sender or a held task into a phrase that fits inside a sentence. A reason takes plain
 * text, with facts named in braces, or a function of the facts where the text depends on the case.
 * The AI text often adds what to do next, such as wait, prepare a slip or tell the user. Nothing
 * here decides whether a request is refused or keeps state: the facts come in from the caller.
 */
import type { Held, HeldTask } from "../no-order.ts";
import { outsideAi } from "../outside-ai.ts";
import { type UiControl, type UiPermissionKind, type UiSource, uiSourceOf } from "../settings.ts";
import type { AiPause } from "../status.ts";
import { wording } from "./wording.ts";

/** Why a task opens nothing without its user: the words, and whose they are. */
export const heldFor = ({ said, by }: Held): { ai: string; id: string; en: string } =>
  by === "user"
    ? { ai: `since the user wrote "${said}"`, id: `karena Anda menulis "${said}"`, en: `since you wrote "${said}"` }
    : { ai: `since its text says "${said}"`, id: `karena isinya "${said}"`, en: `since its text says "${said}"` };

/** What each permission lets an AI do: to an AI, and to the user in both languages. */
const KINDS: Record<UiPermissionKind, { ai: string; id: string; en: string }> = {
  look: {
    ai: "change how the app looks or sounds",
    id: "mengubah tampilan atau suara aplikasi",
    en: "change how the app looks or sounds",
  },
  chart: {
    ai: "change the chart or the user's routines",
    id: "mengubah chart atau rutinitas Anda",
    en: "change the chart or your routines",
  },
  drawing: {
    ai: "change or delete the user's chart drawings",
    id: "mengubah atau menghapus gambar chart Anda",
    en: "change or delete your chart drawings",
  },
  watchlist: { ai: "change watchlists", id: "mengubah watchlist", en: "change watchlists" },
  alert: { ai: "create or change alerts", id: "memasang atau mengubah alert", en: "create or change alerts" },
  journal: {
    ai: "write or delete journal notes",
    id: "menulis atau menghapus catatan jurnal",
    en: "write or delete journal notes",
  },
  export: { ai: "export files", id: "mengekspor berkas", en: "export files" },
  // In the window this kind also covers the buttons that reset settings.
  language: {
    ai: "change the language or reset settings",
    id: "mengganti bahasa atau mengembalikan pengaturan",
    en: "change the language or reset settings",
  },
  scheduled: {
    ai: "operate the app from a scheduled task",
    id: "mengoperasikan aplikasi dari tugas terjadwal",
    en: "operate the app from a scheduled task",
  },
  order: { ai: "use the order buttons", id: "memakai tombol order", en: "use the order buttons" },
  position: {
    ai: "close positions or change their SL/TP by clicking",
    id: "menutup posisi atau mengubah SL/TP lewat klik",
    en: "close positions or change their SL/TP by clicking",
  },
  risk: { ai: "change the risk limits", id: "mengubah batas risiko", en: "change the risk limits" },
  terminalInput: {
    ai: "type into the Terminal or start an AI in it",
    id: "mengetik di Terminal atau memulai AI di sana",
    en: "type into the Terminal or start an AI in it",
  },
};

/** As the settings screen calls them; `leaves` tells an AI what it still may. */
const MODES: Record<UiControl, { id: string; en: string; leaves: string }> = {
  off: { id: "Mati", en: "Off", leaves: "Nothing about the app window is available to you." },
  view: { id: "Lihat saja", en: "View only", leaves: "You may read the screen and describe it, not point or act." },
  guide: {
    id: "Tunjukkan",
    en: "Point",
    leaves: "You may read the screen and point at controls (highlight_ui, open_screen), not change anything.",
  },
  act: { id: "Kerjakan", en: "Act", leaves: "" },
};

/** For an AI, which doesn't know its user's language. */
const modeText = (mode: UiControl) => `"${MODES[mode].id}" (in English "${MODES[mode].en}")`;

/**
 * Names for the callers whose control mode can be set. They are used by control_mode, and by
 * senderText for a sender without a name of its own. The phrases land in the middle of sentences,
 * as in "is set to … for the AI in the Terminal", so they carry their own article and no full
 * stop. The Record type makes the compiler ask for an entry when UiSource grows.
 */
const SOURCES: Record<UiSource, { ai: string; id: string; en: string }> = {
  terminal: { ai: "the AI in the Terminal", id: "AI di Terminal", en: "the AI in the Terminal" },
  chat: { ai: "AI Chat", id: "AI Chat", en: "AI Chat" },
  mcp: { ai: "outside apps (Claude Desktop, Claude Code)", id: "AI luar", en: "outside AIs" },
};

/**
 * Senders that are named by their kind alone, looked up before SOURCES. The keys are plain
 * strings, so the compiler doesn't notice a missing one: a new kind of sender without an entry
 * would fall through and be named as an AI from outside or from SOURCES. A Map also answers
 * undefined for a word such as "constructor", which a plain object would find on its prototype.
 */
const OTHER_SENDERS = new Map([
  ["user", { ai: "the user", id: "Anda", en: "you" }],
  ["mt5", { ai: "the user or another program in MT5", id: "MT5", en: "MT5" }],
  ["team", { ai: "the AI Trading Team", id: "Tim Trading AI", en: "the AI Trading Team" }],
  ["watch", { ai: "the AI of a watch", id: "AI pantauan", en: "the AI of a watch" }],
]);

/**
 * Who reads the text. The three values double as the field names of SOURCES and OTHER_SENDERS, so
 * a further language has to be added to both tables as well, or the lookups in senderText no
 * longer type check. "ai" is a reader of its own because it needs "the user" where the user reads
 * "you".
 */
type Reader = "ai" | "id" | "en";

/**
 * Whoever sends orders (`lastingName` of an AI, "user", "mt5" for what others do there, or a seat), named to an AI, or to the
 * user in a language.
 */
export function senderText(sender: string, reader: Reader): string {
  // Cuts at each colon: "mcp:a:b" gives kind "mcp" and name ["a", "b"], while a sender without a
  // colon gives an empty name list. The pieces are kept as a list so that a name with colons in it
  // can be put together again below.
  const [kind, ...name] = sender.split(":");
  // Matched on the part before the first colon, exactly and with case, so "watch:7" is found under
  // "watch".
  const other = OTHER_SENDERS.get(kind);
  // Has to come before the check for a name: whatever follows the colon is dropped for these
  // senders, so "watch:7" reads "the AI of a watch" and not “7”.
  if (other) return other[reader];
  // Without a name, the general phrase for the source has to do. A kind for which uiSourceOf gives
  // null or undefined is treated as "mcp", so an unfamiliar sender is described as coming from
  // outside instead of making the lookup fail.
  if (name.length === 0) return SOURCES[uiSourceOf(kind) ?? "mcp"][reader];
  // Here the name counts and the kind no longer does. Joining with the same colon restores the
  // name as it was: ["a", "b"] becomes “a:b” for an AI. The quotes mark it as a name that the
  // client goes by; for the user, outsideAi does the wording.
  return reader === "ai" ? `“${name.join(":")}”` : outsideAi(name.join(":"));
}

/** These AIs (`lastingName`). */
export const aisText = (ais: readonly string[] | undefined, reader: Reader): string | undefined =>
  ais && [...new Set(ais)].map((ai) => senderText(ai, reader)).join(", ");

/** What a caller may not do. */
export const PERMISSION_REASONS = {
  unknown_caller: wording({
    ai: "nobody knows who asks for this, so it is refused",
    id: "Tidak dilakukan: tidak diketahui siapa yang memintanya.",
    en: "Not done: it isn't known who asked for it.",
  }),
  unknown_operation: wording<{ op: string }>({
    ai: "unknown app request: {op}",
    id: "Permintaan “{op}” tidak dikenal aplikasi ini.",
    en: "This app doesn't know the request “{op}”.",
  }),
  not_for_this_seat: wording<{ tool: string }>({
    ai: "{tool} is not among the tools of this session",
    id: "Sesi AI ini tidak boleh memakai {tool}.",
    en: "This AI session may not use {tool}.",
  }),

  /** `rest`: other orders of the same entry have left. */
  ai_paused: wording<Omit<AiPause, "paused"> & { rest?: true }>({
    // Takes no `rest`, unlike the two texts for the user: it describes the pause and how it ends,
    // which is the same whether or not part of an entry has left.
    ai({ by, ais, reason, at }) {
      // The user comes first, so `ais` names nobody when `by` is "user". Otherwise aisText lists
      // the AIs, without repeating the same sender, and gives undefined if no list was passed,
      // which is when "an AI client" steps in.
      const who = by === "user" ? "the user" : (aisText(ais, "ai") ?? "an AI client");
      // Carries its own leading space and brackets, so an empty reason leaves no gap or "()"
      // behind. This counts on `reason` being a string: undefined would pass through `&&` and be
      // printed as that word in the sentence.
      const why = reason && ` (${reason})`;
      // resume_trading is offered only when exactly one AI is listed, in line with
      // another_lifts_pause, which lets an AI lift a pause that it alone has set. The offer stays
      // conditional ("if you paused it yourself") because this text doesn't know which AI is
      // reading it. With two AIs, or no list, only the way through the app is named.
      const until =
        ais?.length === 1
          ? "by the user in the app (Settings, AI), or with resume_trading if you paused it yourself in this session"
          : "by the user in the app (Settings, AI)";
      // `why` follows `who` without a space, as it brings its own. With by "user", reason "news"
      // and at "10:15" this begins: trading by AI is paused since 10:15 by the user (news). `at`
      // is printed as it comes, so the caller has to pass a time that can be read.
      return `trading by AI is paused since ${at} by ${who}${why}. Nothing can be previewed or sent until it is resumed ${until}. Do not look for another way.`;
    },
    // With `rest`, orders of the same entry are already out, so the text may not claim that
    // nothing was sent; it speaks of the remainder only. Without it, the user is also told that
    // what the broker has stays there, since a pause might be taken for a cancellation.
    id: ({ rest }) =>
      rest
        ? "Order dari AI sedang dijeda, jadi sisanya tidak dikirim."
        : "Order dari AI sedang dijeda. Tidak ada yang dikirim atau diubah, dan yang di broker tetap di sana; lanjutkan di Pengaturan > AI, lalu minta lagi kalau tetap diinginkan.",
    // Has to keep the same two cases as the Indonesian text above, so that both languages say the
    // same about what was sent.
    en: ({ rest }) =>
      rest
        ? "AI orders are paused, so the rest was not sent."
        : "AI orders are paused. Nothing was sent or changed, and what is at the broker stays there; resume them in Settings > AI, then ask again if you still want it.",
  }),
  ai_orders_held: wording<{ rest?: true }>({
    ai: "ZUV is locked with a PIN and the user chose to hold orders from AI until it is unlocked (Settings > Keamanan, in English Security). No new order is sent now, no waiting one gets another price, and no stop is loosened or removed; closing positions and tightening stops still work. Try again after the user unlocks ZUV.",
    // The same split as for a pause: "nothing was sent or changed" is said only when no other
    // order of the entry has left. The AI text needs no split, as it tells what is held and what
    // still works during the lock, not what became of this entry.
    id: ({ rest }) =>
      rest
        ? "Order dari AI ditahan selama ZUV terkunci, jadi sisanya tidak dikirim."
        : "Order dari AI ditahan selama ZUV terkunci. Tidak ada yang dikirim atau diubah; minta lagi kalau tetap diinginkan.",
    // `rest` is optional and either true or absent, so a caller that passes no flag gets the full
    // text, which states that nothing was sent.
    en: ({ rest }) =>
      rest
        ? "AI orders are held while ZUV is locked, so the rest was not sent."
        : "AI orders are held while ZUV is locked. Nothing was sent or changed; ask again if you still want it.",
  }),
  /** `held`: the scheduled task that the AI works for, and the words that want no new order of it, or none without its user. */
  waits_in_slip: wording<{ held?: HeldTask }>({
    // Both alternatives are the subject of the same "are sent by the user", so each has to be a
    // plural phrase, and the one for a task ends in a comma to close its inserted clause. For task
    // 4 held by the user's words "ask me first" it starts: New orders of scheduled task 4, which
    // you work for, since the user wrote "ask me first", are sent by the user. The remainder
    // applies to both: a later preview of the same side, type and symbol can replace a waiting
    // slip.
    ai: ({ held }) =>
      `${held ? `New orders of scheduled task ${held.task}, which you work for, ${heldFor(held).ai},` : "Orders prepared from the Terminal"} are sent by the user, in the slip in the Zuvara window, not by the AI. Its slip is open there or comes next, unless the user has answered it or a later preview of the same kind (side, type and symbol) took its place: tell the user that it waits, and prepare the next one of that kind once this one is answered.`,
    // The brackets tell the user why a click is needed: the task and the words that hold it, or
    // else the setting. They name the cause that the user can change, so the two must not be mixed
    // up.
    id: ({ held }) =>
      `Order disiapkan; pengiriman menunggu klik Anda di slip (${held ? `tugas terjadwal #${held.task}, ${heldFor(held).id}` : "setelan Order dari AI di Terminal"}).`,
    // heldFor gives a clause that begins with "since", so it can follow the task number after a
    // comma: (scheduled task #4, since its text says "ask me first").
    en: ({ held }) =>
      `The order is prepared; sending it waits for your click in the slip (${held ? `scheduled task #${held.task}, ${heldFor(held).en}` : "setting: Orders from the AI in the Terminal"}).`,
  }),
  /** `held`: see above. */
  terminal_prepares: wording<{ rest?: true; held?: HeldTask }>({
    // `held` is tested first and `rest` matters only without it. The two cases send the AI
    // different ways. For a held task it should stop, and prepare an order only if the task speaks
    // of one, with confirm_trade opening the slip. For the Terminal setting a preview tool is
    // enough, as its slip opens by itself. Swapping these instructions would leave the AI waiting
    // for a slip that it hasn't caused to open.
    ai: ({ rest, held }) =>
      held
        ? `Scheduled task ${held.task}, which you work for, opens nothing without its user, ${heldFor(held).ai}. So nothing was sent or left to others: do not go on with it, and tell the user. Only if the task speaks of such an order, prepare it with preview_order and call confirm_trade, which opens its slip for them. Closing and protecting stay free, and so does what the user asks you for here afterwards.`
        : `Orders from the Terminal are sent by the user, in the slip in the Zuvara window, not by the AI. ${rest ? "The rest was not sent" : "Nothing was sent"}, and no slip is open for this: prepare the order with a preview tool (preview_order, preview_close_position), whose slip opens there, or tell the user how to do it in the app. A conditional order can't be prepared like that: an outside AI client can set one, or you once the user lets the Terminal's AI send orders by itself (Settings > AI).`,
    // For a held task the cause is the task's own words, not the setting, so pointing to the
    // setting there would send the user to the wrong place.
    id: ({ held }) =>
      held
        ? `Tugas terjadwal #${held.task} tidak membuka order baru tanpa Anda, ${heldFor(held).id}.`
        : "Tidak dikirim: order dari AI di Terminal menunggu klik Anda di slip (setelan Order dari AI di Terminal).",
    // Differs from waits_in_slip in what the user can expect: there a prepared order waits for the
    // click, here the order was not sent and the text promises no slip for it.
    en: ({ held }) =>
      held
        ? `Scheduled task #${held.task} opens no new order without you, ${heldFor(held).en}.`
        : "Not sent: orders from the AI in the Terminal wait for your click in the slip (setting: Orders from the AI in the Terminal).",
  }),
  terminal_arranged: wording({
    ai: "the terminal AI is set to prepare orders only (slip mode); the order was not sent",
    id: "Tidak dikirim: order ini dipasang oleh AI di Terminal, dan order dari AI itu sekarang menunggu klik Anda.",
    en: "Not sent: the AI in the Terminal set this order up, and that AI's orders now wait for your click.",
  }),
  user_sends: wording({
    ai: "only the user sends orders here, with the button on the slip; nothing was sent. Prepare the order with a preview tool, and tell the user that it waits. A conditional order can't be prepared like that: tell the user to ask an outside AI client for it, or the AI in the Terminal if that may send orders by itself.",
    id: "Tidak diizinkan: order hanya bisa dikirim oleh pengguna lewat tombol di slip.",
    en: "Not allowed: only the user can send an order, with the button on the slip.",
  }),
  prepared_by_another: wording({
    ai: "this order was prepared by somebody else and is not yours to send; nothing was sent. If the user asks you for such an order, prepare your own with a preview tool.",
    id: "Tidak dikirim: order ini disiapkan pihak lain. Hanya Anda yang bisa mengirimnya, lewat tombol di slip.",
    en: "Not sent: somebody else prepared this order. Only you can send it, with the button on the slip.",
  }),

  permission_never: wording<{ kind: UiPermissionKind }>({
    // The phrase from KINDS follows "does not let AI" directly, so each `ai` entry has to start
    // with a bare verb and have no full stop. For "export" it reads: the user does not let AI
    // export files. The settings path is given in both languages because the AI doesn't know which
    // one its user sees.
    ai: ({ kind }) =>
      `the user does not let AI ${KINDS[kind].ai} (Settings > AI > Kendali aplikasi oleh AI, in English App control by AI). Tell them how to do it themselves.`,
    // The `id` phrases follow "tidak diizinkan" in the same way and so begin with a verb too: AI
    // tidak diizinkan mengekspor berkas.
    id: ({ kind }) =>
      `AI tidak diizinkan ${KINDS[kind].id}. Ubah di Pengaturan > AI > Kendali aplikasi oleh AI kalau Anda menginginkannya.`,
    // "may not" also needs the bare verb. The `en` phrases say "your" where the `ai` ones say "the
    // user's", so the two can't stand in for each other even where the rest matches.
    en: ({ kind }) => `AI may not ${KINDS[kind].en}. Change it in Settings > AI > App control by AI if you want it to.`,
  }),
  locked: wording({
    ai: "ZUV is locked with a PIN: its window changes nothing until the user unlocks it.",
    id: "ZUV terkunci, jadi ini tidak dilakukan. Buka dengan PIN, lalu ulangi.",
    en: "ZUV is locked, so this was not done. Unlock it with the PIN, then try again.",
  }),
  window_locked: wording({
    ai: "ZUV is locked with a PIN: the app window cannot be read or operated by an AI until the user unlocks it. Orders, the EA, Pantau and alerts keep running; use the tools made for a job (get_positions, preview_order, …) or ask the user to unlock ZUV.",
    id: "ZUV terkunci PIN: AI tidak bisa membaca atau mengoperasikan jendelanya sampai Anda membukanya.",
    en: "ZUV is locked with a PIN: no AI can read or operate its window until you unlock it.",
  }),
  window_minimised: wording({
    ai: "the app window is minimised, so nothing in it can be pointed at or operated. Use the tools made for the job (they work without the window), or ask the user to open ZUV.",
    id: "Jendela ZUV sedang diperkecil, jadi AI tidak bisa menunjuk atau mengoperasikannya. Buka jendelanya dulu.",
    en: "The ZUV window is minimised, so the AI can't point at anything in it or operate it. Open the window first.",
  }),
  control_mode: wording<{ client: UiSource; mode: UiControl; need: UiControl }>({
    // `mode` is what is set, `need` what the request takes; `leaves` is read from `mode`, as it
    // tells what the AI can still do now. For client "terminal", mode "view" and need "act" it
    // says that control is set to "Lihat saja" (in English "View only") for the AI in the
    // Terminal, that this needs "Kerjakan" (in English "Act"), and that it may read the screen but
    // not point or act.
    ai: ({ client, mode, need }) =>
      `app control by AI is set to ${modeText(mode)} for ${SOURCES[client].ai} (Settings > AI > Kendali aplikasi oleh AI, in English App control by AI); this needs ${modeText(need)}. ${MODES[mode].leaves} Tell the user what to do themselves, or that they can change the setting.`,
    // The user reads the mode names in one language, so they are taken from MODES directly and not
    // through modeText, which gives both. `leaves` is left out because it is addressed to an AI.
    id: ({ client, mode, need }) =>
      `Kendali aplikasi untuk ${SOURCES[client].id} disetel “${MODES[mode].id}”, dan ini memerlukan “${MODES[need].id}”. Ubah di Pengaturan > AI > Kendali aplikasi oleh AI.`,
    // The names have to match the labels on the settings screen, since the user is sent there to
    // find them: “Point” for "guide" and “Act” for "act", not the internal keys.
    en: ({ client, mode, need }) =>
      `App control for ${SOURCES[client].en} is set to “${MODES[mode].en}”, and this needs “${MODES[need].en}”. Change it in Settings > AI > App control by AI.`,
  }),
  control_paused: wording({
    ai: "trading and app control by AI are paused (the emergency switch in Settings > AI). You may still read the screen and point; only the user lifts the pause.",
    id: "Order dan kendali aplikasi oleh AI sedang dijeda. Lanjutkan di Pengaturan > AI.",
    en: "Orders and app control by AI are paused. Resume them in Settings > AI.",
  }),
  another_ai_operates: wording<{ ai: string }>({
    // A list of one goes through aisText so that the AI is named as in the pause texts. It can't
    // come out as undefined, which aisText gives only when there is no list.
    ai: ({ ai }) =>
      `another AI (${aisText([ai], "ai")}) is operating the app right now; try again when it has finished`,
    // Reader "id" matters for more than the language: a sender with a name goes through outsideAi
    // here, where an AI would see just the quoted name.
    id: ({ ai }) => `AI lain (${aisText([ai], "id")}) sedang mengoperasikan aplikasi. Coba lagi setelah selesai.`,
    // The reader has to match the language of the sentence; the compiler would accept "id" here
    // too, and the name would then come out in Indonesian.
    en: ({ ai }) => `Another AI (${aisText([ai], "en")}) is operating the app. Try again once it has finished.`,
  }),
  steps_per_minute: wording<{ limit: number }>({
    ai: '{limit} actions in the last minute (the user\'s limit in Settings > AI): control stopped. The user can press "Resume" ("Lanjutkan") in the app\'s bar, or wait a minute; otherwise tell them what is left to do.',
    id: "AI dihentikan setelah {limit} langkah dalam satu menit, batas yang Anda atur. Tekan Lanjutkan di bilah AI, atau tunggu satu menit.",
    en: "The AI was stopped after {limit} steps within a minute, the limit that you set. Press Resume in the AI bar, or wait a minute.",
  }),
  steps_per_session: wording<{ limit: number }>({
    ai: '{limit} actions in this session (the user\'s limit in Settings > AI): control stopped. The user can press "Resume" ("Lanjutkan") in the app\'s bar; otherwise tell them what is left to do.',
    id: "AI dihentikan setelah {limit} langkah dalam satu sesi, batas yang Anda atur. Tekan Lanjutkan di bilah AI untuk meneruskan.",
    en: "The AI was stopped after {limit} steps in one session, the limit that you set. Press Resume in the AI bar to let it go on.",
  }),
  control_not_for_ai: wording({
    ai: "this control is not for AI: LIVE mode, accounts, AI settings, updates, the chat input and the slips that AI Chat prepares are the user's alone. Tell the user what to click (highlight_ui can point at it).",
    id: "Tombol atau kolom ini bukan untuk AI: hanya Anda yang bisa memakainya.",
    en: "This control is not for AI: only you can use it.",
  }),
  user_stopped_guide: wording({
    ai: "the user stopped the guide. Do not point at or operate the screen again unless they ask; explain in words instead.",
    id: "Anda menghentikan AI di layar ini.",
    en: "You stopped the AI on this screen.",
  }),
  /** `trades`: what a press in the window would have traded. */
  user_stopped_action: wording<{ trades?: string }>({
    ai: "the user stopped it before this was done. Do not go on with it unless they ask.",
    id: "Anda menghentikannya sebelum ini dilakukan.",
    en: "You stopped it before this was done.",
  }),
  /** `trades` as above. */
  user_declined: wording<{ what: string; trades?: string }>({
    ai: "the user declined: {what}. Do not ask again in this session.",
    id: "Anda menolaknya: {what}.",
    en: "You declined it: {what}.",
  }),
  /** The same was declined a moment ago, and they weren't asked anew. */
  declined_already: wording<{ what: string; ago: number; left: number }>({
    ai: "the user declined this {ago} s ago, and was not asked again now: {what}. Only if they have told you since that they want it, call this again in {left} s: then they are asked.",
    id: "Anda menolaknya {ago} detik lalu: {what}.",
    en: "You declined it {ago} s ago: {what}.",
  }),
  /** They have stopped all of its work, not declined this. `trades` as above. */
  question_stopped: wording<{ what: string; trades?: string }>({
    ai: "the user stopped you while they were being asked, so it was not done: {what}. Do not go on with it unless they ask.",
    id: "Tidak dilakukan, karena Anda menghentikan AI sebelum menjawab: {what}.",
    en: "Not done, since you stopped the AI before you answered: {what}.",
  }),
  /** `again`: the same was left unanswered so many seconds `ago`, and they weren't asked anew. */
  user_unanswered: wording<{ what: string; seconds: number; again?: { ago: number; left: number } }>({
    // `again` means that no new question was put, so `seconds` is used only in the other case. The
    // difference matters to the AI: after a fresh silence it goes on without the action, but here
    // it may call once more when `left` has passed. With ago 20 and left 40 it is told that the
    // question went unanswered 20 s ago and to call again in 40 s. As `again` is an object, an
    // `ago` of 0 still counts.
    ai: ({ what, seconds, again }) =>
      again
        ? `the user was not asked now, as they left the same question unanswered ${again.ago} s ago: ${what}. That is no refusal. If it is still wanted, call this again in ${again.left} s: then they are asked.`
        : `the user did not answer within ${seconds} s, so it was not done: ${what}. Go on without it.`,
    id: "Tidak dilakukan karena Anda belum menjawab: {what}.",
    en: "Not done, since you had not answered: {what}.",
  }),
  another_question_open: wording({
    ai: "the user is still being asked about another action; wait for their answer",
    id: "Tidak dilakukan: pertanyaan AI yang lain masih menunggu jawaban Anda.",
    en: "Not done: another question of an AI still waits for your answer.",
  }),
  user_busy: wording({
    ai: "the user is using the app themselves right now; try again in a moment",
    id: "Tidak dilakukan karena Anda sedang memakai aplikasi, atau ada isian yang belum selesai di dalamnya.",
    en: "Not done, since you were using the app, or had left something unfinished in it.",
  }),
  user_typed_there: wording({
    ai: "nothing was changed: the user has typed what stands in this field and not saved it, and it would be lost. Leave it. Use a tool made for the job (add_journal_note, preview_order), or ask the user: only they can clear the field.",
    id: "Tidak diisi AI: yang Anda ketik di kolom itu belum disimpan.",
    en: "Not filled in by the AI: what you typed in that field isn't saved yet.",
  }),
  control_means_other: wording<{ now: string }>({
    ai: "held back, so nothing was sent or changed: what this control acts on has changed since you last looked. Now it is {now}. Map again, and press only if that is what the user asked for.",
    id: "Ditahan, jadi tidak ada yang dikirim atau diubah: yang dituju tombol itu sudah berubah sejak AI melihatnya. Sekarang {now}.",
    en: "Held back, so nothing was sent or changed: what the button acts on has changed since the AI looked. Now it is {now}.",
  }),
  question_means_other: wording<{ now: string }>({
    ai: "held back, so nothing was changed: what the user was asked about changed before they answered. Now it is {now}. Call again if that is still wanted: they are asked about it.",
    id: "Ditahan, jadi tidak ada yang diubah: yang ditanyakan kepada Anda berubah sebelum Anda menjawab. Sekarang {now}.",
    en: "Held back, so nothing was changed: what you were asked about changed before you answered. Now it is {now}.",
  }),
  user_went_on: wording({
    ai: "held back, so nothing was sent or changed: the user pressed something else in the window before you had their yes and could act on it, so it may be for something else now. Map again, and click again if it is still wanted: they are asked anew.",
    id: "Ditahan, jadi tidak ada yang dikirim atau diubah: Anda menekan hal lain sesudah AI bertanya, jadi izin itu bisa mengenai hal lain.",
    en: "Held back, so nothing was sent or changed: you pressed something else after the AI had asked, so your yes could have met something else.",
  }),
  keyboard_moved: wording({
    ai: "held back, so nothing was sent or changed: the keyboard is no longer where your last action left it; the user may have opened or chosen something. Map again, and give the ref of the control that the key is for.",
    id: "Ditahan, jadi tidak ada yang dikirim atau diubah: keyboard sudah berpindah sejak langkah AI sebelumnya.",
    en: "Held back, so nothing was sent or changed: the keyboard has moved on since the AI's step before.",
  }),
  guide_ended: wording({
    ai: "the account changed or the window was locked before this was done. Map again.",
    id: "Tidak dilakukan: akun berganti atau ZUV terkunci sebelum itu.",
    en: "Not done: the account changed or ZUV was locked before.",
  }),
  question_ended: wording<{ what: string }>({
    ai: "the account on the screen changed or the window was locked before the user answered, so it was not done: {what}. They have not declined it: ask again if it is still wanted.",
    id: "Tidak dilakukan, karena akun berganti atau ZUV terkunci sebelum Anda menjawab: {what}.",
    en: "Not done, since the account changed or ZUV was locked before you answered: {what}.",
  }),
  question_page_gone: wording({
    ai: "the app's window was closed or loaded anew before the user answered, so it was not done. They have not declined it: ask again if it is still wanted.",
    id: "Tidak dilakukan, karena jendela ZUV ditutup atau dimuat ulang sebelum Anda menjawab.",
    en: "Not done, since the ZUV window was closed or loaded anew before you answered.",
  }),
  pin_not_given: wording({
    ai: "the user did not enter the PIN that guards this, so it was not done. Do not look for another way.",
    id: "PIN belum dimasukkan, jadi ini tidak dilakukan.",
    en: "The PIN was not entered, so this was not done.",
  }),
  given_up: wording({
    ai: "the user stopped this before it was done",
    id: "Dihentikan sebelum dilakukan.",
    en: "Stopped before it was done.",
  }),

  user_lifts_pause: wording({
    ai: "the user paused trading by AI in the app; only the user can resume it there (Settings, AI). Tell them, and do not look for another way.",
    id: "Anda yang menjeda order AI, jadi hanya Anda yang bisa melanjutkannya, di Pengaturan > AI.",
    en: "You paused AI orders, so only you can resume them, in Settings > AI.",
  }),
  another_lifts_pause: wording<Required<Pick<AiPause, "ais">>>({
    // `ais` is required here, but it may be empty, and then aisText gives an empty string. `||`
    // catches that, where `??` would let it through and leave a gap after "paused by". The
    // conditions on lifting a pause are spelled out so that the AI doesn't keep trying
    // resume_trading.
    ai: ({ ais }) =>
      `trading by AI was paused by ${aisText(ais, "ai") || "an AI client that was not noted"}, and you can lift only one that you alone have set, in this same session, and before the user has written to you again. The user can resume it in the app (Settings, AI): tell them, and do not look for another way.`,
    // The same fallback for an empty list, worded for the user. Since the AI can't lift this
    // pause, the text ends with the way that is open to the user.
    id: ({ ais }) =>
      `Order AI dijeda oleh ${aisText(ais, "id") || "AI yang tidak tercatat"}, dan AI hanya bisa mengakhiri jedanya sendiri, dalam sesi yang sama dan sebelum Anda menulis lagi kepadanya. Anda bisa melanjutkannya di Pengaturan > AI.`,
    // The rule for the AI and the user's own way out both have to stay in this text: without the
    // second, the user would learn only why the AI failed, and not that they can resume orders
    // themselves.
    en: ({ ais }) =>
      `AI orders were paused by ${aisText(ais, "en") || "an AI that was not noted"}, and an AI can only end a pause of its own, in the same session and before you write to it again. You can resume them in Settings > AI.`,
  }),
  user_sends_case: wording({
    ai: "only the user sends an advisor-mode case, with the Eksekusi button in the app",
    id: "Hanya Anda yang mengirim order peluang ini, lewat tombol Eksekusi.",
    en: "Only you can send this case's order, with its Execute button.",
  }),
  user_decides_finding: wording({
    ai: "only the user decides on a waiting finding, in Otomasi > Pantau",
    id: "Hanya Anda yang memutuskan peluang yang menunggu, di Otomasi > Pantau.",
    en: "Only you decide on a waiting finding, in Automation > Watcher.",
  }),
  user_starts_watch: wording({
    ai: "only the user switches a watch on, in Otomasi > Pantau; save it without `enabled` and tell the user",
    id: "Hanya Anda yang menyalakan pantauan, di Otomasi > Pantau.",
    en: "Only you can switch a watch on, in Automation > Watcher.",
  }),
  user_changes_case_trigger: wording<{ kind: "drawings" | "scripts"; id: number }>({
    // `kind` comes in the plural and is printed in the singular, followed by the number: kind
    // "drawings" with id 12 gives "drawing 12". Whatever isn't "drawings" reads as a script, so a
    // third kind would need its own case here and in both texts below. The AI gets the number
    // because it may have several at hand to tell apart.
    ai: ({ kind, id }) =>
      `${kind === "drawings" ? "drawing" : "script"} ${id} decides when one of the user's alerts opens a Tim Trading AI case: only the user may change or delete it`,
    // This key is the language, not the number of the drawing or script, which has the same name
    // among the facts. The number is left out for the user, who reads "itu" (that one) instead.
    id: ({ kind }) =>
      `${kind === "drawings" ? "Gambar" : "Script"} itu menentukan kapan alert Anda membuka peluang Tim Trading AI, jadi hanya Anda yang bisa mengubah atau menghapusnya.`,
    // Says "an alert of yours" without naming which, as the facts hold only the kind and number of
    // the drawing or script.
    en: ({ kind }) =>
      `That ${kind === "drawings" ? "drawing" : "script"} decides when an alert of yours opens an AI Trading Team case, so only you can change or delete it.`,
  }),
  user_changes_running_watch: wording<{ watch: string }>({
    ai: 'the watch "{watch}" is switched on: only the user changes or deletes a running watch (Otomasi > Pantau)',
    id: "Pantauan “{watch}” sedang menyala: hanya Anda yang mengubah atau menghapusnya, di Otomasi > Pantau.",
    en: "The watch “{watch}” is on: only you can change or delete it, in Automation > Watcher.",
  }),
};
