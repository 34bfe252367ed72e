import { type Phrase, t } from "../../shared/i18n/t.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import { joined } from "../base/joined.ts";
import type { AlertCondition, AlertExpiry, AlertNotify, AlertOp, PriceAlert } from "./records.ts";

/** What alerts are chosen from. The labels are read when asked for: while modules load, the language may be unknown. */

const OP_LABELS: Record<AlertOp, Phrase> = {
  cross: "Melintas",
  cross_up: "Melintas naik",
  cross_down: "Melintas turun",
  gt: "Lebih besar dari",
  lt: "Lebih kecil dari",
  enter: "Masuk kanal",
  exit: "Keluar kanal",
  inside: "Di dalam kanal",
  outside: "Di luar kanal",
  move_up: "Bergerak naik",
  move_down: "Bergerak turun",
};

export const opLabel = (op: AlertCondition["op"]): string => (op === "event" ? op : t(OP_LABELS[op]));

export interface AlertChoice<Value> {
  value: Value;
  label: () => string;
}

export const worded = <Value>(choices: readonly AlertChoice<Value>[]) =>
  choices.map(({ value, label }) => ({ value, label: label() }));

export const ALERT_EXPIRY_CHOICES: readonly AlertChoice<AlertExpiry>[] = [
  { value: "none", label: () => t("Tanpa batas") },
  { value: "day", label: () => t("Akhir hari ini") },
  { value: "week", label: () => t("1 minggu") },
  { value: "month", label: () => t("1 bulan") },
  { value: "date", label: () => t("Tanggal tertentu") },
];

export const ALERT_SOUND_CHOICES: readonly AlertChoice<string>[] = [
  { value: "", label: () => t("Tanpa suara") },
  { value: "lonceng", label: () => t("Lonceng") },
  { value: "ding", label: () => "Ding" },
  { value: "bip", label: () => t("Bip") },
  { value: "alarm", label: () => "Alarm" },
];

export const ALERT_REPEAT_CHOICES: readonly AlertChoice<number>[] = [
  { value: 0, label: () => t("Sekali") },
  { value: 5, label: () => t("5 detik") },
  { value: 10, label: () => t("10 detik") },
  { value: 30, label: () => t("30 detik") },
];

/** What a message can name in double braces, in either language's word, whichever the window speaks. */
export const MESSAGE_VALUES = [
  { id: "simbol", en: "symbol", label: () => t("Simbol") },
  { id: "timeframe", en: "timeframe", label: () => t("Timeframe") },
  { id: "harga", en: "price", label: () => t("Harga saat terpicu") },
  { id: "level", en: "level", label: () => t("Level alert") },
  { id: "waktu", en: "time", label: () => t("Waktu") },
] as const;

export const ALERT_STATE_LABELS: Record<PriceAlert["state"], () => string> = {
  active: () => t("Aktif"),
  paused: () => t("Dijeda"),
  fired: () => t("Terpicu"),
  expired: () => t("Kedaluwarsa"),
};

export const lineGoneText = (): string =>
  t("Garisnya sudah dihapus: alert ini tidak berbunyi. Ubah untuk memilih garis lain, atau hapus.");

export const lineEndsText = (): string =>
  t(
    "Garisnya tidak sampai ke candle berikutnya: alert ini tidak berbunyi. Tarik garisnya ke kanan, atau hapus alertnya.",
  );

export const notStoredText = (): string =>
  t(
    "Perubahan alert tidak tersimpan: disk atau ruang simpan ZUV penuh. Kosongkan ruang di disk atau hapus alert lama, lalu coba lagi.",
  );

/** Of an alert that opens a team case. */
export const teamRequestText = ({ notify }: PriceAlert): string =>
  joined(". ", t("Buka peluang Tim Trading AI"), notify.team);

/** Of an alert that has fired without opening the team case that it asks for. */
export const noTeamText = (): string => t("Tim Trading AI tidak dimulai");

/** What a firing tells `late`, and how, where that is too late for an order: the notices are still welcome. */
export const withoutTeam = ({ notify, late }: { notify: AlertNotify; late?: string }) => ({
  notify: { ...notify, team: undefined },
  late: joined(" ", late, notify.team?.trim() && `${noTeamText()}.`),
});

/** Of an alert that opens a team case, and was set or switched on while its condition held. */
export const holdsAlreadyText = (): string =>
  t(
    "Kondisinya sudah terpenuhi sekarang. Alert baru berbunyi dan memulai tim setelah kondisi itu sempat tidak terpenuhi.",
  );

/** Of an active alert whose next firing opens no team case, or waits until that may. */
export function teamWaitsText({ state, held, case: number }: PriceAlert): string | undefined {
  if (state !== "active") return undefined;
  if (held?.early === "holds") return holdsAlreadyText();
  return held?.spent && number !== undefined ? toUser(because("team_alert_holds_on", { number })) : undefined;
}

/** Of an old alert that puts the team to work. */
export const teamAccountUnknownText = (): string =>
  t(
    "Tim Trading AI tidak bekerja untuk alert ini: akun tempat permintaannya dibuat tidak diketahui. Pilih akunnya, tekan Ubah di sini, lalu simpan.",
  );
