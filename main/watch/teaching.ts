import { flat } from "../../core/desks/flat.ts";
import type { Runtime } from "../../core/runtime.ts";
import { t } from "../../shared/i18n/t.ts";
import { MAX_CORRECTION_CHARS, MAX_CORRECTIONS, type Rating, type Watch } from "../../shared/watch.ts";

type Desk = Pick<Runtime, "watches" | "active">;

/** The window works only on the active account's watches. */
export function onScreen({ watches, active }: Desk, id: number): Watch {
  const watch = watches.get(id);
  if (!watch || watch.account !== active) throw new Error(t("Pantauan ini sudah tidak ada."));
  return watch;
}

function correct({ watches }: Desk, id: number, corrections: string[]): void {
  if (corrections.filter((text) => text.trim()).length > MAX_CORRECTIONS) {
    throw new Error(t("Pantauan ini sudah punya {n} koreksi. Hapus satu dulu di kartunya.", { n: MAX_CORRECTIONS }));
  }
  watches.setCorrections(id, corrections);
}

/**
 * A note only marks the call; a rule also becomes a correction, which the next round's brief carries. It takes the place of
 * the one that the user gave with the same call before.
 */
export function watchRate(
  desk: Desk,
  id: number,
  rating: Rating | null,
  words: { note?: string; rule?: string },
): void {
  const finding = desk.watches.findings.get(id);
  if (!finding) throw new Error(t("Peluang ini sudah tidak ada."));
  const watch = onScreen(desk, finding.watch_id);
  const rule = flat(words.rule ?? "", MAX_CORRECTION_CHARS).trim();
  const old = desk.watches.findings.ownRule(finding);
  const corrections = new Set([...watch.corrections.map((text) => (text === old ? rule : text)), rule]);
  correct(desk, watch.id, [...corrections]);
  desk.watches.findings.rateFinding(id, rating, words.note?.trim() || rule);
}

export function watchLearn(desk: Desk, id: number, change: { corrections?: string[]; tell_results?: boolean }): void {
  onScreen(desk, id);
  if (change.corrections) correct(desk, id, change.corrections);
  if (change.tell_results !== undefined) desk.watches.setTellResults(id, change.tell_results);
}
