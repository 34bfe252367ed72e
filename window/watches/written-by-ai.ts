/*
 * Finds which settings of a watch differ from those its user last agreed to, and puts both sides
 * into words. A single table pairs each setting's name with the keys to compare and the way to say
 * them, so the same wording serves the value now and the value before.
 */
import type { WatchBoardWatch } from "../../shared/desks.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { WatchConfig } from "../../shared/watch.ts";
import { formatNumber } from "../base/format.ts";
import { watchScheduleText } from "./schedule-text.ts";
import { sizingText } from "./texts.ts";

/**
 * Typed as a full Record, so a new kind of entry doesn't compile until it has a phrase.
 */
const ENTRIES: Record<WatchConfig["entry"], Phrase> = {
  auto: "Entry otomatis",
  ask: "Tanya saya dulu",
  team: "Serahkan ke Tim",
};

const switched = (on: boolean): string => t(on ? "Nyala" : "Mati");

interface Part {
  name: Phrase;
  /**
   * A change in any of these keys brings up the part, once.
   */
  of: readonly (keyof WatchConfig)[];
  /**
   * Gets the whole config because the active hours are worded from schedule and every_min
   * together.
   */
  say(config: WatchConfig): string;
}

/** Every setting of a watch, in the words of its editor; what may cost money comes first. */
const PARTS: readonly Part[] = [
  { name: "Saat peluang ditemukan", of: ["entry"], say: ({ entry }) => t(ENTRIES[entry]) },
  { name: "Ukuran tiap entry", of: ["sizing"], say: ({ sizing }) => sizingText(sizing) },
  {
    name: "Batas entry sehari",
    of: ["max_entries_day"],
    // Null means no limit and needs words of its own.
    say: ({ max_entries_day: most }) => (most === null ? t("Tanpa batas") : formatNumber(most, 0)),
  },
  { name: "Tanpa SL dan TP (saya tutup sendiri)", of: ["exits"], say: ({ exits }) => switched(exits === "manual") },
  { name: "Yang dicari", of: ["brief"], say: ({ brief }) => brief },
  { name: "Simbol", of: ["symbols"], say: ({ symbols }) => symbols.join(", ") },
  { name: "Timeframe", of: ["timeframe"], say: ({ timeframe }) => timeframe },
  { name: "Jam aktif (WIB)", of: ["schedule", "every_min"], say: watchScheduleText },
  {
    name: "AI boleh mengurus posisi dan order yang menunggu",
    of: ["manage"],
    say: ({ manage }) => switched(manage),
  },
  { name: "Model AI", of: ["model"], say: ({ model }) => model },
  { name: "Lewati putaran saat pasar tutup", of: ["skip_closed"], say: ({ skip_closed }) => switched(skip_closed) },
  {
    name: "Lewati putaran bila pasar nyaris tidak bergerak",
    of: ["skip_quiet"],
    say: ({ skip_quiet }) => switched(skip_quiet),
  },
];

interface Written {
  name: string;
  now: string;
  /**
   * Missing when the user never agreed to anything, so there is nothing to compare with.
   */
  was?: string;
}

/**
 * What an AI has written in a watch since its user last saved it or switched it on. Of one that they never did, only what
 * its card doesn't show.
 */
export function writtenByAi({ config, agreed }: Pick<WatchBoardWatch, "config" | "agreed">): Written[] {
  if (!agreed) return [{ name: t("Yang dicari"), now: config.brief }];
  // Compares by content, as sizing, schedule and symbols are objects or lists that are never the
  // same by identity after a reload. Order counts too: the same symbols in another order are a
  // change.
  const isChanged = (key: keyof WatchConfig) => JSON.stringify(config[key]) !== JSON.stringify(agreed[key]);
  // Filtering keeps the order of the table. If every_min goes from 15 to 5 and the schedule
  // changes as well, one line on the active hours comes out.
  return PARTS.filter(({ of }) => of.some(isChanged)).map(({ name, say }) => ({
    name: t(name),
    now: say(config),
    was: say(agreed),
  }));
}
