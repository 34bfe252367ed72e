/*
 * Introduces the app to a first-time user and walks through installing it on a Mac, on Windows,
 * and then connecting it to MetaTrader 5. The two platform guides share sentences through
 * FIRST_START and DEMO, choosing index 0 for Indonesian and index 1 for English. Those constants
 * must stay above the guides, because the template strings read them while the module loads and a
 * later const would throw a ReferenceError. The imported account limit and EA version are used
 * only in the MetaTrader guide. Each section is exported separately, and nothing here sets the
 * order in which they are displayed.
 */
import { FIRST_SETTINGS } from "../../../shared/defaults.ts";
import { LATEST_EA_VERSION } from "../../settings/own-limits.ts";
import type { Both, WrittenSection } from "../written.ts";

/**
 * A points list is used instead of steps because these are facts to know, not actions to follow in
 * sequence. Names in curly quotes, such as “Safety” or “Risk limits”, refer to other help sections
 * by their translated titles. They are plain text, not links to an id, so renaming a title means
 * updating the mention here in each language. For instance, “Installing the ZUV EA in MetaTrader
 * 5” repeats the English title of pasangEa word for word. The first points also summarise when an
 * order can leave without a slip, so they depend on the order flow staying as described.
 */
export const mulai: WrittenSection = {
  id: "mulai",
  title: ["Apa yang dilakukan aplikasi ini", "What this app does"],
  intro: [
    "Zuvara adalah asisten trading untuk akun MetaTrader 5 (MT5) Anda. Ia membaca akun lewat EA ZUV, program kecil yang berjalan di dalam MT5, lalu menyatukan akun, posisi, chart, zona entry, kalender ekonomi, alert, jurnal, dan report di satu jendela. AI bisa bekerja di samping Anda, dengan data Anda sendiri.",
    "Zuvara is a trading assistant for your MetaTrader 5 (MT5) account. It reads the account through the ZUV EA, a small program that runs inside MT5, and brings account, positions, charts, entry zones, economic calendar, alerts, journal and reports together in one window. An AI can work beside you, with your own data.",
  ],
  points: [
    [
      "Anda mulai di mode simulasi: broker hanya memeriksa order, tidak ada yang dikirim. Selama LIVE belum Anda aktifkan sendiri, tidak ada order dari aplikasi ini yang memakai uang Anda.",
      "You start in simulation: the broker only checks an order, and nothing is sent. Until you switch LIVE on yourself, no order from this app uses your money.",
    ],
    [
      "Setiap order baru, dari Anda maupun dari AI, harus lolos batas risiko Anda: lot, simbol, rugi harian, dan lainnya.",
      "Every new order, yours or an AI's, must pass your risk limits: lot, symbol, daily loss and more.",
    ],
    [
      "Biasanya order tampil dulu di slip, ringkasan berisi harga dan risikonya, dan baru berangkat saat Anda menekan tombolnya. Tombol Sell dan Buy di chart, dan AI yang boleh mengirim sendiri, tidak menunggu slip. Daftarnya ada di bagian “Keamanan”.",
      "Normally an order first appears on a slip, a summary of its price and its risk, and leaves when you press the button there. The chart's Sell and Buy buttons, and an AI that may send by itself, do not wait for a slip. The section “Safety” lists them all.",
    ],
    [
      "Cara termudah mencoba AI: buka [AI Chat], pasang API key (caranya ada di bagian “AI Chat”), tulis “cek risiko akun saya”, lalu “siapkan buy XAUUSD dengan stop loss”. Baca slip yang muncul, lalu setujui atau batalkan. AI bisa keliru, jadi periksa angkanya.",
      "The easiest way to try an AI: open [AI Chat], enter an API key (the section “AI Chat” tells how to get one), write “check my account's risk”, then “prepare a buy on XAUUSD with a stop loss”. Read the slip that appears, then confirm or cancel. An AI can be wrong, so check its figures.",
    ],
    [
      "Alert, pantauan, dan tugas terjadwal hanya berjalan selama aplikasi terbuka dan komputer tidak tidur. Di Windows, menutup jendelanya mengakhiri aplikasi; untuk menyingkirkannya, minimalkan saja.",
      "Alerts, watches and scheduled tasks run only while the app is open and the computer is not asleep. On Windows, closing its window ends the app; to put it out of the way, minimize it instead.",
    ],
    [
      "Aplikasi berjalan di komputer Anda dan menyimpan data akun di sana. Saat Anda memakai AI, pertanyaan Anda dan data yang dibaca AI dikirim ke penyedia AI itu.",
      "The app runs on your computer and keeps the account's data there. When you use an AI, your questions and the data it reads go to that AI's provider.",
    ],
    [
      "Punya sepuluh menit? Baca “Memasang EA ZUV di MetaTrader 5”, “Simulasi dan LIVE”, “Batas risiko”, “Membuat order dan slip”, “AI Chat”, dan “Keamanan”. Sisanya bisa dicari saat dibutuhkan.",
      "Have ten minutes? Read “Installing the ZUV EA in MetaTrader 5”, “Simulation and LIVE”, “Risk limits”, “Creating an order and the slip”, “AI Chat” and “Safety”. Look up the rest when you need it.",
    ],
  ],
};

/**
 * Completes the launch step of both platform guides, so a change here alters both. It starts with
 * a capital because it is placed after a full stop and a space. "That command window" relies on
 * the sentence before it: the Terminal window on a Mac, or the one that double-clicking Zuvara.cmd
 * opens on Windows. Used after any other instruction, the phrase would point at nothing.
 */
const FIRST_START: Both = [
  "Pertama kali, aplikasi mengunduh dan menyiapkan yang dibutuhkannya selama kira-kira satu menit, lalu jendelanya terbuka. Biarkan jendela perintah itu terbuka selama Zuvara dipakai.",
  "The first time, the app downloads and prepares what it needs for about a minute, then its window opens. Leave that command window open while you use Zuvara.",
];

/**
 * Begins in lower case on purpose, since both guides insert it after a colon: "Type npm run demo
 * instead: the app opens with a made-up account, without MT5 and without money." Each half carries
 * its own full stop, so the surrounding template must not add one.
 */
const DEMO: Both = [
  "aplikasi terbuka dengan akun tiruan, tanpa MT5 dan tanpa uang.",
  "the app opens with a made-up account, without MT5 and without money.",
];

/**
 * The step with cd has to come before npm start, because npm looks for package.json from the
 * current folder. Typing "cd " and dragging the folder in makes Terminal insert the path, so the
 * reader need not know it; without the space the command and the path would run together. The
 * required Node.js version is typed here and again in pasangWindows, four strings in all, which
 * must be raised together.
 */
export const pasangMac: WrittenSection = {
  id: "pasang-mac",
  title: ["Memasang aplikasi di Mac", "Installing the app on a Mac"],
  steps: [
    [
      "Zuvara belum punya installer: ia berjalan dari foldernya. Taruh folder itu di tempat yang tetap, misalnya di folder rumah Anda.",
      "Zuvara has no installer yet: it runs from its folder. Put that folder where it can stay, such as your home folder.",
    ],
    [
      "Pasang Node.js 20.20 atau lebih baru dari nodejs.org, serta Chrome, Edge, atau Chromium. Safari saja tidak cukup.",
      "Install Node.js 20.20 or newer from nodejs.org, and Chrome, Edge or Chromium. Safari alone is not enough.",
    ],
    [
      "Buka aplikasi Terminal, ketik cd dan satu spasi, tarik folder Zuvara ke jendelanya, lalu tekan Enter.",
      "Open the Terminal app, type cd and a space, drag the Zuvara folder into its window, and press Enter.",
    ],
    [`Ketik npm start lalu tekan Enter. ${FIRST_START[0]}`, `Type npm start and press Enter. ${FIRST_START[1]}`],
    [
      `Ingin melihat-lihat dulu? Ketik npm run demo: ${DEMO[0]}`,
      `Want to look around first? Type npm run demo instead: ${DEMO[1]}`,
    ],
  ],
};

/**
 * Differs from the Mac guide in how the app is launched: Zuvara.cmd is double-clicked, so the
 * normal start needs no typed command. The demo does need one, and entering cmd in File Explorer's
 * address bar opens a command window already set to the folder being shown, which replaces the cd
 * step. That works only while the Zuvara folder is the one on display, as the step before it
 * arranges.
 */
export const pasangWindows: WrittenSection = {
  id: "pasang-windows",
  title: ["Memasang aplikasi di Windows", "Installing the app on Windows"],
  steps: [
    [
      "Zuvara belum punya installer: ia berjalan dari foldernya, tanpa hak administrator. Taruh folder itu di tempat yang tetap, misalnya di folder pengguna Anda.",
      "Zuvara has no installer yet: it runs from its folder, without administrator rights. Put that folder where it can stay, such as your user folder.",
    ],
    [
      "Pasang Node.js 20.20 atau lebih baru dari nodejs.org. Browser yang dibutuhkan, Edge atau Chrome, biasanya sudah ada.",
      "Install Node.js 20.20 or newer from nodejs.org. The browser it needs, Edge or Chrome, is usually there already.",
    ],
    [
      `Buka folder Zuvara di File Explorer, lalu klik dua kali Zuvara.cmd. ${FIRST_START[0]}`,
      `Open the Zuvara folder in File Explorer and double-click Zuvara.cmd. ${FIRST_START[1]}`,
    ],
    [
      `Ingin melihat-lihat dulu? Ketik cmd di kolom alamat File Explorer, tekan Enter, lalu ketik npm run demo: ${DEMO[0]}`,
      `Want to look around first? Type cmd into File Explorer's address bar, press Enter, and type npm run demo: ${DEMO[1]}`,
    ],
  ],
};

/**
 * The steps depend on their order: ZUV.ex5 must be in the Experts folder before Refresh can list
 * it, and MT5 refuses WebRequest calls to addresses absent from its list, so that option is set
 * before the EA starts. MT5's own menu names are written without brackets, unlike this app's
 * labels. Two kinds of version appear. The recommended one follows LATEST_EA_VERSION, while 1.27
 * is fixed text marking where the EA began to tell the account type, so it should not move with a
 * new release. The account limit comes from the default settings.
 */
export const pasangEa: WrittenSection = {
  id: "pasang-ea",
  title: ["Memasang EA ZUV di MetaTrader 5", "Installing the ZUV EA in MetaTrader 5"],
  steps: [
    [
      `Siapkan file ZUV.ex5, sebaiknya versi ${LATEST_EA_VERSION}. Tekan [Buka folder EA] di [Pengaturan > Aplikasi]. Bila salinan Anda tidak menyertakan EA, minta file itu kepada pihak yang memberi Anda Zuvara.`,
      `Get the file ZUV.ex5, ideally version ${LATEST_EA_VERSION}. Press [Buka folder EA] in [Pengaturan > Aplikasi]. If your copy comes without the EA, ask whoever gave you Zuvara for the file.`,
    ],
    [
      "Di MT5 pilih File > Open Data Folder, lalu salin ZUV.ex5 ke folder MQL5 > Experts.",
      "In MT5 choose File > Open Data Folder, and copy ZUV.ex5 into the folder MQL5 > Experts.",
    ],
    [
      "Buka Tools > Options > Experts (di MT5 lama: Expert Advisors). Centang Allow algorithmic trading dan Allow WebRequest for listed URL, tambahkan 127.0.0.1 ke daftarnya, lalu tekan OK. Langkah ini yang paling sering terlewat.",
      "Open Tools > Options > Experts (in older MT5: Expert Advisors). Tick Allow algorithmic trading and Allow WebRequest for listed URL, add 127.0.0.1 to the list, and press OK. This is the step that is missed most often.",
    ],
    [
      "Di Navigator, klik kanan Expert Advisors dan pilih Refresh. Tarik ZUV ke chart mana saja, biarkan isiannya apa adanya, lalu tekan OK.",
      "In the Navigator, right-click Expert Advisors and choose Refresh. Drag ZUV onto any chart, leave its inputs as they are, and press OK.",
    ],
    [
      "Nyalakan tombol Algo Trading di toolbar MT5. Status di bilah atas Zuvara berubah dari “Disconnected” menjadi “Connected”, dan aplikasi langsung siap dipakai.",
      "Switch on the Algo Trading button in MT5's toolbar. The status in Zuvara's top bar turns from “Disconnected” to “Connected”, and the app is ready at once.",
    ],
    [
      `Untuk akun lain, ulangi di MT5 milik akun itu. Sampai ${FIRST_SETTINGS.maxAccounts} akun bisa terhubung sekaligus.`,
      `For another account, do the same in that account's MT5. Up to ${FIRST_SETTINGS.maxAccounts} accounts can be connected at once.`,
    ],
  ],
  points: [
    [
      "Zuvara dibuat untuk akun hedging. Di akun netting ia tidak mengirim order baru, tetapi tetap bisa membaca, mengubah SL dan TP, dan menutup posisi. EA yang lebih lama dari 1.27 tidak memberi tahu jenis akunnya: sebelum order yang terisi menunjukkannya, slip memperingatkan bahwa order bisa mengubah posisi yang ada, dan klik tanpa slip membuka slip itu dulu.",
      "Zuvara is made for hedging accounts. On a netting account it sends no new orders, but it can still read, change SL and TP, and close positions. An EA older than 1.27 doesn't tell which kind the account is: until orders that filled have shown it, the slip warns that an order may change what is open, and a click without a slip opens that slip first.",
    ],
  ],
  note: [
    "Buka tab Calendar di Toolbox MT5 satu kali, supaya MT5 mengunduh data kalender ekonomi.",
    "Open the Calendar tab in MT5's Toolbox once, so that MT5 downloads the economic calendar.",
  ],
};
