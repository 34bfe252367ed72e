export const grid = {
  // Grid tool and grid card on the chart
  "Grid order": "Grid of orders",
  "Tarik di chart dari harga order pertama ke order terakhir. Di bawah harga menjadi Buy Limit, di atas harga Sell Limit; jenis, jumlah order, dan lot bisa diubah di kartunya.":
    "Drag on the chart from the first order's price to the last one's. Below the price it becomes Buy Limit, above it Sell Limit; the kind, number of orders and lot can be changed on its card.",
  "Grid {time}": "Grid {time}",
  Terbuka: "Open",
  "{filled} terbuka, {waiting} menunggu": "{filled} open, {waiting} waiting",
  "Order pertama grid": "First order of the grid",
  "Order terakhir grid": "Last order of the grid",
  "Tarik untuk menggeser atau melebarkan grid": "Drag to move or widen the grid",
  "Sisa slot entry asisten {n}. Kurangi jumlah order menjadi {n} atau kurang.":
    "The assistant has {n} entr{+ies} left. Lower the number of orders to {n} or fewer.",
  "Sisa slot entry asisten {n}, tidak cukup untuk satu grid.":
    "The assistant has {n} entr{+ies} left, too few for a grid.",
  "Grid order {symbol}": "Grid of orders {symbol}",
  "Tutup grid": "Close grid",
  "Jenis grid": "Grid kind",
  "Jumlah order": "Number of orders",
  "Lot tiap order": "Lot per order",
  "{from} sampai {to}, jarak {step}": "{from} to {to}, {step} apart",
  "Total {lot} lot, rugi bila semua kena SL {loss}": "Total {lot} lot, loss if every SL is hit {loss}",
  "tak terbatas": "unlimited",
  "Tinjau {n} order": "Review {n} orders",
  "Pilihan lain: jarak SL/TP, lot bertambah": "More options: SL/TP distance, growing lots",

  // Grid panel of the market screen
  "Belum ada grid yang berjalan di akun ini.": "No grid is running on this account.",
  "Buat grid dengan tombol Grid di samping Sell/Buy, lalu tarik di chart dari order pertama ke order terakhir. Bisa juga dari layar Order, pilihan Grid.":
    "Make a grid with the Grid button beside Sell/Buy, then drag on the chart from the first order to the last. You can also use the Grid choice on the Order screen.",
  "Buat grid di chart": "Make a grid on the chart",
  "Panel gambar, alert, dan grid": "Panel of drawings, alerts and grids",
  "1 grid berjalan.": "1 grid is running.",
  "{n} grid berjalan.": "{n} grid{+s} running.",
  "Order-ordernya juga ada di daftar di bawah.": "Grid orders are also in the list below.",
  "Buka panel Grid": "Open the Grid panel",
  jarak: "distance",
  "target total": "total target",
  "Tanpa SL": "No SL",
  "Tanpa TP": "No TP",

  // Grid form of the order screen
  "Order disusun di bawah harga, makin jauh makin rendah: beli bertahap saat harga turun.":
    "Orders are placed below the price, each one lower: buy in steps as the price falls.",
  "Order disusun di atas harga, makin jauh makin tinggi: jual bertahap saat harga naik.":
    "Orders are placed above the price, each one higher: sell in steps as the price rises.",
  "Order disusun di atas harga: menambah beli saat harga terus menembus ke atas.":
    "Orders are placed above the price: buy more as the price keeps breaking upwards.",
  "Order disusun di bawah harga: menambah jual saat harga terus menembus ke bawah.":
    "Orders are placed below the price: sell more as the price keeps breaking downwards.",
  "Menunggu harga {symbol}…": "Waiting for the {symbol} price…",
  "Ada order di atas batas {lot} lot per order.": "Some orders are above the limit of {lot} lot per order.",
  "Target total butuh EA ZUV 1.27 atau lebih baru di MetaTrader.":
    "A total target needs ZUV EA 1.27 or later in MetaTrader.",
  "Grid {kind}, {n} order, {symbol}": "Grid {kind}, {n} orders, {symbol}",
  "Sampai {n} order.": "Up to {n} orders.",
  "Jarak antar order": "Distance between orders",
  "{points} point. Rentang grid {range}.": "{points} points. Grid range {range}.",
  "Harga order pertama": "First order price",
  "Order pertama langsung di harga pasar": "First order at the market price",
  "Hapus order yang belum terisi setelah": "Remove unfilled orders after",
  Sama: "Same",
  Bertambah: "Growing",
  Berlipat: "Multiplied",
  "Lot order pertama": "First order lot",
  "Tambah tiap order": "Added per order",
  "Satu harga": "One price",
  Tanpa: "None",
  "Harga stop loss": "Stop loss price",
  "Otomatis: satu jarak di luar order terakhir.": "Automatic: one distance beyond the last order.",
  "Kembali ke otomatis": "Back to automatic",
  "Jarak stop loss": "Stop loss distance",
  "Tiap order punya SL sendiri sejauh ini dari harganya.": "Each order has its own SL at this distance from its price.",
  "Sudah ditutup sebelumnya": "Already closed",
  "Target total": "Total target",
  "Jarak take profit": "Take profit distance",
  "Tiap order punya TP sendiri sejauh ini dari harganya.": "Each order has its own TP at this distance from its price.",
  "Harga take profit": "Take profit price",
  "Otomatis: {distance} di luar grid, karena spread dan jarak minimum broker.":
    "Automatic: {distance} beyond the grid, for the spread and the broker's minimum distance.",
  "Otomatis: satu jarak di luar order pertama.": "Automatic: one distance beyond the first order.",
  "Target total untung": "Total profit target",
  "Saat untung posisi grid yang masih terbuka mencapai angka ini, EA menutup semuanya dan membatalkan sisa order, juga saat aplikasi tertutup. MT5 harus tetap menyala, terhubung, dan login ke akun ini. Posisi yang ditutup lebih dulu, misalnya kena SL, tidak dihitung.":
    "When the profit of the grid's open positions reaches this amount, the EA closes them all and cancels the remaining orders, even while the app is closed. MT5 must stay on, connected and logged in to this account. Positions that closed earlier, at their SL for example, don't count.",
  "Butuh EA ZUV 1.27 atau lebih baru di MetaTrader.": "Needs ZUV EA 1.27 or later in MetaTrader.",
  total: "total",
  "Total lot bila semua terisi": "Total lot if all fill",
  "Harga rata-rata": "Average price",
  "Rugi bila semua kena SL": "Loss if every SL is hit",
  "Tidak terbatas": "Unlimited",
  "Untung bila semua kena TP": "Profit if every TP is hit",
  "Sisa slot entry setelah ini": "Entries left after this",
  "Lot berlipat (martingale): total lot naik cepat, dan rugi saat semua order terisi bisa jauh lebih besar dari order pertama.":
    "Multiplied lots (martingale): the total lot grows fast, and the loss once every order is filled can be far larger than the first order's.",
  "Tanpa SL, rugi grid ini tidak terbatas.": "Without SL the loss of this grid is unlimited.",
  "Preview grid {n} order": "Preview grid of {n} orders",
  "Preview belum mengirim apa pun. Order baru dikirim setelah Anda menekan Kirim di slip.":
    "The preview has not sent anything yet. Orders are only sent after you press Send on the slip.",
  "Bentuk order": "Order form",
  "Satu order": "Single order",

  // Running grids
  Grid: "Grid",
  Terisi: "Filled",
  "Harga rata-rata terisi": "Average filled price",
  "{n} {currency}, dipantau EA selama MT5 berjalan di akun ini":
    "{n} {currency}, watched by the EA as long as MT5 runs on this account",
  "{n} {currency}, tidak dipantau sampai MT5 terhubung lagi":
    "{n} {currency}, not watched until MT5 is connected again",
  "{n} {currency}, tidak dipantau selama MT5 memblokir trading": "{n} {currency}, not watched while MT5 blocks trading",
  ", kecuali #{tickets}": ", except #{tickets}",
  "{n} {currency}, belum dipantau EA untuk semua order": "{n} {currency}, not yet watched by the EA for all orders",
  "Masih dikirim. Order yang belum keluar: {n}.": "Still being sent. Orders to come: {n}.",
  "Ubah SL / TP semua": "Change SL / TP of all",
  "Batalkan {n} order menunggu, {name}": "Cancel {n} waiting order{+s}, {name}",
  "Batalkan {n} order menunggu": "Cancel {n} waiting order{+s}",
  "Tutup {n} posisi, {name}": "Close {n} position{+s}, {name}",
  "Tutup {n} posisi": "Close {n} position{+s}",
  "Tutup {name}: posisi dan order": "Close {name}: positions and orders",
  "Ubah SL / TP seisi {name}": "Change SL / TP of the whole {name}",
  "Rincian {n} order": "Details of {n} order{+s}",
  "Tiap order tetap bisa diatur sendiri lewat garisnya di chart. Tombol di atas berlaku untuk seisi grid dan selalu lewat slip.":
    "Each order can still be changed on its own through its line on the chart. The buttons above work on the whole grid and always go through the slip.",
  "Tidak diubah": "Unchanged",
  "0 menghapus level itu. Kosong: tidak diubah.": "0 removes that level. Empty: unchanged.",
  Preview: "Preview",

  // Order slip for grids and bulk steps
  "Kirim {n} order": "Send {n} orders",
  "Validasi {n} order": "Validate {n} orders",
  "Grid {side} {kind}, {n} order, {symbol}": "Grid {side} {kind}, {n} orders, {symbol}",
  "Ubah SL/TP seisi grid {id}, {symbol}": "Change SL/TP of the whole grid {id}, {symbol}",
  "Batalkan order menunggu grid {id}, {symbol}": "Cancel waiting orders of grid {id}, {symbol}",
  "Tutup posisi grid {id}, {symbol}": "Close positions of grid {id}, {symbol}",
  "Tutup grid {id}, {symbol}": "Close grid {id}, {symbol}",
  "Tutup {n} posisi: {symbols}": "Close {n} position{+s}: {symbols}",
  "Tutup yang untung dari {n} posisi: {symbols}": "Close those in profit among {n} position{+s}: {symbols}",
  "Ubah {side} {lot} lot {symbol}": "Change {side} {lot} lot {symbol}",
  "Batalkan {side} {lot} lot {symbol} di {price}": "Cancel {side} {lot} lot {symbol} at {price}",
  "Stop otomatis untuk {side} {lot} lot {symbol}": "Automatic stop for {side} {lot} lot {symbol}",
  "Hapus stop otomatis {side} {lot} lot {symbol}": "Remove the automatic stop of {side} {lot} lot {symbol}",
  pasar: "market",
  "Tidak terbatas (ada order tanpa SL)": "Unlimited (some orders have no SL)",
  "Perkiraan margin": "Estimated margin",
  "Komentar di MT5": "Comment in MT5",
  "Order dikirim satu per satu. Kalau satu ditolak broker, sisanya tetap dikirim dan hasilnya ditulis per baris.":
    "The orders are sent one by one. If the broker refuses one, the rest are still sent and each result is listed.",
  "Order menunggu": "Waiting orders",
  Dihapus: "Removed",
  "Order ke-{n}": "Order {n}",
  "Posisi #{ticket}": "Position #{ticket}",
  "{done} dari {total} berhasil": "{done} of {total} went through",
  "Mengirim order {n} dari {total}…": "Sending order {n} of {total}…",
  "Menunggu giliran: yang sebelumnya masih dikirim…": "Waiting for its turn: what came before is still being sent…",
  "Memvalidasi order {n} dari {total}…": "Validating order {n} of {total}…",
  "Kemajuan pengiriman": "Sending progress",
  "{n} berhasil": "{n} went through",
  "{n} ditolak": "{n} refused",
  "sekitar {n} detik lagi": "about {n} s left",
  "Yang belum keluar tidak dikirim. Hasilnya tampil begitu order yang sudah keluar dijawab; slip ini boleh ditutup.":
    "What has not left yet is not sent. The outcome shows once the orders that have left are answered; this slip may be closed.",
  "Biarkan ZUV terbuka sampai selesai. Slip ini boleh ditutup dengan Esc: hasilnya tampil begitu selesai.":
    "Keep ZUV open until this is done. You can close this slip with Esc: the result appears once it is done.",
  "Biarkan ZUV terbuka sampai selesai. Hasil tiap order tampil di sini.":
    "Keep ZUV open until it is done. Each order's result shows here.",
  "Target total {n} dipantau EA selama MT5 terbuka.": "Total target {n} watched by the EA while MT5 is open.",
  "Target total hanya berjalan selama MT5 terbuka dan EA terpasang di chart.":
    "The total target works only while MT5 is open and the EA is on the chart.",
  "Grid order: tarik di chart dari harga order pertama ke order terakhir":
    "Grid of orders: drag on the chart from the first order's price to the last one's",

  // AI activity labels of the grid tools
  "Menyiapkan grid order {symbol}": "Preparing a grid of orders {symbol}",
  "Membaca daftar grid": "Reading the list of grids",
  "Menyiapkan tindakan untuk seisi grid": "Preparing an action on the whole grid",
};
