/**
 * Holds the Indonesian and English wording for an order's course: fitting targets to the lot,
 * sending or holding it for the user, guarding its stops, and reporting what changed at the
 * broker. Slots keep their names on both sides, while the {+s} mark stands only in the English,
 * right after a noun counted by a slot such as {n}. The pieces ": SL ke entry di +{x}" and ",
 * trailing {x}" bring their own leading punctuation, so joining them to another text needs no
 * added separator. Number values pass through ct, so a lot of 0.05 reads "0,05" in Indonesian;
 * strings such as a reason stay as given.
 */
export const team = {
  // Risk checks and the lot
  "Lot yang dikecilkan ({lot}) hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.":
    "The reduced lot ({lot}) holds the smallest lot only {m}×, so {m} of the {n} targets can be used, the nearest first.",
  "Risiko {risk}% hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.":
    "A {risk}% risk pays for the smallest lot only {m}×, so {m} of the {n} targets can be used, the nearest first.",
  "Batas risiko per order Anda ({usd} USD) hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.":
    "Your limit on the risk of one order ({usd} USD) pays for the smallest lot only {m}×, so {m} of the {n} targets can be used, the nearest first.",
  "Sisa batas rugi harian ({usd} USD) hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.":
    "What is left of the day's loss limit ({usd} USD) pays for the smallest lot only {m}×, so {m} of the {n} targets can be used, the nearest first.",

  // Sending the order and guarding it
  "Persetujuan risiko sudah kedaluwarsa sebelum order dikirim.": "The risk approval ran out before the order was sent.",
  "Harga sudah menyentuh SL rencana ini ({sl}), jadi ordernya tidak dikirim.":
    "The price has already reached this plan's stop loss ({sl}), so its order wasn't sent.",
  "Harga {price} sudah di luar rentang entry {from} sampai {to}.":
    "The price {price} has left the entry range {from} to {to}.",
  "Order tidak dikirim: ordernya tidak sama dengan rencana yang disetujui.":
    "The order was not sent: it is not the plan that was approved.",
  "Order ditolak penjaga risiko: {why}": "The risk guard refused the order: {why}",
  "Rugi di stop loss-nya lebih dari {most}% ekuitas, jadi order ini menunggu Eksekusi Anda.":
    "Its loss at the stop is more than {most}% of your equity, so this order waits for your Execute.",
  "Ukurannya bisa lebih besar dari yang disebut permintaan atau preferensi Anda, jadi order ini menunggu Eksekusi Anda.":
    "It may be larger than your request or a preference says, so this order waits for your Execute.",
  "Kata-kata pemilik akun saat memintanya:": "The account owner's words when they asked for it:",
  "Tim Anda ubah ke Penasihat, jadi order peluang ini menunggu Eksekusi Anda.":
    "You set the team to Advisor, so this case's order waits for you to press Execute.",
  "Peluang ini berjalan sebagai Penasihat, jadi ordernya menunggu Eksekusi Anda.":
    "This case runs as Advisor, so its order waits for you to press Execute.",
  'Order peluang ini menunggu Eksekusi Anda, karena permintaannya berbunyi "{said}".':
    'This case\'s order waits for you to press Execute, since its request says "{said}".',
  "Dihentikan di AI Chat, jadi order peluang ini menunggu Eksekusi Anda.":
    "It was stopped in AI Chat, so this case's order waits for you to press Execute.",
  "Dibatalkan oleh AI ({source}).": "Cancelled by the AI ({source}).",
  "Dibatalkan oleh Anda.": "Cancelled by you.",
  "Order tidak terkirim: {why}": "The order did not go out: {why}",
  "Pengiriman order terputus, dan MT5 belum bisa ditanya. Periksa MT5: bila ada posisi atau order berkomentar {mark}, ia punya SL tetapi tidak dijaga tim.":
    "Sending the order was interrupted, and MT5 can't be asked yet. Check MT5: a position or order with the comment {mark} has its SL but is not guarded by the team.",
  "Pengiriman order sempat terputus. Yang sampai di broker tetap dijaga tim.":
    "Sending the order was interrupted. The team guards what reached the broker.",
  "Aturan pengaman di EA tetap berjalan dan masih bisa memindahkan SL.":
    "The protection rule in the EA keeps running and may still move the SL.",
  "Aturan pengaman tidak terpasang di {n} posisi: {why}":
    "The protection rule could not be set on {n} position{+s}: {why}",
  "SL belum digeser sesuai rencana; aplikasi terus mencoba. {refusal}":
    "The SL does not move as planned yet; the app keeps trying. {refusal}",
  "Aturan pengaman dipasang di EA": "Protection rule set in the EA",
  ": SL ke entry di +{x}": ": stop to entry at +{x}",
  ", trailing {x}": ", trailing {x}",
  "Hanya {m} dari {n} order sampai di broker: {why}": "Only {m} of {n} order{+s} reached the broker: {why}",
  "sambungan terputus": "the connection was lost",
  "pengirimannya terputus": "sending was interrupted",

  // Following the case at the broker
  "Penjaga sudah menutup posisi {tickets}: {reason}": "The guard had already closed {tickets}: {reason}",
  "Penjaga sudah menggeser SL posisi {tickets} ke {sl}: {reason}":
    "The guard had already moved the SL of {tickets} to {sl}: {reason}",
  "Penjaga meminta posisi {ticket} ditutup, tetapi posisi itu tertutup sebelum MT5 menjawab: {reason}":
    "The guard asked to close {ticket}, but that position closed before MT5 answered: {reason}",
  "Penjaga meminta SL posisi {ticket} digeser ke {sl}, tetapi posisi itu tertutup sebelum MT5 menjawab: {reason}":
    "The guard asked to move the SL of {ticket} to {sl}, but that position closed before MT5 answered: {reason}",
  "Modal akun atau batas lot sudah berubah dan tidak cukup lagi untuk lot rencana ini.":
    "The account's equity or the lot limit has changed and no longer pays for this plan's lot.",
  "Lotnya tetap {lot} seperti disetujui sebelumnya, bukan {was}.": "The lot stays {lot} as approved before, not {was}.",
  "Modal akun atau batas lot sudah berubah, jadi lotnya {lot}, bukan {was}.":
    "The account's equity or the lot limit has changed, so the lot is {lot} instead of {was}.",
  "SL dan TP posisi {set} sekarang terpasang.": "The SL and TP of {set} are set now.",
  "Order sudah terisi sebelum sempat dibatalkan.": "The order filled before it could be cancelled.",
  "{n} order yang belum terisi dibatalkan.": "{n} unfilled order{+s} cancelled.",
  "Order tim sudah tidak ada di MT5 (dibatalkan di luar tim). Tim berhenti.":
    "The team's order is no longer in MT5 (cancelled outside the team). The team stops.",
  "Harga tidak sampai ke {price} dalam {n} menit. Order dibatalkan.":
    "The price did not reach {price} within {n} minute{+s}. The order was cancelled.",
  "{ai} mengambil alih peluang ini.": "{ai} has taken over this case.",
  "Order tim diubah di luar tim. Tim berhenti; order itu sekarang milik Anda.":
    "The team's order was changed outside the team. The team stops; the order is yours now.",
  "Order tim diubah di luar tim sebelum terisi. Tim berhenti; posisinya sekarang milik Anda.":
    "The team's order was changed outside the team before it filled. The team stops; the position is yours now.",
  "Sekarang TANPA stop loss: {tickets}.": "Now WITHOUT a stop loss: {tickets}.",
  "SL atau TP posisi tim diubah di luar tim. Tim berhenti menjaga semua posisi peluang ini.":
    "The SL or TP of a team position was changed outside the team. The team stops guarding all positions of this case.",
  "Order yang masih menunggu tidak dibatalkan dan sekarang milik Anda.":
    "The orders that still wait are not cancelled, and are yours now.",
  "Break-even atau trailing stop dari rencana tetap dipasang saat order terisi, selama ZUV terbuka.":
    "The plan's break-even or trailing stop is still set once the order fills, while ZUV is open.",
  "Break-even atau trailing stop dari rencana tidak dipasang di {tickets}.":
    "The plan's break-even or trailing stop is not set on {tickets}.",
  "Broker tidak menerima batas waktu untuk order ini. ZUV yang membatalkannya, selama terbuka dan tersambung.":
    "The broker takes no time limit for this order. ZUV cancels it, while it is open and connected.",
  "Posisi ditutup sebelum break-even atau trailing stop dari rencana sempat dipasang.":
    "The position closed before the plan's break-even or trailing stop could be set.",
  "Harga sudah menempuh {n}% jarak dari entry ke SL.": "The price has gone {n}% of the way from the entry to the SL.",
  "Akunnya dihapus dari daftar.": "Its account was removed from the list.",
  "Berita besar {currency} {event} {n} menit lagi, dan posisi masih terbuka.":
    "Big news {currency} {event} in {n} minute{+s}, and the position is still open.",
};
