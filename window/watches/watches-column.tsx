/*
 * Lays out the column of watches: a head with the count and the button for a new one, a card for
 * each watch, and a closing line on how they run. Data comes from the board, while the open
 * question and running commands come from the view; the column breaks both down into the props of
 * each card.
 */
import { t } from "../../shared/i18n/t.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyState } from "../base/widgets/empty-state.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import type { ColumnProps } from "./findings-column.tsx";
import { oldRuleText } from "./texts.ts";
import { WatchCard } from "./watch-card.tsx";

/**
 * Cards other than the one asked about get an undefined question, so opening one leaves that prop
 * of the others unchanged and their memo can hold. Busy is shared: a running command anywhere
 * blocks the same buttons on all cards. Each card's old rule text is made from the findings with
 * its own watch id.
 */
export function WatchesColumn({ board, view, commands, now }: ColumnProps) {
  const { watches, findings, max } = board;
  // At the limit the button is disabled and its tip says why; below it there is no tip text. A
  // count above the limit counts as full too.
  const full = watches.length >= max;
  return (
    <section className="watch-column" aria-label={t("Pantau")}>
      <header className="watch-head">
        <h3>{t("Pantau")}</h3>
        <small>{t("{n} dari {max}", { n: watches.length, max })}</small>
        <Tip text={full && t("Batas {n} pantauan tercapai", { n: max })} named={!full}>
          <Button
            kind={watches.length === 0 ? "main" : "plain"}
            disabled={full}
            onClick={() => commands.show({ editor: "new" })}
            {...AI_DENY}
          >
            {t("Pantauan baru")}
          </Button>
        </Tip>
      </header>
      {watches.length === 0 && (
        <div className="watch-box">
          <EmptyState title={t("Belum ada pantauan")}>
            {t(
              "Tentukan simbol, seberapa sering, dan apa yang dicari. AI menganalisa pada jam yang Anda atur dan aplikasi mengirim ordernya dalam batas risiko Anda.",
            )}
          </EmptyState>
        </div>
      )}
      {watches.map((watch) => (
        <WatchCard
          key={watch.id}
          watch={watch}
          oldRule={oldRuleText(findings.filter(({ watch_id }) => watch_id === watch.id))}
          real={board.real}
          netting={board.netting}
          maxLot={board.maxLot}
          heldUntil={board.quota?.until}
          question={view.question?.watch === watch.id ? view.question.about : undefined}
          busy={view.running > 0}
          now={now}
          commands={commands}
        />
      ))}
      <p className="watch-small">
        {board.dryRun
          ? t("Mode simulasi (DRY_RUN): peluang dihitung dan diperiksa, tetapi order tidak dikirim.")
          : t("Berjalan selama ZUV terbuka dan akun tersambung, dalam batas risiko Anda.")}{" "}
        {t(
          "Memakai Claude Code Anda; paling banyak {n} putaran bersamaan (atur di Pengaturan). Sampai {max} pantauan.",
          { n: board.parallel, max },
        )}
      </p>
    </section>
  );
}
