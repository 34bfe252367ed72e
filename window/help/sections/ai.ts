/*
 * Holds the written help on AI: setting up the chat, connecting an AI from outside, and what an AI
 * may do in the window. It is data with a few values worked out once, when the module loads. Texts
 * are pairs, Indonesian first and English second, so a change of meaning has to be made in both
 * halves. Names in square brackets are labels of the window and stay Indonesian in the English
 * half too, since the reader has to find them on the screen. The hold time and the default
 * permissions come from shared constants, so those figures follow the app.
 */
import { PERMS_DEFAULT } from "../../../shared/ai-presets.ts";
import type { UiPermission } from "../../../shared/settings.ts";
import { STOP_HOLD_MS } from "../../../shared/ui-control.ts";
import type { Both, WrittenSection } from "../written.ts";

/**
 * The constant is in milliseconds and the help speaks of seconds: 2,000 would read as 2. A value
 * that is no whole thousand would print with a decimal point in both languages, 1,500 as 1.5,
 * although Indonesian writes a comma there. The number stands before a plural "seconds" in the
 * English sentence, so it also reads best when it is above one.
 */
const HOLD_S = STOP_HOLD_MS / 1000;

/**
 * The steps are shown as a numbered list, so their order is part of the instructions: the key has
 * to exist before it can be pasted, and pasted before a question can be asked. The points have no
 * such order. What they say about default behaviour, such as an AI being allowed to click the
 * order buttons, is plain text and does not follow PERMS_DEFAULT as the table in kendaliAi does,
 * so a changed default needs an edit here as well. Large numbers are typed in each language's own
 * notation, 32.000 beside 32,000. The backtick in Ctrl+` needs no escape in double quotes, but
 * would in a template string.
 */
export const ai: WrittenSection = {
  id: "ai",
  title: ["AI Chat", "AI Chat"],
  steps: [
    [
      "Buka console.anthropic.com, isi saldo kredit di menu Billing, lalu buat API key. Key itu seperti kata sandi: dengannya aplikasi memakai AI atas biaya Anda.",
      "Open console.anthropic.com, add credit under Billing, and create an API key. The key is like a password: with it, the app uses the AI at your expense.",
    ],
    [
      "Tekan [AI Chat] di bilah atas, tempel key-nya, lalu tekan [Simpan dan tes].",
      "Press [AI Chat] in the top bar, paste the key, and press [Simpan dan tes].",
    ],
    [
      "Bertanyalah dengan bahasa biasa, misalnya “analisa XAUUSD hari ini”. AI membaca harga dan akun Anda sendiri, dan tiap langkahnya terlihat.",
      "Ask in plain words, such as “analyse XAUUSD today”. The AI reads your own prices and account, and you see each step it takes.",
    ],
    [
      "Untuk trading, sebut arah, risiko, dan stop loss: “siapkan buy XAUUSD, SL di bawah swing terakhir, risiko 10 USD”. Slip terbuka; periksa angkanya, lalu kirim atau batalkan.",
      "To trade, name the direction, the risk and the stop loss: “prepare a buy on XAUUSD, SL below the last swing, risking 10 USD”. A slip opens; check its figures, then send or cancel.",
    ],
  ],
  points: [
    [
      "Order yang disiapkan AI Chat menunggu Anda di slip. Tetapi bawaannya AI juga boleh mengklik tombol order dan posisi di jendela. Supaya AI Chat tidak mengirim order sendiri, atur [Tombol order] dan [Posisi dan order menunggu] ke [Tidak boleh] di [Pengaturan > AI > Kendali aplikasi oleh AI]. Pengaturan itu tidak menahan AI di Terminal dan AI luar: mereka bisa mengirim order tanpa mengklik.",
      "An order that AI Chat prepares waits for you on the slip. But by default an AI may also click the window's order and position buttons. To keep AI Chat from sending orders itself, set [Tombol order] and [Posisi dan order menunggu] to [Tidak boleh] in [Pengaturan > AI > Kendali aplikasi oleh AI]. That does not hold the AI in the Terminal or an outside AI: they can send orders without clicking.",
    ],
    [
      "Esc hanya menyisihkan slip dari AI Chat: selama masih berlaku, [Lihat slip] di percakapan membukanya lagi. Slip yang belum tampil saat Anda menulis lagi juga menunggu di sana, begitu pula slip dari percakapan yang sudah Anda tinggalkan, yang disebut di atas kolom pesan. [Batal] membatalkan ordernya. Di percakapan juga tertulis apa yang terjadi dengan tiap order.",
      "Esc only puts a slip from AI Chat aside: as long as it holds, [Lihat slip] in the conversation opens it again. A slip that hadn't appeared yet when you wrote again waits there, too, as does one from a conversation that you have left, which is named above the message field. [Batal] cancels its order. The conversation also tells what became of each order.",
    ],
    [
      "Biaya ditagih penyedia AI langsung kepada Anda, sesuai pemakaian. Perkiraannya dan pilihan model ada di bawah kotak pesan.",
      "The AI's provider bills you directly, by use. The estimate and the choice of model are below the message box.",
    ],
    [
      "Di [Pengaturan > AI > AI Chat] Anda bisa memasang batas biaya per hari dan per bulan (awalnya tanpa batas) dan mengatur banyaknya riwayat yang ikut dikirim. [Kelola AI Chat] di panelnya mencari, mengganti judul, dan menghapus percakapan.",
      "In [Pengaturan > AI > AI Chat] you can set a daily and a monthly cost limit (none at first) and how much history is sent along. [Kelola AI Chat] in the panel finds, renames and deletes conversations.",
    ],
    [
      "Key disimpan terenkripsi oleh sistem operasi, dan hanya dikirim ke penyedianya.",
      "The key is stored encrypted by the operating system, and goes only to its provider.",
    ],
    [
      "Selain Claude, [Pengaturan > AI > Penyedia AI] punya pilihan siap pakai untuk Qwen, DeepSeek, GPT, Gemini, dan lainnya, serta model lokal di Ollama dan LM Studio. Untuk model kecil atau lokal pilih [Inti saja], dan beri model lokal konteks paling sedikit 32.000 token.",
      "Besides Claude, [Pengaturan > AI > Penyedia AI] has presets for Qwen, DeepSeek, GPT, Gemini and others, and for local models in Ollama and LM Studio. For a small or local model choose [Inti saja], and give a local model a context of at least 32,000 tokens.",
    ],
    [
      "Sudah berlangganan Claude atau ChatGPT? [Terminal AI] di layar [Pasar] (Ctrl+`) menjalankan Claude Code, Codex, Gemini, atau Qwen dengan akun Anda itu. Bawaannya AI di sana mengirim order sendiri, dalam batas risiko. Untuk menyetujui tiap order, pilih [Saya tinjau di slip] di [Pengaturan > AI > Order dari AI di Terminal].",
      "Already subscribed to Claude or ChatGPT? The [Terminal AI] on the [Pasar] screen (Ctrl+`) runs Claude Code, Codex, Gemini or Qwen with that account. By default the AI there sends orders by itself, within your risk limits. To approve each one, choose [Saya tinjau di slip] in [Pengaturan > AI > Order dari AI di Terminal].",
    ],
  ],
};

/**
 * Covers an AI that runs in its own program and reaches the app through MCP. The first step opens
 * the settings section in which the buttons of the next two are found; those two are alternatives,
 * one for each program, though they are numbered like the rest. The first point separates what is
 * asked of such an AI, to wait for a yes, from what holds it for certain: simulation, the risk
 * limits and [Jeda order AI]. A point of kendaliAi names the same three, so the two passages have
 * to change together. A search for "codex" finds this section and ai, as both name it.
 */
export const claude: WrittenSection = {
  id: "claude",
  title: ["Memakai Claude Desktop atau Claude Code", "Using Claude Desktop or Claude Code"],
  intro: [
    "AI di luar aplikasi bisa memakai sambungan EA Zuvara lewat MCP, cara baku untuk memberi AI alat kerja. Alat, data, dan batas risikonya sama dengan di dalam aplikasi.",
    "An AI outside the app can use Zuvara's EA connection through MCP, a standard way to give an AI tools. Tools, data and risk limits are the same as inside the app.",
  ],
  steps: [
    ["Buka [Pengaturan > AI > Hubungkan ke Claude].", "Open [Pengaturan > AI > Hubungkan ke Claude]."],
    [
      "Untuk Claude Desktop, tekan [Hubungkan ke Claude Desktop], lalu tutup dan buka lagi Claude Desktop.",
      "For Claude Desktop, press [Hubungkan ke Claude Desktop], then quit Claude Desktop and open it again.",
    ],
    [
      "Untuk Claude Code, tekan [Salin perintah] dan jalankan baris itu di terminal. Perintah untuk Codex, Gemini, Cursor, dan klien MCP lain ada di [Hubungkan ke AI lain].",
      "For Claude Code, press [Salin perintah] and run that line in a terminal. What Codex, Gemini, Cursor and other MCP clients need is under [Hubungkan ke AI lain].",
    ],
    [
      "Biarkan Zuvara terbuka, lalu coba tanyakan “berapa saldo akun MT5 saya?”.",
      "Keep Zuvara open, and try asking “what is the balance of my MT5 account?”.",
    ],
  ],
  points: [
    [
      "Order yang disiapkan AI luar muncul sebagai slip di Zuvara. AI itu juga bisa mengirimnya sendiri: ia diminta menunggu persetujuan Anda di percakapannya, tetapi aplikasi tidak bisa memastikan itu. Yang pasti menahannya adalah simulasi, batas risiko, dan [Jeda order AI].",
      "An order that an outside AI prepares appears as a slip in Zuvara. That AI can also send it by itself: it is told to wait for your yes in its own conversation, but the app cannot check that. What holds it for certain is simulation, the risk limits and [Jeda order AI].",
    ],
    [
      "Setelah folder aplikasi dipindah atau diperbarui, sambungannya mungkin perlu diperbaiki. Tekan [Perbaiki] di bagian yang sama.",
      "After the app's folder was moved or updated, the connection may need repair. Press [Perbaiki] in the same section.",
    ],
  ],
};

/**
 * Gives each permission the label that the reader sees in the settings. Both halves of a pair are
 * the same because the label is not translated. The Record type makes the list complete: a
 * permission added to UiPermission fails the type check until it has a label here. The table below
 * looks its defaults up in two steps, so if PERMS_DEFAULT.order were "ask", PERMITTED["ask"] would
 * put [Tanya dulu] in that row for either language.
 */
const PERMITTED: Record<UiPermission, Both> = {
  auto: ["[Tanpa tanya]", "[Tanpa tanya]"],
  ask: ["[Tanya dulu]", "[Tanya dulu]"],
  never: ["[Tidak boleh]", "[Tidak boleh]"],
};
/**
 * The answer for the four rows whose permission is simply the reader's to choose. The rows that
 * need more than a yes, or a no, write out their own pair. All four share this one array, so it
 * must not be changed in place for the sake of a single row.
 */
const YES: Both = ["Ya", "Yes"];

/**
 * Each row has three cells to match the three headings, and its first cell must be unique, because
 * HelpTable uses it as the key. The default column is looked up for the permissions that have an
 * entry in PERMS_DEFAULT. The first row names PERMITTED.auto directly, since reading and pointing
 * are governed by the level. The last row says "Never" without brackets: it is a fixed rule, not a
 * setting with a label to pick. Only the first point uses template strings, for HOLD_S, and both
 * languages need the placeholder. The points then mark where a permission ends: it governs clicks,
 * not orders sent without one.
 */
export const kendaliAi: WrittenSection = {
  id: "kendali-ai",
  title: ["Apa yang bisa dan tidak bisa dilakukan AI di aplikasi", "What an AI can and cannot do in the app"],
  intro: [
    "AI Chat, AI di Terminal, dan AI luar bisa melihat jendela Zuvara, menunjuk, dan mengklik. Di [Pengaturan > AI > Kendali aplikasi oleh AI] Anda memilih untuk masing-masing: [Mati], [Lihat saja], [Tunjukkan], atau [Kerjakan] (bawaan). Di tingkat terakhir itu, tiap jenis tindakan punya izinnya sendiri.",
    "AI Chat, the AI in the Terminal and outside AIs can see Zuvara's window, point and click. In [Pengaturan > AI > Kendali aplikasi oleh AI] you choose for each: [Mati], [Lihat saja], [Tunjukkan] or [Kerjakan] (the default). At that last level, each kind of action has a permission of its own.",
  ],
  table: {
    head: [
      ["Tindakan", "Action"],
      ["Bawaan", "Default"],
      ["Bisa diubah?", "Can you change it?"],
    ],
    rows: [
      [
        ["Membaca layar, menunjuk, membuka layar", "Reading the screen, pointing, opening screens"],
        PERMITTED.auto,
        ["Ya, lewat tingkatnya", "Yes, by the level"],
      ],
      [
        [
          "Mengubah chart, tampilan, watchlist, alert, dan jurnal",
          "Changing charts, looks, watchlists, alerts and the journal",
        ],
        PERMITTED[PERMS_DEFAULT.chart],
        ["Ya, per jenis", "Yes, kind by kind"],
      ],
      [["Menekan tombol order", "Pressing the order buttons"], PERMITTED[PERMS_DEFAULT.order], YES],
      [
        ["Mengurus posisi dan order pending", "Managing positions and pending orders"],
        PERMITTED[PERMS_DEFAULT.position],
        YES,
      ],
      [["Mengubah batas risiko", "Changing the risk limits"], PERMITTED[PERMS_DEFAULT.risk], YES],
      [["Mengetik di Terminal", "Typing into the Terminal"], PERMITTED[PERMS_DEFAULT.terminalInput], YES],
      [
        [
          "Mode LIVE, one-click, akun, API key, pengaturan AI, kotak pesan AI Chat, pembaruan",
          "LIVE mode, one-click, accounts, API keys, AI settings, AI Chat's message box, updates",
        ],
        ["Tidak pernah", "Never"],
        ["Tidak", "No"],
      ],
    ],
  },
  points: [
    [
      `Selama AI bekerja, sebuah bilah di atas layar menyebut siapa dan sedang apa. Tekan Esc atau [Hentikan] untuk menghentikannya: AI Chat langsung berhenti. AI di Terminal atau aplikasi luar hanya tidak bisa mengubah atau mengklik apa pun di ZUV selama ${HOLD_S} detik. Ia tetap bisa melihat layar, membaca data, dan mengirim order, jadi hentikan juga di programnya sendiri. Pertanyaan izin juga muncul di bilah itu; F6 membawa keyboard ke sana.`,
      `While an AI works, a bar above the screen says who it is and what it is doing. Press Esc or [Hentikan] to stop it: AI Chat ends at once. An AI in the Terminal or an outside app can only change and click nothing in ZUV for ${HOLD_S} seconds. It can still see the screen, read your data and send orders, so stop it in its own program too. Questions for permission appear in that bar too; F6 takes the keyboard there.`,
    ],
    [
      "[Kembalikan] di bilah itu membatalkan perubahan AI yang namanya tertulis di sana, dalam pekerjaan terakhirnya pada chart, tampilan, gambar, watchlist, alert, jurnal, tugas terjadwal, dan pantauan; yang lebih lama tetap ada. Jika itu di akun lain, tombolnya menyebut akun itu. Order dan perubahan posisi tidak bisa dikembalikan.",
      "[Kembalikan] in that bar undoes what the AI named there changed in its latest work: chart, looks, drawings, watchlists, alerts, journal, scheduled tasks and watches. What is older stays. Where that was on another account, the button names it. Orders and changes to positions cannot be put back.",
    ],
    [
      "AI menunggu selama Anda mengklik atau mengetik. Anda juga bisa membatasi langkahnya per menit dan per sesi; awalnya tanpa batas.",
      "The AI waits while you click or type. You can also limit its steps per minute and per session; at first there is no limit.",
    ],
    [
      "Order dari klik AI dihitung sebagai order AI: diperiksa batas risiko, ditahan [Tombol darurat], dan tercatat di [Aktivitas AI] dan rapor harian.",
      "An order from an AI's click counts as the AI's order: the risk limits check it, the [Tombol darurat] holds it, and it is recorded in [Aktivitas AI] and the daily report.",
    ],
    [
      "Izin order dan posisi di sini hanya mengatur klik di jendela. Supaya AI di Terminal juga tidak mengirim, pilih [Saya tinjau di slip] di [Order dari AI di Terminal]. AI luar yang tersambung selalu bisa mengirim: yang menahannya simulasi, batas risiko, dan [Jeda order AI].",
      "The order and position permissions here govern clicks in the window only. To keep the AI in the Terminal from sending too, choose [Saya tinjau di slip] under [Order dari AI di Terminal]. An outside AI that is connected can always send: what holds it is simulation, the risk limits and [Jeda order AI].",
    ],
    [
      "Izin mengetik di Terminal juga tidak menahan tugas terjadwal: AI bisa membuatnya, dan pada waktunya tugas itu diketik untuk AI di Terminal. Semua tugas terlihat di [Otomasi]. AI Chat menanyakan tiap tugas itu kepada Anda dulu, kecuali izin ini [Tanpa tanya].",
      "Nor does the permission to type into the Terminal hold scheduled tasks: an AI can make one, and at its time it is typed for the AI in the Terminal. [Otomasi] shows every task. AI Chat asks you about each of them first, unless this permission is [Tanpa tanya].",
    ],
  ],
};
