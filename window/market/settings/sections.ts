/*
 * Describes the settings dialog of the chart as plain data: tabs hold titled groups, and groups
 * hold fields that name the setting they edit and the kind of control for it. The types are
 * derived from the form in draft.ts, so a field for an unknown setting, or a choice that the
 * setting can't hold, doesn't compile. Short builders write the fields that recur, and the choices
 * of palettes, backgrounds and quick modes come from the tables that define them. No setting is
 * read or stored here.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { CANDLE_PALETTES, CHART_BACKGROUNDS } from "../../base/chart-colors.ts";
import { keyOf } from "../../base/state/schemas.ts";
import { QUICK_MODES } from "../../slip/quick-settings.ts";
import type { ChartSettingsForm as Form } from "./draft.ts";

/** A text with a translation, or one that is the same in every language. */
type Words = Phrase | "Data" | "Tick volume" | "Margin" | "Trading" | "Order" | "Alert" | "Pips" | "px" | "%";

/**
 * Gives each key its own name where the setting's type fits Value and never elsewhere; looking up
 * all keys at once then leaves a union of the fitting names, as never drops out. KeyOf<number>
 * thus holds padTop but not precision, which can be null. TextKey below turns the test round: the
 * choices of dateFormat do extend string, but string doesn't extend them, so settings with fixed
 * choices stay out of it.
 */
type KeyOf<Value> = { [K in keyof Form]: Form[K] extends Value ? K : never }[keyof Form];
/** The settings whose value is free text, and not one of a few choices. */
type TextKey = { [K in keyof Form]: string extends Form[K] ? K : never }[keyof Form];
/**
 * Builds one record type per setting and joins them, which ties the options to their own k: an
 * option of dateFormat must hold a value of dateFormat, such as "dmy". A single record with any
 * key as k would let the values of one setting stand under another. A label may also be a
 * function, as for the decimals of precision; it puts off the call of t, which would otherwise run
 * once, while the table is built.
 */
type Select = {
  [K in keyof Form]: { t: "select"; k: K; options: readonly (readonly [Form[K], Words | (() => string)])[] };
}[keyof Form];

/**
 * The tag t tells the members apart, so code that has checked it can use the rest. A candle field
 * covers three settings, a switch and one colour each for rising and falling candles; whoever
 * collects keys has to take up and down as well as k. The def of a colour is words to read, not a
 * colour value: "jingga" goes with lineAlert, whose real fallback is set in look.ts.
 */
export type SettingsField = { label: Words; hint?: Phrase } & (
  | { t: "check"; k: KeyOf<boolean> }
  | { t: "candle"; k: KeyOf<boolean>; up: TextKey; down: TextKey }
  | { t: "color"; k: TextKey; def: Phrase }
  | { t: "text"; k: TextKey; placeholder: Phrase }
  | { t: "num"; k: KeyOf<number>; min: number; max: number; step: number; unit: Words }
  | Select
);

/**
 * The last tab is stored by its id, so a renamed id leaves the old one in the storage of users.
 * settingsTab accepts any string, so its value needn't be one of these.
 */
export type SettingsTabId = "simbol" | "status" | "skala" | "kanvas" | "trading" | "alert" | "peristiwa";

interface SettingsTab {
  id: SettingsTabId;
  label: Words;
  /**
   * A hint explains one field, a note the whole group. A new setting needs a field in some group:
   * a test compares the keys found here with those of the defaults and lets only hollowUp and
   * studiesPerSymbol be absent.
   */
  groups: { title: Words; fields: SettingsField[]; note?: Phrase }[];
}

/**
 * Takes only keys of boolean settings, so a check on lot, which is text, doesn't compile.
 */
const check = (k: KeyOf<boolean>, label: Words, hint?: Phrase): SettingsField => ({ t: "check", k, label, hint });
/**
 * The key may be that of any free text, lot included, so the compiler can't tell a colour from
 * other text.
 */
const color = (k: TextKey, label: Words, def: Phrase): SettingsField => ({ t: "color", k, label, def });
/**
 * The range is min, max and, if it isn't 1, step: [10, 14] steps by 1 and [20, 100, 10] by 10. Its
 * type is number[], so the compiler doesn't ask for both bounds. normalizeChartSettings has bounds
 * too, and the tests show that they agree for text, where 20 becomes 14, and for lineOpacity,
 * where 0 becomes 20; check a range changed here against them. The step binds only the control: a
 * stored padTop of 2.5 is kept as it is.
 */
const num = (
  k: KeyOf<number>,
  label: Words,
  [min, max, step = 1]: number[],
  unit: Words,
  hint?: Phrase,
): SettingsField => ({ t: "num", k, label, min, max, step, unit, hint });
/**
 * Turns each entry of a table into a pair of its id and label, so a palette added to
 * CANDLE_PALETTES is offered without a change here. Id is inferred from the table, which keeps the
 * ids literal, as Select demands; as const makes each pair a tuple instead of an array of mixed
 * members. chartLook looks up the same tables by the chosen id.
 */
const optionsOf = <Id extends string>(table: Record<Id, { label: Phrase }>) =>
  keyOf(table).options.map((id) => [id, table[id].label] as const);

/**
 * Shared by the cursor line and the position lines, which list them in different orders but under
 * the same labels. Without as const the ids would widen to string and no longer fit the options of
 * cross and lineStyle.
 */
const [SOLID, DASH, DOT] = [
  ["solid", "Utuh"],
  ["dash", "Putus-putus"],
  ["dot", "Titik-titik"],
] as const;

/** What the dialog of the chart's settings holds, tab by tab. */
export const chartSettingsSchema: readonly SettingsTab[] = [
  {
    id: "simbol",
    label: "Simbol",
    groups: [
      {
        title: "Candle",
        fields: [
          {
            t: "select",
            k: "palette",
            label: "Warna naik dan turun",
            options: optionsOf(CANDLE_PALETTES),
            hint: "Tiap pasangan sudah diuji keterbacaannya di mode terang dan gelap.",
          },
          check("byPrevClose", "Warnai berdasarkan penutupan sebelumnya"),
          { t: "candle", k: "body", up: "bodyUp", down: "bodyDown", label: "Badan" },
          { t: "candle", k: "borders", up: "borderUp", down: "borderDown", label: "Tepi badan" },
          { t: "candle", k: "wick", up: "wickUp", down: "wickDown", label: "Sumbu" },
        ],
        note: "Kotak kiri untuk candle naik, kanan untuk candle turun. Warna sendiri dipakai di tema terang dan gelap; kosong mengikuti pasangan warna di atas.",
      },
      {
        title: "Gambar",
        fields: [
          check(
            "fibColors",
            "Fibonacci berwarna tiap level",
            "Tiap level dan area di bawahnya punya warna sendiri. Matikan untuk satu warna sesuai warna gambar.",
          ),
        ],
      },
      {
        title: "Data",
        fields: [
          {
            t: "select",
            k: "precision",
            label: "Presisi angka di sumbu dan legenda",
            options: [
              [null, "Ikuti simbol"],
              ...([0, 1, 2, 3, 4, 5] as const).map((n) => [n, () => t("{n} desimal", { n })] as const),
            ],
            hint: "Hanya tampilan. Harga di order dan slip tetap presisi penuh.",
          },
          {
            t: "select",
            k: "tz",
            label: "Zona waktu",
            options: [
              ["server", "Waktu server broker"],
              ["local", "Waktu komputer ini"],
            ],
          },
        ],
      },
    ],
  },
  {
    id: "status",
    label: "Baris status",
    groups: [
      {
        title: "Legenda di kiri atas chart",
        fields: [
          check("stTitle", "Nama simbol dan timeframe"),
          check("stOhlc", "Nilai O H L C"),
          check("stChange", "Perubahan candle"),
          check("stVolume", "Tick volume"),
          check("stIndValues", "Nilai indikator"),
        ],
      },
      { title: "Bar atas", fields: [check("stButtons", "Tombol Sell dan Buy")] },
    ],
  },
  {
    id: "skala",
    label: "Skala dan garis",
    groups: [
      {
        title: "Sumbu harga",
        fields: [
          check("plus", "Tombol plus di sumbu harga"),
          check("countdown", "Hitung mundur penutupan candle"),
          check("lastLine", "Garis harga terakhir"),
          check("askLine", "Garis ask"),
          check("prevClose", "Garis penutupan hari sebelumnya"),
          check("highLow", "Garis tertinggi dan terendah di layar"),
        ],
        note: "Label di sumbu harga tidak pernah bertumpuk.",
      },
      {
        title: "Sumbu waktu",
        fields: [
          {
            t: "select",
            k: "dateFormat",
            label: "Format tanggal",
            options: [
              ["dmy", "Hari/bulan (17/11)"],
              ["mdy", "Bulan/hari (11/17)"],
            ],
          },
          check("hour12", "Jam 12-an (AM / PM)"),
        ],
      },
    ],
  },
  {
    id: "kanvas",
    label: "Kanvas",
    groups: [
      {
        title: "Latar",
        fields: [
          {
            t: "select",
            k: "bg",
            label: "Latar chart",
            options: optionsOf(CHART_BACKGROUNDS),
            hint: "Tiap latar sudah diuji dengan semua pasangan warna candle, di mode terang dan gelap.",
          },
        ],
      },
      {
        title: "Garis bantu",
        fields: [
          check("vGrid", "Grid tegak"),
          check("hGrid", "Grid datar"),
          { t: "select", k: "cross", label: "Garis kursor", options: [DASH, DOT, SOLID] },
          num("text", "Ukuran teks sumbu", [10, 14], "px"),
        ],
      },
      {
        title: "Margin",
        fields: [
          num("padTop", "Atas", [0, 40], "%"),
          num("padBottom", "Bawah", [0, 40], "%"),
          num("padRight", "Kanan", [0, 40], "candle"),
        ],
        note: "Latar chart mengikuti tema terang atau gelap aplikasi.",
      },
      {
        title: "Asisten AI",
        fields: [
          check(
            "aiView",
            "AI boleh memindahkan simbol, timeframe, dan posisi chart",
            "Berlaku untuk AI di Terminal, AI Chat, dan Claude Desktop. AI tidak memindahkan chart saat Anda sedang menggesernya.",
          ),
          check("aiMarks", "Tandai gambar buatan AI di chart"),
          check(
            "aiZones",
            "Tampilkan zona asisten di chart",
            "Zona entry dan resisten atau support terdekat dari analisa asisten. Daftarnya tetap ada di tab Analisa.",
          ),
        ],
      },
    ],
  },
  {
    id: "trading",
    label: "Trading",
    groups: [
      {
        title: "Order",
        fields: [
          {
            t: "select",
            k: "quickMode",
            label: "Saat Sell atau Buy diklik",
            options: QUICK_MODES.map(({ id, name }) => [id, name]),
            hint: "Slip: konfirmasi dulu. One-click: langsung mengirim, tombol terkunci sampai selesai. Beast: langsung mengirim dan boleh diklik berkali-kali, order dikirim bergiliran. Batas risiko tetap diperiksa. Geseran garis tetap lewat slip. Diingat per akun.",
          },
          num("beastLimit", "Beast: batas antrean", [1, 1000], "klik", "Klik di luar batas ini ditolak."),
          num("beastAgeSec", "Beast: umur antrean", [1, 120], "detik", "Klik yang menunggu lebih lama dibatalkan."),
          {
            t: "text",
            k: "lot",
            label: "Lot tombol Sell dan Buy (simbol ini)",
            placeholder: "lot minimum",
            hint: "Sama dengan kolom lot di bar atas. Batas lot simbol tetap diperiksa di sana.",
          },
          check("execSound", "Suara saat order terkirim"),
          check(
            "execMarks",
            "Tanda eksekusi di candle",
            "Panah di candle tempat order terisi: naik di bawah candle untuk buy, turun di atas candle untuk sell. Dari riwayat 120 hari terakhir.",
          ),
        ],
      },
      {
        title: "Posisi dan order di chart",
        fields: [
          {
            t: "select",
            k: "tradeMode",
            label: "Garis posisi dan order (simbol ini)",
            options: [
              ["all", "Semua, selebar chart"],
              ["compact", "Ringkas, garis pendek"],
              ["hidden", "Sembunyikan"],
            ],
          },
          {
            t: "select",
            k: "plUnit",
            label: "Laba / rugi di label",
            options: [
              ["money", "Uang"],
              ["pips", "Pips"],
              ["percent", "Persen dari saldo"],
            ],
          },
          {
            t: "select",
            k: "labelSide",
            label: "Letak label garis",
            options: [
              ["split", "SL / TP di kiri, lainnya di kanan"],
              ["right", "Kanan, dekat sumbu harga"],
              ["left", "Kiri"],
            ],
            hint: "Berlaku untuk garis selebar chart. Garis pendek selalu berlabel di kanan.",
          },
        ],
      },
      {
        title: "Warna dan gaya garis",
        fields: [
          color("lineBuy", "Garis posisi Buy", "netral"),
          color("lineSell", "Garis posisi Sell", "netral"),
          color("linePending", "Garis order pending", "netral"),
          color("lineSl", "Garis stop loss", "merah"),
          color("lineTp", "Garis take profit", "hijau"),
          color("lineAvg", "Garis harga rata-rata", "warna aksen"),
          color("lineAlert", "Garis alert", "jingga"),
          color("lineLast", "Garis harga terakhir", "warna aksen"),
          color("lineCross", "Garis kursor", "abu-abu"),
          num(
            "lineOpacity",
            "Kepekatan garis posisi dan order",
            [20, 100, 10],
            "%",
            "Makin kecil makin redup. Label dan harga di sumbu tetap jelas.",
          ),
          num("lineWidth", "Tebal garis posisi dan order", [1, 3], "px"),
          { t: "select", k: "lineStyle", label: "Gaya garis posisi", options: [SOLID, DASH, DOT] },
        ],
        note: "Satu warna dipakai di tema terang dan gelap: pilih warna yang terbaca di keduanya.",
      },
    ],
  },
  {
    id: "alert",
    label: "Alert",
    groups: [
      {
        title: "Garis di chart",
        fields: [check("alertLines", "Tampilkan garis alert"), check("alertActiveOnly", "Hanya alert yang aktif")],
      },
      {
        title: "Pemberitahuan",
        fields: [
          num("alertVolume", "Volume suara alert", [0, 100, 10], "%"),
          {
            t: "select",
            k: "toastSeconds",
            label: "Pemberitahuan di aplikasi hilang sendiri setelah",
            options: [
              [5, "5 detik"],
              [15, "15 detik"],
              [60, "1 menit"],
              [0, "Tidak hilang sendiri"],
            ],
          },
        ],
      },
    ],
  },
  {
    id: "peristiwa",
    label: "Peristiwa",
    groups: [
      {
        title: "Di chart",
        fields: [
          check("breaks", "Garis batas hari"),
          check("news", "Penanda berita ekonomi berdampak besar"),
          check("newsFutureOnly", "Hanya berita yang akan datang"),
        ],
      },
      { title: "Pemberitahuan", fields: [check("newsNotify", "Notifikasi sistem menjelang berita besar")] },
    ],
  },
];
