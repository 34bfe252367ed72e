/**
 * Maps Indonesian interface text to English for the watch board, its cards, the editor and the
 * related AI settings. Each key is the whole Indonesian sentence, so rewording one, even its
 * punctuation, makes a different key. Names in braces, such as {time} or {max}, are spelled the
 * same on both sides, though their order may differ, because they mark where values go. Markers
 * such as {+s} and {+ies} stand only in the English, where a noun's ending depends on a count:
 * "{n} entr{+ies} today" leaves the stem "entr" for "entry" or "entries". Decimals change too,
 * from 0,01 to 0.01.
 */
export const watch = {
  // Watch board: columns, empty states, footer and action messages
  "Batas pemakaian AI tercapai pukul {time}": "The AI's usage limit reached at {time}",
  "Batas {n} pantauan tercapai": "The limit of {n} watches is reached",
  "Belum ada pantauan": "No watches yet",
  "Belum ada pantauan. Buat satu di sebelah kanan.": "No watches yet. Create one on the right.",
  "Belum ada peluang. Yang ditemukan AI muncul di sini, lengkap dengan apa yang dilakukan aplikasi.":
    "No opportunities yet. What the AI finds appears here, along with what the app did about it.",
  "Berjalan selama ZUV terbuka dan akun tersambung, dalam batas risiko Anda.":
    "Runs while ZUV is open and the account is connected, within your risk limits.",
  "Memakai Claude Code Anda; paling banyak {n} putaran bersamaan (atur di Pengaturan). Sampai {max} pantauan.":
    "Uses your Claude Code; at most {n} rounds at once (set this in Settings). Up to {max} watches.",
  "Mode simulasi (DRY_RUN): peluang dihitung dan diperiksa, tetapi order tidak dikirim.":
    "Simulation mode (DRY_RUN): opportunities are sized and checked, but no order is sent.",
  "Order {ticket} dibatalkan.": "Order {ticket} cancelled.",
  "Mode simulasi: pembatalan order {ticket} divalidasi broker, tidak dikirim.":
    "Simulation mode: the broker validated the cancelling of order {ticket}; it was not sent.",
  "Pantauan ini mati: AI hanya menganalisa. Tidak ada yang dikirim, diserahkan ke Tim, diubah, atau ditutup.":
    "This watch is off: the AI only analyses. Nothing is sent, handed to the Team, changed or closed.",
  "Mungkin sudah terkirim. Periksa di MT5.": "May have been sent. Check in MT5.",
  "Belum dikirim: menunggu MT5 terhubung. Bila pantauannya dimatikan, order ini tidak dikirim.":
    "Not sent yet: waiting for MT5 to connect. If its watch is turned off, this order isn't sent.",
  Pantau: "Watcher",
  "Pantauan baru": "New watch",
  "Pantauan berhenti memanggil AI dan mencoba lagi pukul {time}. Order dan posisi yang sudah ada tetap memakai stop loss dan take profit-nya; order bersyarat dan alert tetap berjalan karena tidak memakai AI.":
    "Watches have stopped calling the AI and try again at {time}. Orders and positions already there keep their stop loss and take profit; conditional orders and alerts keep running because they use no AI.",
  "Tentukan simbol, seberapa sering, dan apa yang dicari. AI menganalisa pada jam yang Anda atur dan aplikasi mengirim ordernya dalam batas risiko Anda.":
    "Set the symbols, how often to check, and what to look for. The AI analyzes at the hours you set, and the app sends the orders within your risk limits.",
  "hari ini {n} entry": "{n} entr{+ies} today",
  "{n} dari {max}": "{n} of {max}",
  "{n} menunggu keputusan Anda": "{n} waiting for your decision",

  // Watch card
  "AI sedang menganalisa": "AI is analyzing",
  "Akun ini LIVE. Pantauan ini mengirim order sungguhan tanpa bertanya, dalam batas risiko Anda. Nyalakan?":
    "This account is LIVE. This watch sends real orders without asking, within your risk limits. Turn it on?",
  "AI mengubah pantauan ini sejak terakhir Anda simpan atau nyalakan:":
    "An AI has changed this watch since you last saved it or turned it on:",
  "AI yang menulis pantauan ini:": "An AI wrote this watch:",
  "Nyalakan pantauan ini?": "Turn this watch on?",
  "Dengan entry otomatis, putarannya dilewati.": "With automatic entry, its rounds are skipped.",
  "Sebelumnya: {was}": "Before: {was}",
  "diubah AI": "changed by AI",
  "Anda batasi {n} sehari": "at most {n} a day",
  "Berhenti sementara, dicoba lagi {time}": "On hold, trying again {time}",
  "AI tidak bisa bekerja sejak {time}. {why}": "The AI hasn't been able to work since {time}. {why}",
  "Berikutnya {time}": "Next {time}",
  "Bertanya dulu sebelum entry": "Asks before an entry",
  "sesudahnya AI mengurusnya sendiri": "then looks after it by itself",
  "Catatan AI dari putaran {time}": "AI note from the {time} round",
  "Dibuat AI dan belum Anda nyalakan.": "Made by an AI and not turned on by you yet.",
  "Entry otomatis": "Automatic entry",
  "Hapus pantauan ini, beserta peluang dan pemeriksaannya?": "Delete this watch, with its opportunities and checks?",
  "{n} order atau posisinya tetap di broker. Order yang menunggu tetap dibatalkan bila setup-nya gugur.":
    "{n} order{+s} or position{+s} of it will stay at the broker. A waiting order is still cancelled once its setup is void.",
  "{n} order sedang dikirim dan masih bisa terbuka.": "{n} order{+s} on the way to the broker may still open.",
  "Tim terus mengurus order dan posisi dari {n} peluangnya.":
    "The team keeps looking after the orders and positions of {n} case{+s} from this watch.",
  "Hari ini: AI dipanggil {a} kali, {s} putaran dilewati": "Today: {a} AI call{+s}, {s} skipped",
  "Jadwalnya tidak punya jam lagi": "Its schedule has no hours left",
  "Mati.": "Off.",
  "Mati. Order dan posisinya tetap di broker dengan SL dan TP-nya, tetapi tidak ditinjau lagi.":
    "Off. Its orders and positions stay at the broker with their SL and TP, but are no longer reviewed.",
  "Mati. Order dan posisinya tetap di broker tanpa SL dan TP, sampai Anda menutupnya.":
    "Off. Its orders and positions stay at the broker without SL and TP until you close them.",
  "Menunggu keputusan Anda atas {n} peluang": "Opportunities waiting for your decision: {n}",
  "Nyalakan pantauan {name}": "Turn on watch {name}",
  Nyalakan: "Turn on",
  "Satu putaran sekarang, di luar jadwal": "One round now, outside the schedule",
  "hari ini {n}": "{n} today",
  "lot tetap {lot}": "fixed lot {lot}",
  "risiko {p}% ekuitas per entry": "risk {p}% of equity per entry",
  "tanpa batas entry sehari": "no limit on entries a day",
  "tanpa batas peluang sehari": "no limit on findings a day",
  "{n} order dari aturan lama masih di broker dan bisa terisi. Batalkan di kartunya, di Peluang, bila tidak lagi Anda inginkan.":
    "{n} order{+s} from the old rule can still fill at the broker. Cancel on the card, under Opportunities, what you no longer want.",
  "{n} order Tim dari aturan lama masih bisa terisi. Batalkan di Tim bila tidak lagi Anda inginkan.":
    "{n} order{+s} of the team from the old rule can still fill. Cancel in Team what you no longer want.",
  "{n} peluang dari aturan lama masih menunggu keputusan Anda.":
    "Found by the old rule and still waiting for your decision: {n} opportunit{+ies}.",
  "{n} order atau posisi terbuka": "{n} open order{+s} or position{+s}",
  "Serahkan ke Tim": "Hand to the team",
  "dikirim {max} (batas lot akun)": "{max} is sent (the account's lot limit)",
  "tanpa SL/TP": "no SL/TP",

  // What the AI is told: results of earlier entries, corrections and the brief
  "Yang diberitahukan ke AI": "What the AI is told",
  "Hasil entry sebelumnya": "Results of earlier entries",
  "Beri tahu AI hasil entry sebelumnya": "Tell the AI the results of earlier entries",
  "Belum ada entry yang selesai.": "No finished entries yet.",
  "tidak terisi": "not filled",
  ditutup: "closed",
  "{n} entry terakhir: {w} untung, {l} rugi, {u} tidak terisi. Bersih {r}.":
    "Last {n} entr{+ies}: {w} in profit, {l} in loss, {u} not filled. Net {r}.",
  "Koreksi Anda": "Your corrections",
  "Belum ada. Nilai sebuah peluang sebagai Buruk untuk menambahkannya.":
    "None yet. Rate an opportunity as a Bad call to add one.",
  "Koreksi Anda tidak ingin order otomatis, jadi tidak ada order yang dikirim tanpa persetujuan Anda.":
    "Your corrections say no automatic orders, so none is sent without your approval.",
  'Kata-kata Anda tentang ukuran tidak terbaca sebagai angka, jadi order otomatisnya menunggu persetujuan Anda. Tulis misalnya "0,01 lot" atau "risiko 0,5%".':
    'Your words about size can\'t be read as a figure, so automatic orders wait for your approval. Write, for example, "0.01 lot" or "0.5% risk".',
  "Ukurannya bisa lebih besar dari yang Anda tulis, jadi order otomatisnya menunggu persetujuan Anda.":
    "The size may be larger than you wrote, so automatic orders wait for your approval.",
  "Order otomatis yang lebih besar dari ukuran yang Anda tulis menunggu persetujuan Anda.":
    "Automatic orders that are larger than you wrote wait for your approval.",
  "Hapus koreksi ini": "Delete this correction",
  "Tambah koreksi": "Add correction",
  "Lihat brief lengkap": "See the full brief",
  "Brief untuk AI: {name}": "Brief for the AI: {name}",
  "Teks persis yang diterima AI bila putaran dimulai sekarang. Aplikasi menulisnya dalam bahasa Inggris; kata-kata Anda disalin apa adanya.":
    "The exact text the AI would get if a round started now. The app writes it in English; your own words are copied as they are.",
  "Pantauan ini sudah punya {n} koreksi. Hapus satu dulu di kartunya.":
    "This watch already has {n} corrections. Remove one on its card first.",

  // Finding cards and their history
  "Batalkan order": "Cancel order",
  "Berlaku sampai {time}": "Valid until {time}",
  "Berlaku sampai {time}, atau gugur bila harga melewati {level}":
    "Valid until {time}, or void once the price passes {level}",
  "Dilewati {time}": "Skipped {time}",
  "Ditemukan {time} oleh pantauan {name}": "Found {time} by watch {name}",
  "Ditemukan {time}": "Found {time}",
  "Ditemukan dengan aturan lama: pantauannya sudah diubah sesudah itu.":
    "Found by the old rule: its watch has been changed since.",
  "Entry ({kind})": "Entry ({kind})",
  Entry: "Entry",
  "Gugur {time}: masa berlakunya habis": "Void {time}: its validity ran out",
  "Harga order diubah di luar pantauan ini. AI-nya tidak lagi memindahkan atau membatalkannya.":
    "The order's price was changed outside this watch. Its AI no longer moves or cancels it.",
  "Lihat di chart": "See on the chart",
  "Risiko banding hasil": "Risk to reward",
  "SL diubah di luar pantauan ini. AI-nya tidak lagi memindahkannya.":
    "The SL was changed outside this watch. Its AI no longer moves it.",
  "Stop loss": "Stop loss",
  "Take profit": "Take profit",
  "Tiket {ticket}": "Ticket {ticket}",
  "harga pasar": "market price",
  "harga pasar, ditemukan di {price}": "market price, found at {price}",
  "Tim masih bekerja": "the team is still at work",
  "ordernya menunggu harga": "its order waits for the price",
  "posisinya terbuka": "its position is open",
  "posisinya sudah ditutup": "its position has closed",
  selesai: "done",
  "Diserahkan ke Tim {time}, peluang #{id}: {what}": "Handed to the team {time}, case #{id}: {what}",
  "Lihat di Tim": "See in Team",
  "Take profit kena": "Take profit hit",
  "Stop loss kena": "Stop loss hit",
  "Tidak terisi": "Never filled",
  "Ditutup sebelum SL atau TP": "Closed before stop or target",
  "Terisi {time} di {price}.": "Filled {time} at {price}.",
  "{what} pukul {time}": "{what} at {time}",
  "Keluar di {price}.": "Out at {price}.",
  "Lot {lot}; rugi di stop loss {money} ({pct}% ekuitas).": "Lot {lot}; loss at the stop {money} ({pct}% of equity).",
  "Lot {lot}; risiko saat entry {money} ({pct}% ekuitas).": "Lot {lot}; risk at entry {money} ({pct}% of equity).",

  // Rating a finding and correcting the AI
  "Melawan tren besar": "Against the larger trend",
  "Jangan entry melawan arah D1 dan H4, walaupun timeframe kecil sudah berbalik.":
    "Do not enter against the direction of D1 and H4, even when the small timeframes have turned.",
  "Entry terlalu cepat": "Entry too early",
  "Tunggu satu candle menutup di dalam zona dan menolaknya sebelum memasang order.":
    "Wait for a candle to close inside the zone and reject it before placing an order.",
  "Stop terlalu sempit": "Stop too tight",
  "Letakkan stop loss di luar swing terakhir ditambah satu ATR timeframe utama, jangan tepat di tepinya.":
    "Put the stop loss beyond the last swing plus one ATR of the main timeframe, not right at its edge.",
  "Target terlalu jauh": "Target too far",
  "Pakai level lawan terdekat sebagai take profit; lewati entry bila hasilnya di bawah 1 : 1,5.":
    "Use the nearest opposing level as take profit; skip the entry when that gives less than 1 : 1.5.",
  "Waktunya salah": "Wrong time",
  "Jangan entry baru 30 menit sebelum dan sesudah berita berdampak tinggi.":
    "No new entries from 30 minutes before to 30 minutes after high-impact news.",
  "Apa yang salah?": "What was wrong?",
  "Aturan yang diikuti AI mulai putaran berikutnya": "A rule that the AI follows from the next round on",
  "Tulis dengan kata-kata Anda sendiri, misalnya: jangan buy saat H4 masih turun.":
    "Write it in your own words, for example: do not buy while H4 is still falling.",
  "Simpan sebagai": "Save as",
  "Jadikan aturan untuk pantauan ini": "Make it a rule for this watch",
  "Hanya tandai peluang ini sebagai keputusan buruk": "Only mark this case as a bad call",
  "Simpan koreksi": "Save correction",
  "Hapus penilaian": "Delete rating",
  "Berlaku mulai putaran berikutnya. Order yang sudah terpasang tidak diubah.":
    "Applies from the next round on. Orders already placed are not changed.",
  "Anda menilai ini keputusan bagus.": "You rated this a good call.",
  "Anda menilai ini keputusan buruk.": "You rated this a bad call.",
  "Keputusan AI ini bagus?": "Was this a good call?",
  Bagus: "Good call",
  Buruk: "Bad call",
  "Peluang ini sudah tidak ada.": "This case no longer exists.",

  // Send-order dialog of a finding that waits
  "Kirim order {side} {symbol}?": "Send the {side} {symbol} order?",

  // Today's rounds
  "AI memeriksa": "AI checked",
  "Belum ada putaran hari ini.": "No rounds today yet.",
  "Dilewati tanpa AI": "Skipped without AI",
  "Peluang ditemukan": "Opportunity found",
  "Pemeriksaan hari ini": "Checks today",
  "Posisi diurus": "Positions looked after",
  "tiap baris satu putaran": "each line is one round",
  "{model}, {s} detik": "{model}, {s} second{+s}",
  "{n} kali memanggil AI": "{n} AI call{+s}",
  "{tok} token, {cost}": "{tok} tokens, {cost}",
  "Mengikuti koreksi Anda": "Follows your corrections",
  Input: "Input",
  Output: "Output",
  "Cache ditulis": "Cache written",
  "Cache dibaca": "Cache read",
  "Panggilan tool": "Tool calls",
  "Rincian per jenis token belum dicatat untuk putaran ini.":
    "The details per kind of token were not recorded for this round.",
  "{n} token dihitung (cache yang dibaca tidak ikut), {cost} menurut harga API. Yang terpakai kuota langganan Claude Anda; ini bukan tagihan.":
    "{n} tokens counted (without those read from the cache), {cost} at API prices. What it uses is your Claude subscription's quota; this is not a bill.",

  // Watch editor: symbols, brief, model and cost
  "+ Tambah": "+ Add",
  "Akun LIVE: order sungguhan": "LIVE account: real orders",
  "Hapus {symbol}": "Delete {symbol}",
  "Lewati putaran bila pasar nyaris tidak bergerak": "Skip a round when the market hardly moved",
  "Mati: AI menganalisa di setiap putaran. Nyala: menghemat kuota AI saat pasar diam.":
    "Off: the AI analyzes in every round. On: saves AI quota while the market is quiet.",
  "Menit lain": "Other minutes",
  "Misalnya: Emas sesi London": "For example: Gold in the London session",
  "Misalnya: pullback ke zona permintaan atau penawaran H1 searah tren H1, dengan candle M15 penolakan. Risiko banding hasil minimal 1 : 2.":
    "For example: a pullback to an H1 demand or supply zone in the direction of the H1 trend, with an M15 rejection candle. Risk to reward at least 1 : 2.",
  "Model AI": "AI model",
  "Mulai pantauan": "Start watch",
  "Nama model": "Model name",
  "Periksa tiap (menit)": "Check every (minutes)",
  "Simbol (paling banyak 10)": "Symbols (at most 10)",
  "Simpan dulu": "Save it first",
  "Sunting pantauan": "Edit watch",
  Timeframe: "Timeframe",
  "Yang dicari": "What to look for",
  "Menanyakan model ke Claude Code…": "Asking Claude Code for its models…",
  "Model dari Claude Code di komputer ini, yang termurah lebih dulu.":
    "Models of the Claude Code on this computer, the cheapest first.",
  "Claude Code tidak bisa ditanya, jadi ini pilihan umumnya.":
    "Claude Code could not be asked, so these are the usual choices.",
  "{cost} seminggu": "{cost} a week",
  "{n} putaran seminggu, sekitar {tok} token.": "{n} round{+s} a week, about {tok} tokens.",
  "Dari {r} putaran terakhir pantauan ini dengan model ini: rata-rata {tok} token dan {cost} per putaran. Putaran yang menemukan peluang lebih mahal.":
    "From the last {r} rounds of this watch with this model: {tok} tokens and {cost} per round on average. Rounds that find an opportunity cost more.",
  "Dari {r} putaran terakhir pantauan ini dengan model ini: rata-rata {tok} token per putaran.":
    "From the last {r} rounds of this watch with this model: {tok} tokens per round on average.",
  "{n} token dihitung (cache yang dibaca tidak ikut).": "{n} tokens counted (without those read from the cache).",
  "{cost} menurut harga yang Anda isi.": "{cost} at the prices that you gave.",
  "Biaya belum terukur": "Cost not measured yet",
  "Pantauan ini belum pernah berjalan dengan model ini. Perkiraan muncul setelah beberapa putaran pertamanya.":
    "This watch has never run with this model. An estimate appears after its first few rounds.",
  "Angka setara harga API dari Claude Code. Yang terpakai kuota langganan Claude Anda; ini bukan tagihan.":
    "Figures at API prices, from Claude Code. What it uses is your Claude subscription's quota; this is not a bill.",

  // Watch editor: active hours and the weekly hours editor
  "Atur per hari": "Set per day",
  "Berikutnya, menurut jam komputer ini: {times}": "Next, by this computer's clock: {times}",
  "Cara mengatur jam": "How to set the hours",
  "Hapus {time} dari {day}": "Delete {time} from {day}",
  "Jam aktif (WIB)": "Active hours (WIB)",
  "Jam diatur per hari, {n} putaran seminggu": "Hours set per day, {n} round{+s} a week",
  "Jam tertentu": "Certain hours",
  "Jenis jam": "Kind of hours",
  Rentang: "Range",
  "Sabtu dan Minggu": "Saturday and Sunday",
  "Salin dari hari": "Copy from day",
  "Salin ke hari": "Copy to days",
  "Salin satu hari ke hari lain": "Copy one day to others",
  "Satu jam": "One time",
  "Sepanjang hari": "All day",
  "Tambah jam untuk {day}": "Add hours to {day}",
  "Tiap {n} menit, {days} {from} sampai {to} WIB": "Every {n} minutes, {days} {from} to {to} WIB",
  "Tiap {n} menit, {days}, sepanjang hari": "Every {n} minutes, {days}, all day",
  "hari kerja": "weekdays",
  "sekali pada jam itu": "once at that time",
  "setiap hari": "every day",
  "tiap {n} menit": "every {n} minutes",
  "tidak berjalan": "does not run",
  "{from} sampai {to}": "{from} to {to}",
  "{n} putaran seminggu. Di luar jam ini AI tidak menganalisa; posisi terbuka hanya dijaga stop loss dan take profit.":
    "{n} round{+s} a week. Outside these hours the AI does not analyze; open positions are only guarded by their stop loss and take profit.",

  // Day names
  Jum: "Fri",
  Jumat: "Friday",
  Kam: "Thu",
  Kamis: "Thursday",
  Min: "Sun",
  Rab: "Wed",
  Rabu: "Wednesday",
  Sab: "Sat",
  Sabtu: "Saturday",
  Sel: "Tue",
  Selasa: "Tuesday",
  Sen: "Mon",
  Senin: "Monday",

  // Watch editor: findings, positions, entry size and limits
  "AI boleh mengurus posisi dan order yang menunggu": "The AI may look after positions and waiting orders",
  "Aplikasi langsung mengirim ordernya, tanpa bertanya, dalam batas risiko akun Anda.":
    "The app sends the order at once, without asking, within your account's risk limits.",
  "Batas entry sehari": "Entries a day",
  "Geser stop loss ke arah untung, tutup lebih awal, ubah atau batalkan order. Hanya yang dibuka pantauan ini.":
    "Move the stop loss towards profit, close early, change or cancel orders. Only what this watch opened.",
  "Hari baru mulai pukul 00.00 WIB.": "A new day begins at 00:00 WIB.",
  "Hari baru mulai pukul 00.00 WIB ({time} di komputer ini).":
    "A new day begins at 00:00 WIB ({time} on this computer).",
  "Kosong: tanpa batas. Batas risiko akun tetap berlaku.": "Empty: no limit. The account's risk limits still apply.",
  "Lot tetap": "Fixed lot",
  "Lot yang sama di setiap entry, dan tidak melebihi batas lot akun.":
    "The same lot for every entry, never above the account's lot limit.",
  Lot: "Lot",
  "Peluang menunggu di tab ini sampai Anda menekan Kirim order atau masa berlakunya habis.":
    "An opportunity waits in this tab until you press Send order or its validity runs out.",
  "Persen ekuitas": "Percent of equity",
  "Risiko %": "Risk %",
  "Saat peluang ditemukan": "When an opportunity is found",
  "Tanya saya dulu": "Ask me first",
  'Yang dicari tidak ingin order otomatis ("{said}"), jadi peluangnya menunggu Anda. Pilih Entry otomatis bila ordernya tetap boleh dikirim.':
    'What to look for says no automatic orders ("{said}"), so its opportunities wait for you. Choose Automatic entry if orders may still be sent.',
  'Yang dicari tidak ingin order otomatis ("{said}"), tetapi dengan pilihan ini ordernya tetap dikirim.':
    'What to look for says no automatic orders ("{said}"), but with this choice they are still sent.',
  "Ukuran tiap entry": "Size of each entry",
  "Lot dihitung agar rugi di stop loss sebesar persen ini dari ekuitas (0,01 sampai 99). Paling kecil lot terkecil simbol, jadi risiko sebenarnya bisa lebih besar: kalau lebih dari dua kali persen ini, pantauan bertanya dulu. Tidak melebihi batas lot akun.":
    "The lot is sized so that the loss at the stop is this percent of equity (0.01 to 99). It is never below the symbol's smallest lot, so the real risk can be larger: if it is more than twice this percent, the watch asks first. It is never above the account's lot limit.",
  "Di atas 5%: beberapa stop loss berturut-turut bisa menghabiskan sebagian besar akun.":
    "Above 5%: a few stop losses in a row can use up most of the account.",
  "Peluang dibuka sebagai peluang Tim Trading AI: analis memeriksa ulang dan manajer risiko bisa menolak. Mode, lot, dan izin kirim order mengikuti pengaturan Tim. Tiap peluang memakai kuota AI lebih banyak.":
    "The finding opens as a case of the AI Trading Team: the analyst checks it again and the risk manager may refuse it. Mode, lot and the permission to send orders follow the team's settings. Each case uses more of your AI quota.",
  "Batas peluang sehari": "Findings a day",
  "Batas lot akun {max}: order akan dikirim {max} lot, bukan {lot}.":
    "Account lot limit {max}: orders will be sent with {max} lot, not {lot}.",
  "Naikkan batas ke {lot}": "Raise the limit to {lot}",
  "Dengan batas lot akun {max}, setiap entry paling besar {max} lot. Menaikkannya hanya berguna kalau persen ini cukup untuk lot yang lebih besar.":
    "With the account lot limit of {max}, no entry is larger than {max} lot. Raising it only helps if this percent allows a larger lot.",
  "Batas lot baru": "New lot limit",
  "Batas baru": "New limit",
  "Naikkan batas": "Raise limit",
  "Ya, naikkan": "Yes, raise it",
  "Batas {lot} lot berlaku untuk semua order di akun ini, juga kalau pantauan ini tidak jadi disimpan.":
    "A limit of {lot} lot holds for every order on this account, also if this watch is not saved.",
  "Tanpa SL dan TP (saya tutup sendiri)": "No SL and TP (I close it myself)",
  "Order dikirim tanpa stop loss dan take profit; ruginya tidak dibatasi sampai Anda menutupnya. Hanya dengan lot tetap, dan AI tidak mengurus posisinya.":
    "Orders are sent without a stop loss and take profit; the loss is unlimited until you close them. Only with a fixed lot, and the AI does not look after the positions.",
  "Bila batas risiko per order di Pengaturan > Order dan risiko diisi, order tanpa SL ditolak. Batas itu berlaku untuk semua order, juga order Anda sendiri.":
    "If the risk limit per order in Settings > Orders and risk is set, orders without an SL are refused. That limit holds for every order, also for your own.",
  "Batas rugi harian, kalau diisi, tidak menahan rugi entry tanpa SL: satu entry saja bisa melewatinya.":
    "A daily loss limit, if set, doesn't hold back the loss of an entry without an SL: a single one can go beyond it.",

  // Watch editor: checks on saving
  "Batas entry sehari diisi angka, atau dikosongkan untuk tanpa batas.":
    "Entries a day must be a number, or empty for no limit.",
  "Beri pantauan ini nama.": "Give this watch a name.",
  "Isi paling sedikit satu simbol.": "Enter at least one symbol.",
  "Jam baru untuk {day} belum dipakai: tekan Tambah atau Batal di sebelahnya.":
    "The new time for {day} is not in use yet: press Add or Cancel beside it.",
  "Jadwalnya belum punya jam: pilih paling sedikit satu hari atau satu jam.":
    "The schedule has no hours yet: choose at least one day or one time.",
  "Jarak antar putaran paling cepat 5 menit.": "Rounds must be at least 5 minutes apart.",
  "Tulis apa yang dicari, dengan kata-kata Anda sendiri.": "Write what to look for, in your own words.",
  "Isi risiko per entry dari 0,01 sampai 99 persen.": "Enter the risk per entry from 0.01 to 99 percent.",
  "Isi lot per entry, paling kecil 0,01.": "Enter the lot per entry, at least 0.01.",
  "Isi lot per entry, paling besar 100.": "Enter the lot per entry, at most 100.",
  "Batas peluang sehari diisi angka, atau dikosongkan untuk tanpa batas.":
    "Findings a day must be a number, or empty for no limit.",

  // Watch settings in the AI settings
  "Isi angka 1 sampai 50.": "Enter a number from 1 to 50.",
  "Putaran bersamaan paling banyak (1 sampai 50)": "Most rounds at once (1 to 50)",
  "Tersimpan. Berlaku mulai putaran berikutnya.": "Saved. Applies from the next round on.",
  "Tiap putaran adalah satu sesi Claude Code yang memakai sekitar 400 MB memori selama 10 sampai 20 detik. {n} putaran bersamaan memerlukan sekitar {gb} GB memori bebas. Putaran yang tidak kebagian tempat menunggu sebentar, lalu dilewati.":
    "Each round is one Claude Code session that uses about 400 MB of memory for 10 to 20 seconds. {n} rounds at once need about {gb} GB of free memory. A round that finds no room waits a moment and is then skipped.",
  "Tersimpan. Berlaku untuk pantauan baru; pantauan yang sudah ada tidak berubah.":
    "Saved. Applies to new watches; existing ones do not change.",
  "Ukuran entry bawaan untuk pantauan baru": "Default entry size for new watches",
  "Persen ekuitas (0,01 sampai 99)": "Percent of equity (0.01 to 99)",
  "Lot (paling kecil 0,01)": "Lot (at least 0.01)",
  "Lot dihitung agar rugi di stop loss sebesar persen ini dari ekuitas. Paling kecil lot terkecil simbol, jadi risiko sebenarnya bisa lebih besar.":
    "The lot is sized so that the loss at the stop is this percent of equity. It is never below the symbol's smallest lot, so the real risk can be larger.",
  "Lot yang sama di setiap entry.": "The same lot for every entry.",
  "Batas risiko akun di Order dan risiko tetap berlaku di atasnya, dan tiap pantauan bisa diberi ukuran sendiri di lembarnya.":
    "The account's risk limits in Orders and risk still apply on top, and each watch can have a size of its own on its sheet.",
};
