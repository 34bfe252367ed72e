/*
 * Draws one line of the history, which stands for a finding or for an action. An action has no
 * `finding`, so it gets its text and nothing more. A finding that was handed to the team also gets
 * a link to its case, and one with an outcome gets its result, followed by the rating or by the
 * buttons to give one.
 */
import type { WatchBoardFinding } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { joined } from "../base/joined.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { selectedCase } from "../team/selection.ts";
import type { BoardCommands } from "./commands.ts";
import { RateButtons } from "./correction-form.tsx";
import type { WatchHistoryLine } from "./history.ts";
import { outcomeKindText, outcomeRText, outcomeTone, sideText } from "./texts.ts";

interface HistoryLineProps extends LineProps {
  line: WatchHistoryLine;
  /** There are several watches. */
  named: boolean;
}

/**
 * What `HistoryLine` passes on untouched, as `rest`, to the buttons under the line.
 */
interface LineProps {
  busy: boolean;
  commands: BoardCommands;
}

/**
 * The watch's name and the text go through `asShown`; the symbol and the side are drawn as they
 * are.
 */
export function HistoryLine({ line: { finding, watch, text, tone }, named, ...rest }: HistoryLineProps) {
  const asShown = useAsShown();
  return (
    <li>
      <p className={`copyable ${tone ?? "muted"}`}>
        {named && `${asShown(watch)}: `}
        {finding && <b>{`${finding.symbol} ${sideText(finding.side)} `}</b>}
        {asShown(text)}
      </p>
      {finding?.status === "handed" && finding.team && <CaseLink id={finding.team.id} />}
      {finding && <LineOutcome finding={finding} {...rest} />}
    </li>
  );
}

function CaseLink({ id }: { id: number }) {
  const { go } = useApp();
  // The case is selected before the screen changes, so the team's screen already finds it chosen
  // when it is first drawn.
  const show = () => {
    selectedCase.set(id);
    go("tim");
  };
  return (
    <button type="button" className="link" onClick={show}>
      {t("Lihat di Tim")}
    </button>
  );
}

/**
 * A rating, once given, takes the place of the buttons. Good is stored with the id alone, while
 * bad hands the whole finding to `commands.correct`.
 */
function LineOutcome({ finding, busy, commands }: LineProps & { finding: WatchBoardFinding }) {
  const { outcome, rating } = finding;
  // A finding without an outcome has nothing to rate yet.
  if (!outcome) return null;
  return (
    <div className="watch-row" {...AI_DENY}>
      <span className={outcomeTone(outcome)}>{joined(", ", outcomeKindText(outcome), outcomeRText(outcome))}</span>
      {rating ? (
        <span className="watch-chip">{t(rating === "good" ? "Bagus" : "Buruk")}</span>
      ) : (
        <RateButtons
          busy={busy}
          onGood={() => commands.rate(finding.id, "good")}
          onBad={() => commands.correct(finding)}
        />
      )}
    </div>
  );
}
