/**
 * Pairs the Indonesian text of market readings, entry-zone notes, news warnings and rate sources
 * with English; the Indonesian key is the phrase handed to ct, so rewording a key changes
 * CorePhrase too. Short lowercase entries are pieces of sentences, so they carry no capital or
 * full stop. Slots are matched by name and may change order: "{trend} {top}" becomes "{top}
 * {trend}". Keep slot names the same on both sides. A number passed to ct keeps no fixed decimals:
 * 4750.00 comes out as 4750, so a price that needs two must arrive as a string, as figure(4750, 2)
 * gives "4,750.00" in English.
 */
export const analysis = {
  // Market regime
  "ADX {adx} >= 25: ada tren": "ADX {adx} >= 25: trending",
  "ADX {adx} < 20: tidak ada tren": "ADX {adx} < 20: no trend",
  "ADX {adx} di zona abu-abu 20-25": "ADX {adx} in the grey zone 20-25",
  "Bollinger menyempit tajam (squeeze): waspada breakout": "Bollinger bands very tight (squeeze): watch for a breakout",
  "ADX tinggi tapi arah bertentangan (DI vs EMA vs slope): kemungkinan akhir tren atau awal pembalikan":
    "ADX is high but direction conflicts (DI vs EMA vs slope): possibly the end of a trend or the start of a reversal",
  "EMA {align}, harga {side} EMA50": "EMA {align}, price {side} EMA50",
  "belum selaras": "not aligned",
  "selaras {dir}": "aligned {dir}",
  "di atas": "above",
  "di bawah": "below",
  "Harga bolak-balik di sekitar EMA50; range 50 bar {low} - {high}":
    "Price moves back and forth around EMA50; 50-bar range {low} - {high}",
  "tren naik": "uptrend",
  "tren turun": "downtrend",
  "tren campuran": "mixed trend",
  transisi: "transitional",
  "market ranging di semua timeframe: trading dari tepi range, hindari mengejar breakout":
    "market ranging on all timeframes: trade from the range edges, avoid chasing breakouts",
  "belum ada tren yang jelas di timeframe mana pun: tunggu arahnya terbentuk sebelum entry":
    "no clear trend on any timeframe yet: wait for a direction to form before entering",
  "{tf} belum menunjukkan tren; timeframe kecil bergerak sendiri, risiko whipsaw":
    "{tf} shows no trend yet; lower timeframes move on their own, whipsaw risk",
  "{trend} selaras di semua timeframe: momentum kuat, entry pada pullback kecil searah tren":
    "{trend} aligned on all timeframes: strong momentum, enter on small pullbacks with the trend",
  "koreksi melawan {trend} di {tf}: tunggu koreksi selesai sebelum entry searah {top}":
    "correction against the {trend} on {tf}: wait for it to end before entering with {top}",
  "konsolidasi di {tf} di dalam {trend} {top}: cari entry {entry}":
    "consolidation on {tf} inside the {top} {trend}: look for {entry}",
  "BUY di support": "BUY at support",
  "SELL di resistance": "SELL at resistance",
  "{parts}. Bacaan: {reading}.": "{parts}. Reading: {reading}.",

  // Entry zones
  "SELL melawan bias bullish H4: hanya untuk scalp pendek, perkecil lot":
    "SELL goes against the bullish H4 bias: short scalps only, use a smaller lot",
  "BUY melawan bias bearish H4: hanya untuk scalp pendek, perkecil lot":
    "BUY goes against the bearish H4 bias: short scalps only, use a smaller lot",
  "H1 dalam squeeze: breakout bisa menembus zona tanpa reaksi":
    "H1 is in a squeeze: a breakout can run through a zone without reacting",
  "Spread lebar ({spread} points) relatif terhadap ATR H1": "Wide spread ({spread} points) relative to H1 ATR",
  "angka bulat {price}": "round number {price}",
  "harga sudah di zona: BUY market": "price is already in the zone: BUY market",
  "harga sudah di zona: SELL market": "price is already in the zone: SELL market",
  "harga dekat zona: BUY market atau BUY LIMIT di tengah zona":
    "price is near the zone: BUY market or BUY LIMIT at mid-zone",
  "harga dekat zona: SELL market atau SELL LIMIT di tengah zona":
    "price is near the zone: SELL market or SELL LIMIT at mid-zone",
  "harga sudah di zona: BUY market atau BUY LIMIT di tengah zona":
    "price is already in the zone: BUY market or BUY LIMIT at mid-zone",
  "harga sudah di zona: SELL market atau SELL LIMIT di tengah zona":
    "price is already in the zone: SELL market or SELL LIMIT at mid-zone",
  "total {n} level dalam {low}-{high}": "{n} levels in total within {low}-{high}",

  // News warnings
  "{h} jam {m} menit": "{h} h {m} min",
  "{h} jam": "{h} h",
  "{m} menit": "{m} min",
  "{t} lagi": "in {t}",
  "{t} yang lalu": "{t} ago",
  "Berita high-impact {currency} {when}: {event}. Spread bisa melebar dan harga bergerak cepat di sekitar rilis.":
    "High-impact {currency} news {when}: {event}. Spread can widen and price can move fast around the release.",

  // Sources of currency rates
  "{symbol} di MT5": "{symbol} in MT5",
  "nilai tick {symbol} di MT5": "the tick value of {symbol} in MT5",
  "kurs Anda di Pengaturan": "your own rate in Settings",
};
