/*
 * Shows what a watch's AI learns from the past and lets the user change it: whether results are
 * told, and which corrections stand. Changes leave through `commands.learn`, and the new state
 * comes back in the `watch` prop, so the lists are not copied into state here. The text of a
 * correction being typed is kept in `unsentCorrection` under the watch's id, apart from the
 * component. `Corrections` owns that text and lends it to `NewCorrection`, which reports typing
 * and closing back to it.
 */
import { useState } from "react";
import { z } from "zod";
import type { WatchBoardResult, WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../shared/no-order.ts";
import { MAX_CORRECTIONS, orderName, type TicketOutcome } from "../../shared/watch.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { givenPriceText, monthShort } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { Toggle } from "../base/widgets/toggle.tsx";
import { WordsHeeded } from "../team/words-heeded.tsx";
import type { BoardCommands } from "./commands.ts";
import { correctionField, isCorrection } from "./corrections.ts";
import { outcomeTone, rText } from "./texts.ts";

/**
 * Limits the rows alone. The sentence below them counts all the results: with 10 of them, 3 rows
 * are drawn and the sentence says 10.
 */
const SHOWN_RESULTS = 3;

/** The new correction of a watch; none where its form is closed. */
const unsentCorrection = new Unsent("watch-correction", z.string().optional());

interface LearnedProps {
  watch: WatchBoardWatch;
  busy: boolean;
  commands: BoardCommands;
}

/** What every round of a watch is told beside its brief: how earlier entries ended, and its user's corrections. */
export function Learned(props: LearnedProps) {
  return (
    <div className="watch-learned">
      <p className="watch-small">{t("Yang diberitahukan ke AI")}</p>
      <Results {...props} />
      <Corrections {...props} />
      <button type="button" className="link" onClick={() => props.commands.openBrief(props.watch)}>
        {t("Lihat brief lengkap")}
      </button>
    </div>
  );
}

function Results({ watch, busy, commands }: LearnedProps) {
  // `tally` comes ready-made with the watch and isn't counted from `results` here.
  const { results, tally, tell_results } = watch;
  return (
    <div>
      <div className="watch-row">
        <b>{t("Hasil entry sebelumnya")}</b>
        <div className="watch-far" {...AI_DENY}>
          <Toggle
            checked={tell_results}
            disabled={busy}
            label={<span className="unseen">{t("Beri tahu AI hasil entry sebelumnya")}</span>}
            onChange={(on) => commands.learn(watch, { tell_results: on })}
          />
        </div>
      </div>
      <ul>
        {results.slice(0, SHOWN_RESULTS).map((result) => (
          <ResultLine key={`${result.finding} ${result.at}`} result={result} />
        ))}
      </ul>
      <p className="muted">
        {results.length === 0
          ? t("Belum ada entry yang selesai.")
          : t("{n} entry terakhir: {w} untung, {l} rugi, {u} tidak terisi. Bersih {r}.", {
              n: results.length,
              w: tally.won,
              l: tally.lost,
              u: tally.unfilled,
              r: rText(tally.net_r),
            })}
      </p>
    </div>
  );
}

/**
 * An unfilled order is told without a result, even if it has an `r`. A stop is told by its short
 * name: `sl` with an `r` of -1 reads "SL −1,0 R" in Indonesian. Without an `r`, only the kind is
 * left.
 */
function endingText({ kind, r }: TicketOutcome): string {
  if (kind === "not_filled") return t("tidak terisi");
  return joined(" ", kind === "closed" ? t("ditutup") : kind.toUpperCase(), rText(r));
}

/**
 * An order type that is missing is named as a market order.
 */
function ResultLine({ result: { at, side, order_type, entry, outcome } }: { result: WatchBoardResult }) {
  // Day and month are those of the user's own time zone.
  const date = new Date(at);
  return (
    <li className="watch-result">
      <span className="muted">{`${date.getDate()} ${monthShort(date.getMonth())}`}</span>
      <span>{`${orderName({ side, order_type: order_type ?? "market" })} ${givenPriceText(entry)}`}</span>
      <span className={outcomeTone(outcome)}>{endingText(outcome)}</span>
    </li>
  );
}

/**
 * Lists the corrections and holds the form for a new one. The link that opens the form is gone
 * while the form is open and once the list has reached `MAX_CORRECTIONS`.
 */
function Corrections(props: LearnedProps) {
  const { watch, busy, commands } = props;
  const { config, corrections } = watch;
  const of = String(watch.id);
  // Starts as undefined, which means that the form is closed, unless a text was left for this
  // watch.
  const [typed, setTyped] = useUnsent(unsentCorrection, () => undefined, of);
  // Starts as false, so a form that comes back with an earlier text doesn't pull the focus to
  // itself.
  const [opened, setOpened] = useState(false);
  // Compared with undefined because an empty text is an open form too; testing the text for truth
  // would close the form as soon as its last letter is deleted.
  const teaching = typed !== undefined;
  // The empty text opens the form, and `opened` lets it take the focus.
  const begin = () => {
    setTyped("");
    setOpened(true);
  };
  // Called by the cancel button, and by `add` after its command has been awaited. The typed text
  // is gone afterwards in both cases.
  const close = () => {
    setTyped(undefined);
    // Another screen may be shown by now.
    unsentCorrection.forget(of);
  };
  const asShown = useAsShown();
  // Sends the whole list without the one at `index`; for index 1 of three, that is the first and
  // the third. Removing by position tells two corrections with the same words apart, and
  // `toSpliced` leaves the array in the prop as it was.
  const without = (index: number) => commands.learn(watch, { corrections: corrections.toSpliced(index, 1) });
  return (
    <div {...AI_DENY}>
      <p className="watch-row">
        <b>{t("Koreksi Anda")}</b>
        <span className="watch-small">{t("{n} dari {max}", { n: corrections.length, max: MAX_CORRECTIONS })}</span>
        {!teaching && corrections.length < MAX_CORRECTIONS && (
          <button type="button" className="link watch-far" onClick={begin}>
            {t("Tambah koreksi")}
          </button>
        )}
      </p>
      {corrections.length === 0 && !teaching && (
        <p className="muted">{t("Belum ada. Nilai sebuah peluang sebagai Buruk untuk menambahkannya.")}</p>
      )}
      <ol className="watch-corrections">
        {corrections.map((text, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a correction is known by its number, also to the AI
          <li key={index}>
            <span className="copyable">{asShown(text)}</span>
            <IconButton
              small
              label={t("Hapus koreksi ini")}
              disabled={busy}
              onClick={() => without(index)}
              {...SINGLE_PRESS}
            >
              <Icon name="t-no" size={14} />
            </IconButton>
          </li>
        ))}
      </ol>
      {config.entry !== "ask" && corrections.some(wantsNoOrder) && (
        <p role="status">
          {t("Koreksi Anda tidak ingin order otomatis, jadi tidak ada order yang dikirim tanpa persetujuan Anda.")}
        </p>
      )}
      <WordsHeeded said={corrections} />
      {teaching && <NewCorrection {...props} text={typed} opened={opened} onText={setTyped} onClose={close} />}
    </div>
  );
}

interface NewCorrectionProps extends LearnedProps {
  /**
   * Just as typed, with spaces at its ends; they are trimmed only when it is sent.
   */
  text: string;
  /** By a press, rather than with what was left in it. */
  opened: boolean;
  onText(text: string): void;
  onClose(): void;
}

function NewCorrection({ watch, busy, commands, text, opened, onText, onClose }: NewCorrectionProps) {
  // The form closes only if the command reports success. Otherwise the text stays, so that the
  // user can try again without retyping it.
  async function add() {
    // Appended at the end, so the corrections before it keep their numbers. The list sent replaces
    // the old one, which is why the old ones are sent along.
    if (await commands.learn(watch, { corrections: [...watch.corrections, text.trim()] })) onClose();
  }
  return (
    <div className="watch-row watch-new-correction">
      <LimitedArea
        {...correctionField()}
        aria-label={t("Tambah koreksi")}
        // It was opened to be typed into.
        autoFocus={opened}
        value={text}
        onChange={(event) => onText(event.target.value)}
      />
      <Button kind="main" small disabled={busy || !isCorrection(text)} onClick={add}>
        {t("Tambah")}
      </Button>
      <Button small onClick={onClose}>
        {t("Batal")}
      </Button>
    </div>
  );
}
