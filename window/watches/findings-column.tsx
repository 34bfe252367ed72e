/*
 * Draws the findings side of the watch board: a header with one count, cards, history lines and,
 * below them, today's rounds. `cardsAndLines` decides which findings are cards and which are
 * lines, so a finding is never drawn as both. The column keeps no state of its own: everything
 * comes from `board` and `view`, and presses leave through `commands`, which is handed down
 * unchanged.
 */
import type { WatchBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { joined } from "../base/joined.ts";
import type { BoardCommands, BoardView } from "./commands.ts";
import { isBeingCorrected } from "./correction-form.tsx";
import { FindingCard } from "./finding-card.tsx";
import { cardsAndLines } from "./history.ts";
import { HistoryLine } from "./history-line.tsx";
import { WatchRounds } from "./rounds.tsx";
import { todaySince, usageText } from "./texts.ts";

/**
 * `now` settles which ended findings still count as today's. The text of `since` doesn't use it,
 * since `todaySince` reads the clock itself.
 */
export interface ColumnProps {
  board: WatchBoardData;
  view: BoardView;
  commands: BoardCommands;
  now: number;
}

export function FindingsColumn({ board, view, commands, now }: ColumnProps) {
  const { watches, findings, today } = board;
  // Also what was begun before another screen was shown, or before the finding had ended.
  const begun = findings.filter(isBeingCorrected).map(({ id }) => id);
  // An id may be in both lists. That does no harm, as `cardsAndLines` only asks whether an id is
  // included.
  const { cards, lines } = cardsAndLines(board, [...view.corrected, ...begun], now);
  // One running command is enough to make the buttons of all cards and lines busy, not just those
  // of the finding it is for.
  const busy = view.running > 0;
  const since = todaySince();
  // Comes before the count of entries in the header: with 2 waiting and 5 sent, only the 2 are
  // told.
  const waiting = findings.filter(({ status }) => status === "waiting").length;
  // Summed over the watches' own `today`, which is not the board's `today` taken apart above.
  // Without watches it is 0.
  const entries = watches.reduce((sum, watch) => sum + watch.today.sent, 0);
  return (
    <section className="watch-column" aria-label={t("Peluang{@findings}")}>
      <header className="watch-head">
        <h3>{t("Peluang{@findings}")}</h3>
        <small>
          {waiting > 0
            ? t("{n} menunggu keputusan Anda", { n: waiting })
            : joined(" ", t("hari ini {n} entry", { n: entries }), since)}
        </small>
      </header>
      {cards.length + lines.length === 0 && (
        <p className="muted">
          {watches.length === 0
            ? t("Belum ada pantauan. Buat satu di sebelah kanan.")
            : t("Belum ada peluang. Yang ditemukan AI muncul di sini, lengkap dengan apa yang dilakukan aplikasi.")}
        </p>
      )}
      {cards.map((finding) => (
        <FindingCard
          key={finding.id}
          finding={finding}
          real={board.real}
          watch={watches.find(({ id }) => id === finding.watch_id)}
          fixOpen={view.corrected.includes(finding.id)}
          busy={busy}
          commands={commands}
        />
      ))}
      {lines.length > 0 && (
        <ul className="watch-history">
          {lines.map((line) => (
            <HistoryLine key={line.key} line={line} named={watches.length > 1} busy={busy} commands={commands} />
          ))}
        </ul>
      )}
      <header className="watch-head watch-rounds-head">
        <h3>{joined(" ", t("Pemeriksaan hari ini"), since)}</h3>
        <small>
          {joined(
            ", ",
            t("tiap baris satu putaran"),
            today.rounds > 0 && t("{n} kali memanggil AI", { n: today.rounds }),
            usageText(today),
          )}
        </small>
      </header>
      <WatchRounds rounds={board.rounds} named={watches.length > 1} />
    </section>
  );
}
