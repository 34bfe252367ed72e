/*
 * Draws one watch as a card: its settings, its state, what it has used today and the buttons that
 * act on it. The card hands its props whole to small line components, which take what they need,
 * and some of them draw nothing when they have nothing to tell. No state is kept here: the open
 * question and the busy flag come in as props, and clicks go out through the commands. An open
 * delete question takes the place of the buttons, while the question before switching on stands
 * right under the header.
 */
import { memo } from "react";
import type { WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { outsideAiOf } from "../../shared/outside-ai.ts";
import { entryNow } from "../../shared/watch.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { UnkeptPause } from "../account/unkept-pause.tsx";
import { localClock, lotText } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import { Toggle } from "../base/widgets/toggle.tsx";
import { SizeHeld } from "../team/size-held.tsx";
import { type BoardCommands, onlyLooksText, sendsReal } from "./commands.ts";
import { Learned } from "./learned.tsx";
import { exceeds } from "./lot-limit.ts";
import { watchScheduleText } from "./schedule-text.ts";
import { dayAndClockText, nettingText, offText, sizingText, teamHoldsText, todaySince, usageText } from "./texts.ts";
import { writtenByAi } from "./written-by-ai.ts";
import "./watch-card.css";

interface WatchCardProps {
  watch: WatchBoardWatch;
  /** What is left of its rule as it was before, in words. */
  oldRule: string;
  /**
   * Not enough by itself to speak of real orders: sendsReal weighs it together with the watch.
   */
  real: boolean;
  netting: boolean;
  /**
   * Null when there is no limit to hold a fixed lot against.
   */
  maxLot: number | null;
  /** The end of the hold after a usage limit. */
  heldUntil: number | undefined;
  /**
   * One value for both questions, so that a card can't have the two open at once.
   */
  question: "on" | "delete" | undefined;
  /**
   * Blocks switching on and an extra round, but not switching off, editing or deleting.
   */
  busy: boolean;
  /**
   * Handed down rather than read here, so that the lines that use it tell their times from the
   * same moment.
   */
  now: number;
  commands: BoardCommands;
}

/**
 * The memo compares props by identity, so a new watch or commands object, or another "now", draws
 * the card again. Symbols, timeframe and model go through a Set because each chip's text is also
 * its React key, and keys must not repeat within a list.
 */
export const WatchCard = memo(function WatchCard(props: WatchCardProps) {
  const { watch, oldRule, real, netting, question, busy, now, commands } = props;
  const { config, enabled, note, note_at } = watch;
  // The name goes through this once and then serves heading, article label and toggle label, so
  // the three can't differ. The AI's note goes through it too.
  const asShown = useAsShown();
  const name = asShown(watch.name);
  return (
    <article className="watch-box watch-card" data-off={!enabled || undefined} aria-label={name}>
      <header className="watch-row">
        <h4>{name}</h4>
        {byAiText(watch) && <span className="watch-chip">{byAiText(watch)}</span>}
        <div className="watch-far" {...AI_DENY}>
          <Toggle
            checked={enabled}
            disabled={busy && !enabled}
            label={<span className="unseen">{t("Nyalakan pantauan {name}", { name })}</span>}
            onChange={() => commands.toggle(watch, real || netting)}
          />
        </div>
      </header>
      {question === "on" && <SwitchQuestion {...props} />}
      <p className="watch-chips">
        {[...new Set([...config.symbols, config.timeframe, config.model])].map((chip) => (
          <span key={chip} className="watch-chip">
            {chip}
          </span>
        ))}
      </p>
      <div>
        <p>{watchScheduleText(config)}</p>
        <EntryLine {...props} />
        <SizeHeld held={watch.size_held} />
        {enabled && entryNow(watch) !== "ask" && <UnkeptPause />}
      </div>
      <StateLine {...props} />
      <StuckLine {...props} />
      {oldRule && (
        <p className="warn" role="status">
          {oldRule}
        </p>
      )}
      <Learned watch={watch} busy={busy} commands={commands} />
      {note && (
        <div>
          <p className="watch-small">
            {t("Catatan AI dari putaran {time}", { time: note_at ? dayAndClockText(note_at, now) : "" })}
          </p>
          <p className="copyable">{asShown(note)}</p>
        </div>
      )}
      <CostLine {...props} />
      {question === "delete" ? <DeleteQuestion {...props} /> : <WatchButtons {...props} />}
    </article>
  );
});

/**
 * A watch that someone other than the user created keeps that mark, whatever the user agreed to
 * later. One of the user's own is marked only while writtenByAi finds something, so the chip goes
 * once the agreed settings equal the current ones.
 */
function byAiText(watch: WatchBoardWatch): string | undefined {
  if (watch.created_by !== "user") return t("dibuat {ai}", { ai: outsideAiOf(watch.created_by) ?? "AI" });
  return writtenByAi(watch).length > 0 ? t("diubah AI") : undefined;
}

/**
 * Gathers what the user should know before switching on, all inside the alert and with the
 * question itself last. An earlier wording of a setting is left out where it reads the same as the
 * present one. Confirming calls switchTo directly, since toggle is what the header's switch uses;
 * cancelling only clears the question.
 */
function SwitchQuestion({ watch, real, netting, commands }: WatchCardProps) {
  const written = writtenByAi(watch);
  // Decides both the wording of the question and the mark on the button, so the two agree.
  const isReal = sendsReal(watch, real);
  const asShown = useAsShown();
  return (
    <div className="watch-warning watch-row" {...AI_DENY}>
      <div role="alert">
        {written.length > 0 && (
          <>
            <p>
              {t(
                watch.agreed
                  ? "AI mengubah pantauan ini sejak terakhir Anda simpan atau nyalakan:"
                  : "AI yang menulis pantauan ini:",
              )}
            </p>
            <ul className="watch-written">
              {written.map(({ name, now, was }) => (
                <li key={name}>
                  {name}: <b>{asShown(now)}</b>
                  {was !== undefined && was !== now && <small>{t("Sebelumnya: {was}", { was: asShown(was) })}</small>}
                </li>
              ))}
            </ul>
          </>
        )}
        {watch.config.exits === "manual" && entryNow(watch) !== "team" && (
          <p>
            {t("Batas rugi harian, kalau diisi, tidak menahan rugi entry tanpa SL: satu entry saja bisa melewatinya.")}
          </p>
        )}
        {netting && <p>{nettingText(watch.config.entry)}</p>}
        {entryNow(watch) !== "ask" && <UnkeptPause />}
        <p>
          {t(
            isReal
              ? "Akun ini LIVE. Pantauan ini mengirim order sungguhan tanpa bertanya, dalam batas risiko Anda. Nyalakan?"
              : "Nyalakan pantauan ini?",
          )}
        </p>
      </div>
      <Button kind="main" small data-real={isReal || undefined} onClick={() => commands.switchTo(watch, true)}>
        {t("Nyalakan")}
      </Button>
      <Button small onClick={() => commands.show({ question: undefined })}>
        {t("Batal")}
      </Button>
    </div>
  );
}

/**
 * Tells how the watch enters, how often it may, and at what size. One that asks first shows the
 * daily count only if a limit is set; the others show it with or without one. Size and missing
 * SL/TP are left out for the team, as that line speaks of the watch's own sizing.
 */
function EntryLine({ watch, maxLot }: WatchCardProps) {
  const { config, today } = watch;
  const { max_entries_day: most, sizing, exits } = config;
  // What holds now, by entryNow, and not the plain config.entry; the card's warnings go by the
  // same call.
  const entry = entryNow(watch);
  const unlimited = t(entry === "team" ? "tanpa batas peluang sehari" : "tanpa batas entry sehari");
  // Only a fixed lot can be compared with the limit. With a lot of 0.5 and a maxLot of 0.2 the
  // line adds that 0.2 is sent; with sizing by risk, or a null limit, nothing is added.
  const cut = sizing.mode === "lot" && maxLot !== null && exceeds(sizing.lot, maxLot);
  return (
    <p className="watch-entry">
      {entry === "ask" ? (
        <>
          {t("Bertanya dulu sebelum entry")}
          {config.manage && `, ${t("sesudahnya AI mengurusnya sendiri")}`}
        </>
      ) : (
        <b>{t(entry === "auto" ? "Entry otomatis" : "Serahkan ke Tim")}</b>
      )}
      {(entry !== "ask" || most !== null) && (
        <>
          {`, ${most === null ? unlimited : t("Anda batasi {n} sehari", { n: most })}`}
          {`, ${joined(" ", t("hari ini {n}", { n: today.entries }), todaySince())}`}
        </>
      )}
      {entry !== "team" && (
        <>
          {` · ${sizingText(sizing)}`}
          {exits === "manual" && <span className="warn"> · {t("tanpa SL/TP")}</span>}
          {cut && <span className="warn"> · {t("dikirim {max} (batas lot akun)", { max: lotText(maxLot) })}</span>}
        </>
      )}
    </p>
  );
}

/**
 * Shows one state at most, the first that applies. Apart from the hold, it doesn't ask whether the
 * watch is on, so findings and open orders of one switched off are still told.
 */
function StateLine({ watch, heldUntil }: WatchCardProps) {
  const { enabled, running, waiting, open } = watch;
  // The hold goes before everything else, but a watch that is off has no next try to announce.
  if (enabled && heldUntil !== undefined) {
    return <p className="warn">{t("Berhenti sementara, dicoba lagi {time}", { time: localClock(heldUntil) })}</p>;
  }
  // The order is the priority: with a round running and 2 findings waiting, only the analysis is
  // told, and the findings show once it ends.
  const text =
    (running && t("AI sedang menganalisa")) ||
    (waiting > 0 && t("Menunggu keputusan Anda atas {n} peluang", { n: waiting })) ||
    (open > 0 && t("{n} order atau posisi terbuka", { n: open })) ||
    teamHoldsText(watch);
  return text && <p className="watch-pulse">{text}</p>;
}

/**
 * Stays silent during a hold, when StateLine already says why nothing happens and when it goes on.
 */
function StuckLine({ watch, heldUntil, now }: WatchCardProps) {
  const { enabled, stuck } = watch;
  if (!enabled || !stuck || heldUntil !== undefined) return null;
  const time = dayAndClockText(stuck.since, now);
  return (
    <p className="warn" role="status">
      {t("AI tidak bisa bekerja sejak {time}. {why}", { time, why: stuck.why })}
    </p>
  );
}

/**
 * For a watch that is off, offText replaces the day's counts and the next time. For one that is
 * on, an empty next_at means that its schedule has no hour left, which is said in words instead of
 * leaving a gap.
 */
function CostLine({ watch, now }: WatchCardProps) {
  const { enabled, today, next_at } = watch;
  if (!enabled) return <p className="muted">{offText(watch)}</p>;
  const rounds = t("Hari ini: AI dipanggil {a} kali, {s} putaran dilewati", {
    a: today.asked,
    n: today.asked,
    s: today.skipped,
  });
  return (
    <p className="watch-entry">
      {`${joined(" ", joined(", ", rounds, usageText(today)), todaySince())}. `}
      <b className="watch-next">
        {next_at
          ? t("Berikutnya {time}", { time: dayAndClockText(next_at, now) })
          : t("Jadwalnya tidak punya jam lagi")}
      </b>
    </p>
  );
}

/**
 * Says what deleting doesn't undo: open orders and positions stay with the broker, and an order
 * being sent may still open. Each such sentence is added only when its count is above zero. The
 * focus starts on the cancel button, so pressing Enter right away deletes nothing.
 */
function DeleteQuestion({ watch, commands }: WatchCardProps) {
  return (
    <footer className="watch-row" {...AI_DENY}>
      <p role="alert">
        {joined(
          " ",
          t("Hapus pantauan ini, beserta peluang dan pemeriksaannya?"),
          watch.open > 0 &&
            t("{n} order atau posisinya tetap di broker. Order yang menunggu tetap dibatalkan bila setup-nya gugur.", {
              n: watch.open,
            }),
          watch.sending > 0 && t("{n} order sedang dikirim dan masih bisa terbuka.", { n: watch.sending }),
          teamHoldsText(watch),
        )}
      </p>
      <Button kind="danger" small onClick={() => commands.remove(watch)}>
        {t("Hapus")}
      </Button>
      {/* "Batal" stands where the button that asked was: a double click deletes nothing. */}
      <Button small className="watch-far" autoFocus onClick={() => commands.show({ question: undefined })}>
        {t("Batal")}
      </Button>
    </footer>
  );
}

/**
 * An extra round is refused while a command is busy or this watch already has a round running, but
 * it is offered for a watch that is off as well. The delete button only opens the question, and
 * sends the watch's id along so that the question shows on this card alone.
 */
function WatchButtons({ watch, busy, commands }: WatchCardProps) {
  return (
    <footer className="watch-row" {...AI_DENY}>
      <Button small onClick={() => commands.show({ editor: watch })}>
        {t("Sunting")}
      </Button>
      <Tip text={joined(". ", t("Satu putaran sekarang, di luar jadwal"), onlyLooksText(watch))}>
        <Button small disabled={busy || watch.running} onClick={() => commands.runNow(watch)}>
          {t("Periksa sekarang")}
        </Button>
      </Tip>
      <Button
        kind="quiet"
        small
        className="watch-far"
        onClick={() => commands.show({ question: { watch: watch.id, about: "delete" } })}
      >
        {t("Hapus")}
      </Button>
    </footer>
  );
}
