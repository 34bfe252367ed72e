export const team = {
  // Team screen: intro card, header, case list and the 30-day box
  "Membatalkan semua peluang yang masih berjalan. Order tertunda yang dipasang tim ikut dibatalkan; posisi yang sudah terbuka tidak ditutup.":
    "Cancels all running cases. Pending orders placed by the team are cancelled too; open positions are not closed.",
  "{a} dari {b} peluang": "{a} of {b} cases",
  "{a} dari {b} panggilan alat": "{a} of {b} tool calls",
  "Lihat di Otomasi": "See in Automations",
  "30 hari terakhir": "Last 30 days",
  "Order mungkin sudah terkirim": "Order may have been sent",
  "Akun real: simulasi": "Real account: simulation",
  "Akun real: tim belum Anda izinkan mengirim order di akun ini. Atur di Pengaturan > AI.":
    "Real account: you have not allowed the team to send orders on this account. Set this in Settings > AI.",
  "Akun real: peluang berjalan sebagai simulasi, tanpa order, sampai Anda mengizinkan tim mengirim order di akun ini di Pengaturan > AI.":
    "Real account: cases run as simulations, without orders, until you allow the team to send orders on this account in Settings > AI.",
  "Analis menulis rencana, manajer risiko bisa menolaknya.":
    "The analyst writes a plan, the risk manager can reject it.",
  "Batalkan {n} peluang?": "Cancel {n} case{+s}?",
  "Beberapa AI dengan tugas terpisah mengerjakan satu peluang dari analisa sampai review, dan Anda melihat tiap langkahnya.":
    "Several AIs with separate tasks work on one case from analysis to review, and you see every step.",
  Berjalan: "Running",
  "Coba dalam simulasi": "Try it in simulation",
  "Daftar peluang": "Cases",
  "Hasil dari {n} peluang yang sudah tutup.": "Results of {n} closed case{+s}.",
  "Tidak ikut dihitung, untung atau rugi: {n} peluang yang diambil alih dari tim.":
    "Not counted, whether won or lost: {n} case{+s} taken over from the team.",
  "Batalkan peluang berjalan": "Cancel running cases",
  "Hubungkan EA dulu untuk memulai.": "Connect the EA first to start.",
  "Order dikirim aplikasi, persis sesuai rencana yang disetujui.":
    "The app sends the order, exactly as the approved plan says.",
  "Order dikirim": "Order sent",
  "Order, ditolak, atau tidak ada setup: Anda selalu tahu kenapa.":
    "An order, a rejection, or no setup: you always know why.",
  "Peluang baru": "New case",
  Peluang: "Cases",
  "Peluang{@findings}": "Opportunities",
  "Penolakan itu dijaga aplikasi: tidak ada order tanpa persetujuan risiko.":
    "The app enforces that rejection: no order without risk approval.",
  "Penolakan risiko dinilai reviewer setelah peluang selesai.":
    "The reviewer grades risk rejections after the case is done.",
  "Pilih peluang di kiri.": "Choose a case on the left.",
  "Reviewer menilai {a} dari {b} penolakan risiko tepat.": "The reviewer found {a} of {b} risk rejections right.",
  "Selalu dengan SL. Batas risiko Anda di Pengaturan tetap berlaku di atasnya.":
    "Always with an SL. Your risk limits in Settings still apply on top.",
  "Simulasi tidak mengirim order apa pun.": "A simulation sends no orders at all.",
  "Tiap peluang berakhir dengan satu kalimat hasil.": "Every case ends with one sentence on its outcome.",
  "Tim memakai Claude Code yang terpasang di komputer ini, dengan penyedia AI pilihan Anda. Penyedia, model, dan mode diatur di Pengaturan > AI.":
    "The team uses the Claude Code installed on this computer, with the AI provider of your choice. Set the provider, models and mode in Settings > AI.",

  // Tags in the case list
  "Analis bekerja": "Analyst working",
  "Anda ambil alih": "You took over",
  "Diambil alih {ai}": "Taken over by {ai}",
  "Ditolak risiko": "Risk rejected it",
  "SL belum sesuai rencana": "SL not as planned yet",
  "Order belum bisa dibatalkan": "Order not cancelled yet",
  "Harga tidak sampai": "Price never got there",
  "Order tidak dikirim": "Order not sent",
  "Mengirim order": "Sending order",
  "Menunggu Eksekusi Anda": "Waiting for your Execute",
  Mulai: "Starting",
  "Penentang memeriksa": "Challenger checking",
  "Posisi dijaga": "Position guarded",
  "Reviewer menulis": "Reviewer writing",
  "Risiko meninjau": "Risk reviewing",
  "Selesai, {r}R": "Done, {r}R",
  "Simulasi selesai": "Simulation done",
  "Tidak ada setup": "No setup",

  // Case header: origin of the request, request line and actions
  "Lihat semua": "See all",
  "Alert terpicu": "Alert fired",
  "Dari Pantau": "From Watcher",
  "Batalkan peluang": "Cancel case",
  "Berjalan {time}": "Running for {time}",
  "Eksekusi (simulasi)": "Execute (simulation)",
  Eksekusi: "Execute",
  "Lihat sesi": "See sessions",
  "Permintaan Anda": "Your request",
  "Permintaan lewat AI": "Request through an AI",
  simulasi: "simulation",

  // Case status sentence
  "Analis sedang membaca pasar {symbol}.": "The analyst is reading the {symbol} market.",
  "Disetujui: {order}. Belum dikirim: menunggu MT5 terhubung.":
    "Approved: {order}. Not sent yet: waiting for MT5 to connect.",
  "Disetujui: {order}. Aplikasi mengirim order.": "Approved: {order}. The app is sending the order.",
  "Disetujui: {order}. Menunggu Eksekusi Anda.": "Approved: {order}. Waiting for you to press Execute.",
  "Ditolak risiko: {why}": "Rejected on risk: {why}",
  "Gagal: {why} Tidak ada order yang dikirim.": "Failed: {why} No order was sent.",
  "Manajer risiko menimbang rencana.": "The risk manager is weighing the plan.",
  "Penentang mencari kelemahan rencana.": "The challenger is looking for weaknesses in the plan.",
  "Posisi {order} ditutup. Hasil {profit}{r}.": "Position {order} closed. Result {profit}{r}.",
  "Posisi {order} ditutup.": "Position {order} closed.",
  "Posisi {order} ditutup. Hasilnya sedang dibaca.": "Position {order} closed. Its result is being read.",
  "Simulasi: {order} akan dikirim. Tidak ada order sungguhan.": "Simulation: {order} would be sent. No real order.",
  "Tidak ada setup: {why}": "No setup: {why}",
  "batal sendiri {time}": "cancels itself {time}",
  "{order} di {price} terpasang. Menunggu harga.": "{order} placed at {price}. Waiting for the price.",
  "{order} terbuka di {price}. SL {sl}, TP {tp}.": "{order} open at {price}. SL {sl}, TP {tp}.",
  "MT5 terputus saat Anda menekan tombol itu. Tekan lagi kalau masih mau.":
    "MT5 was away when you pressed that button. Press it again if you still want to.",

  // Relay of roles
  "Dikerjakan aplikasi, bukan AI": "Done by the app, not by AI",
  Dilewati: "Skipped",
  Menolak: "Rejected",
  "Menunggu Anda": "Waiting for you",
  "Mulai saat terisi": "Starts once filled",
  "Order menunggu harga": "Order waiting for price",
  "Order {ticket}": "Order {ticket}",
  "Posisi tutup": "Position closed",
  "Rencana {side}{type}": "Plan: {side}{type}",
  "Sedang bekerja": "Working",
  "Setelah analis": "After the analyst",
  "Setelah disetujui": "Once approved",
  "Setelah rencana": "After the plan",
  "Setelah selesai": "After it is done",
  Setuju: "Approved",
  "Setuju, lot dikecilkan": "Approved, lot reduced",
  "Simulasi, tidak dikirim": "Simulation, not sent",
  "Tidak dipakai": "Not used",
  "Tidak selesai": "Not finished",
  "Ulasan ditulis": "Review written",
  "Urutan peran": "Order of the roles",
  otomatis: "automatic",
  "{n} keberatan": "{n} objection{+s}",

  // Case timeline
  Anda: "You",
  "Lot total {lot}, dibagi {split}": "Total lot {lot}, split into {split}",
  "Berita besar dekat": "High-impact news is near",
  "Harga dekat stop": "Price near the stop",
  "Penjaga AI diminta menilai": "The guard AI was asked to judge",
  "Stop dirapatkan ke {sl}": "Stop tightened to {sl}",
  "Posisi ditutup penjaga": "Position closed by the guard",
  "Posisi ditahan": "Position held",
  "Keputusan AI": "AI decision",
  "SL dan aturan di EA tetap menjaga": "The SL and the rules in the EA keep guarding",
  "SL ke entry di +{x}": "SL to entry at +{x}",
  "{distance} di belakang harga": "{distance} behind the price",
  "Break-even dan trailing stop hanya berjalan selama MT5 terbuka.":
    "Break-even and trailing stop work only while MT5 is open.",
  "SL tetap menjaga": "The SL keeps guarding",
  "Berlaku {n} menit": "Valid for {n} minute{+s}",
  DISETUJUI: "APPROVED",
  "DISETUJUI, LOT DIKECILKAN": "APPROVED, LOT REDUCED",
  DITOLAK: "REJECTED",
  "Dikirim aplikasi sesuai rencana yang disetujui, tetapi terisi di {price}, di luar rentang entry: {order}, SL {sl}, TP {tp}.":
    "Sent by the app as the approved plan says, but filled at {price}, outside its entry range: {order}, SL {sl}, TP {tp}.",
  "Dikirim aplikasi persis sesuai rencana yang disetujui: {order}, SL {sl}, TP {tp}.":
    "Sent by the app exactly as the approved plan says: {order}, SL {sl}, TP {tp}.",
  "Dikirim aplikasi sesuai rencana yang disetujui, tetapi lotnya turun dari {was}: {order}, SL {sl}, TP {tp}.":
    "Sent by the app as the approved plan says, but with the lot down from {was}: {order}, SL {sl}, TP {tp}.",
  "Dari rencana yang disetujui hanya {m} dari {n} order yang terkirim: {order}, SL {sl}.":
    "Of the approved plan only {m} of {n} orders went out: {order}, SL {sl}.",
  "MT5 terputus": "MT5 disconnected",
  "Entry terisi di {price}.": "Entry filled at {price}.",
  "{lot} dari {of} lot terisi di {price}.": "{lot} of {of} lots filled at {price}.",
  "Keparahan rendah": "Low severity",
  "Keparahan sedang": "Medium severity",
  "Keparahan tinggi": "High severity",
  "Keyakinan rendah": "Low confidence",
  "Keyakinan sedang": "Medium confidence",
  "Keyakinan tinggi": "High confidence",
  "Otomatis, tanpa AI": "Automatic, without AI",
  "Pelajaran: {text}": "Lesson: {text}",
  "Posisi ditutup. Hasil {profit}{r}.": "Position closed. Result {profit}{r}.",
  "Posisi ditutup.": "Position closed.",
  Risiko: "Risk",
  "SL ikut di order": "SL goes with the order",
  "Simulasi: order {lot} lot akan dikirim di sini. Tidak ada yang dikirim ke broker.":
    "Simulation: an order of {lot} lot would be sent here. Nothing is sent to the broker.",
  "Tidak ada keberatan.": "No objections.",
  "Tidak menghentikan peluang": "Does not stop the case",

  // Case side panel: locked plan, risk checks, AI usage, grades and the open position
  "Per target": "Per target",
  "Hasil belum terbaca": "Result not read yet",
  "masuk {price}": "entered at {price}",
  "terbuka {n} jam": "open for {n} hour{+s}",
  "terbuka {n} menit": "open for {n} minute{+s}",
  Alasan: "Reasons",
  "Aplikasi hanya mengirim persis isi ini. Batas risiko Anda tetap berlaku di atasnya.":
    "The app sends exactly this and nothing else. Your risk limits still apply on top.",
  Berlaku: "Valid",
  "Dihitung aplikasi. Tanda silang menolak rencana; tanda segitiga ditimbang manajer risiko.":
    "Worked out by the app. A cross rejects the plan; a triangle is for the risk manager to weigh.",
  "Hitungan risiko": "Risk checks",
  Lolos: "Passed",
  Peringatan: "Warning",
  Keliru: "Wrong",
  "Memakai kuota langganan Claude Anda.": "Uses your Claude subscription's quota.",
  "Dijawab oleh {name}. Bila berbayar, layanan itu menagihnya lewat API key Anda.":
    "Answered by {name}. If it charges, it bills this to your API key.",
  "Pemakaian AI": "AI usage",
  Penilaian: "Verdict",
  Peran: "Role",
  "Rencana terkunci": "Locked plan",
  Sebagian: "Partly",
  "Setara {usd} USD menurut harga API.": "About {usd} USD at API prices.",
  "Simbol, arah": "Symbol, side",
  Tepat: "Right",
  "{n} token": "{n} token{+s}",

  // Team report (last 30 days)
  "Rapor tim": "Team report",
  "Rapor tim, 30 hari terakhir": "Team report, last 30 days",
  "Belum ada peluang dalam 30 hari terakhir.": "No cases in the last 30 days.",
  "{cases} peluang: {executed} mengirim order, {vetoed} ditolak manajer risiko.":
    "{cases} case{+s}: {executed} sent an order, {vetoed} rejected by the risk manager.",
  "{n} peluang sudah tutup, {wins} untung, hasil {r}R.": "{n} closed case{+s}, {wins} in profit, result {r}R.",
  Token: "Tokens",
  Bekerja: "Worked on",
  "Penilaian reviewer": "The reviewer's verdicts",
  "{n} peluang": "{n} case{+s}",
  "penilai, tidak dinilai": "grades others, is not graded",
  "belum dinilai": "not graded yet",
  "{a} tepat, {b} sebagian, {c} keliru": "{a} right, {b} partly, {c} wrong",
  "Penilaian ditulis reviewer setelah tiap peluang selesai, dari apa yang diketahui saat keputusan diambil. Jumlah yang kecil belum membuktikan apa-apa.":
    "The reviewer writes the verdicts after each case is done, from what was known when the decision was made. Small numbers prove nothing yet.",
  "Pemakaian AI setara {usd} USD menurut harga API yang diketahui.":
    "AI usage of about {usd} USD at the API prices that are known.",

  // AI sessions of a case
  "Berhenti sebelum selesai": "Stopped before it finished",
  "setara {usd} USD": "about {usd} USD",
  "Belum ada sesi AI untuk peluang ini.": "No AI sessions for this case yet.",
  "Sesi AI peluang #{id}": "AI sessions of case #{id}",

  // New case dialog
  Terjadwal: "Scheduled",
  Jadwalkan: "Schedule",
  "Kata-kata Anda menyebut akun demo, dan akun ini real: tidak ada order yang dikirim tanpa persetujuan Anda.":
    "Your words speak of a demo account, and this one is real: no order is sent without your approval.",
  "Order {side} yang ditolak kata-kata Anda menunggu persetujuan Anda.":
    "Orders to {side} that your words speak against wait for your approval.",
  "Sesuai kata-kata Anda, AI tidak menutup posisinya. Stop loss-nya tetap.":
    "As your words say, the AI doesn't close its positions. Their stop loss stays.",
  'Permintaan ini terbaca tidak ingin order ("{said}"), jadi modenya Penasihat: tim tidak mengirim order sendiri. Untuk Otomatis, ubah permintaannya.':
    'This request reads as wanting no order ("{said}"), so its mode is Advisor: the team sends no order by itself. For Automatic, change the request.',
  "Buy limit di support terdekat bila tren H4 naik": "Buy limit at the nearest support if the H4 trend is up",
  "Cari setup sesi ini, eksekusi bila layak dengan risiko 1%":
    "Look for a setup this session, execute if it holds with 1% risk",
  "Hanya analisa, tanpa order": "Analysis only, no order",
  "Isi simbol dan permintaannya.": "Enter a symbol and the request.",
  "Mode untuk peluang ini": "Mode for this case",
  "Mulai peluang": "Start case",
  Otomatis: "Automatic",
  "Otomatis: aplikasi mengirim order setelah manajer risiko menyetujui. Batas risiko Anda tetap berlaku.":
    "Automatic: the app sends the order after the risk manager approves. Your risk limits still apply.",
  "Peluang baru (simulasi)": "New case (simulation)",
  Penasihat: "Advisor",
  "Penasihat: tim berhenti sebelum order dan Anda menekan Eksekusi.":
    "Advisor: the team stops before the order and you press Execute.",
  "Berlaku untuk peluang baru; yang sudah ada tetap pada modenya.":
    "This holds for new cases; those that exist keep their mode.",
  "Saat Anda beralih ke sini, peluang yang berjalan dan terjadwal ikut, selama ordernya belum terkirim.":
    "When you switch to it, running and scheduled cases follow, as long as their order has not been sent.",
  Permintaan: "Request",
  'Simulasi: tim bekerja penuh sampai "order ini akan dikirim". Tidak ada order sungguhan.':
    'Simulation: the team works in full up to "this order would be sent". No real order.',
  "Tulis dengan kata-kata sendiri apa yang ingin dicari tim.": "Write in your own words what the team should look for.",

  // Starting a case at a set time (WIB)
  "Tiap hari": "Every day",

  // Team section of the AI settings
  "Tim boleh kirim order": "The team may send orders",
  "Simulasi saja": "Simulation only",
  "Posisi dari {n} peluang masih dijaga tim: AI bisa merapatkan SL atau menutupnya.":
    "The team still guards the positions of {n} case{+s}: its AI can tighten their SL or close them.",
  "Order dari {n} peluang masih menunggu harga dan bisa terisi.":
    "The orders of {n} case{+s} still wait for their price and can fill.",
  "Batalkan order itu": "Cancel these orders",
  "Masa berlaku persetujuan": "Approval validity",
  "Masa berlaku persetujuan (menit)": "Approval validity (minutes)",
  "Bila order belum terkirim dalam waktu ini setelah manajer risiko setuju, rencana ditinjau ulang dulu.":
    "If the order has not been sent within this time after the risk manager approved, the plan is reviewed again first.",
  "Di mode Penasihat, peluangnya berakhir tanpa order.": "In Advisor mode the case ends without an order.",
  "Batas harian tim": "Daily limits",
  "Opsional, per akun. Setelah batas tercapai peluang baru ditolak sampai besok; peluang yang sedang berjalan tetap diselesaikan.":
    "Optional, per account. Once a limit is reached, new cases are refused until tomorrow; running cases are still finished.",
  "Peluang per hari": "Cases per day",
  "Panggilan alat per hari": "Tool calls per day",
  "AI per peran": "AI per role",
  "Batas risiko Anda (lot, rugi harian, jumlah entry) tetap berlaku di atas semua keputusan tim, di mode apa pun.":
    "Your risk limits (lot, daily loss, number of entries) still apply on top of every team decision, in every mode.",
  "Beberapa AI dengan tugas terpisah mengerjakan satu peluang. Hanya Anda yang bisa mengubah bagian ini; AI tidak punya alat untuk menyentuhnya.":
    "Several AIs with separate tasks work on one case. Only you can change this section; the AIs have no tool to touch it.",
  "Belum ada akun real yang dikenal aplikasi.": "The app knows no real accounts yet.",
  "Di akun demo tim boleh mengirim order. Di akun real, peluang berjalan sebagai simulasi sampai Anda menyalakan sakelar akun itu.":
    "On demo accounts the team may send orders. On a real account, cases run as a simulation until you turn on that account's switch.",
  "Dikerjakan aplikasi, tanpa AI": "Done by the app, without AI",
  Eksekutor: "Executor",
  Hemat: "Economy",
  "Ikut preset ({model})": "As the preset ({model})",
  "Izinkan tim mengirim order di akun {label}": "Allow the team to send orders on account {label}",
  "Kirim order di akun real": "Send orders on real accounts",
  Mode: "Mode",
  "Model untuk {role}": "Model for {role}",
  "Otomatis: aplikasi mengirim order setelah manajer risiko menyetujui.":
    "Automatic: the app sends the order after the risk manager approves.",
  "Termasuk yang posisinya masih dijaga tim. Peluang berikutnya ditolak sampai ada yang selesai.":
    "Including those whose position the team still guards. Further cases are refused until one is done.",
  "Peluang berjalan sekaligus": "Cases at once",
  "Peran penentang": "Challenger role",
  "Nama model belum tersimpan: awali dengan huruf atau angka, tanpa spasi, paling panjang 64 karakter.":
    "The model name is not saved: begin with a letter or digit, use no blanks, and at most 64 characters.",
  "Preset model": "Model preset",
  "Satu AI lagi mencari kelemahan rencana sebelum manajer risiko. Menambah waktu dan pemakaian kuota.":
    "One more AI looks for weaknesses in the plan before the risk manager. Takes more time and quota.",
  "Tim memakai Claude Code di komputer ini dengan penyedia AI pilihan Anda. Model yang lebih besar lebih teliti, lebih lambat, dan memakai kuota lebih banyak.":
    "The team uses Claude Code on this computer with the AI provider of your choice. A larger model is more thorough, slower, and uses more quota.",
  "Ya, izinkan order sungguhan": "Yes, allow real orders",

  // Alerts that open a case
  "alert terpicu": "alert fired",
  "Peluang tim tidak dibuka: {error}": "The team case was not opened: {error}",
  "Alert ini terpicu: cari setup, eksekusi bila layak": "This alert fired: look for a setup, execute if it holds",
  "Angka peluang dan tim": "Figures of the case and the team",
  "Buka peluang Tim Trading AI": "Open an AI Trading Team case",
  "Tim Trading AI tidak dimulai": "The AI Trading Team was not started",
  "Permintaan untuk tim saat alert terpicu": "Request to the team when the alert fires",
  "Apa yang harus dicari tim saat alert ini terpicu": "What the team should look for when this alert fires",

  // Team banner and rail counter of the window frame, team-plan lines on the chart
  "Tim #{id}": "Team #{id}",
  "Rencana analis, belum ada order. Lihat di layar Tim.": "The analyst's plan, no order yet. See the Team screen.",
  "Tim: {n} peluang berjalan": "Team: {n} case{+s} running",
  "Tim: {symbol}, {what}": "Team: {symbol}, {what}",
  "analis bekerja": "analyst working",
  "mengirim order": "sending order",
  "order mungkin sudah terkirim": "order may have been sent",
  "menunggu Eksekusi Anda": "waiting for your Execute",
  "menunggu entry": "waiting for entry",
  mulai: "starting",
  "penentang memeriksa": "challenger checking",
  "posisi dijaga": "position guarded",
  "reviewer menulis": "reviewer writing",
  "risiko meninjau": "risk reviewing",
  "{n} peluang berjalan": "{n} case{+s} running",

  // Risk checks of a plan
  "Jeda AI": "AI pause",
  "Sisa rugi harian": "Daily loss left",
  "Jatah entry": "Entries left",
  "Order per jam": "Orders per hour",
  "Jam trading": "Trading hours",
  "Simbol tidak diizinkan": "Symbol not allowed",
  "Ukuran lot": "Lot size",
  "Ukuran yang Anda tulis": "The size that you wrote",
  "Risiko terhadap ekuitas": "Risk against the equity",
  "Jumlah target": "Number of targets",
  "Imbal hasil target pertama": "Reward at the first target",
  "Harga terhadap rentang entry": "Price against the entry range",
  "Posisi lain di simbol ini": "Other positions on this symbol",
  "Posisi di mata uang yang sama": "Positions in the same currency",
  "Berita besar selama rencana": "Major news during the plan",

  // Symbol field
  "Cari simbol, mis. XAUUSD": "Search a symbol, e.g. XAUUSD",
  "Tidak ada simbol yang cocok di broker akun ini.": "No symbol matches at this account's broker.",
  "Simbol {symbol} tidak ada di broker akun ini. Pilih dari daftar.":
    "The symbol {symbol} does not exist at this account's broker. Choose one from the list.",
};
