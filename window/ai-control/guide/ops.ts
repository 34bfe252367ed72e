import { z } from "zod";
import type { Schedule } from "../../../core/automation/schedule.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { ownClockText, scheduleEndText, scheduleText } from "../../schedule/texts.ts";
import { beforeOthers, isOthersTurn } from "../act/turns.ts";
import { squeezeText } from "../map/squeeze.ts";
import { fieldsOf, type Ops, whoAsks } from "../op.ts";
import { askUserConsent } from "./consent.ts";
import { countdown } from "./countdown.ts";
import {
  keepGuide,
  leaveBar,
  offerUndo,
  offerUndoInBar,
  offerUndoOf,
  showGuide,
  showUndone,
  userJustStopped,
  withdrawUndo,
} from "./guide.ts";
import { uiHighlight } from "./highlight.ts";
import { uiScroll } from "./scroll.ts";
import { guideNow, isNotice, setGuide } from "./state.ts";
import { uiWait } from "./wait-for.ts";

const LONGEST_LINE = 120;
const LONGEST_SENTENCE = 160;
/** The main process keeps its questions short, but for the words of a task, which are read before the yes. */
const LONGEST_QUESTION = 1200;
/** How long the user has to come back and let a held AI go on. */
const HOLD_IDLE_MS = 120_000;
/** From the end of what the user has allowed to that of its bar: what it has changed may be told there meanwhile. */
const OVER_MS = 1000;

const NOTE = {
  line: z.string().optional(),
  undo: z.boolean().optional(),
  hold: z.string().optional(),
  undone: z.string().optional(),
};

/** What the user has allowed last, as the bar tells it while it is done. */
let allowed = { who: "", line: "" };
const over = countdown(() => {
  const { who, line, ask } = guideNow();
  if (who === allowed.who && line === allowed.line && !ask && !isNotice(guideNow())) leaveBar();
});

/** What shows the user the way, and what the main process has to tell or ask in the AI's bar. */
export const GUIDE_OPS: Ops = {
  ui_highlight: uiHighlight,
  ui_wait: uiWait,
  ui_scroll: uiScroll,

  ui_note(request) {
    if (request.over === true) {
      if (whoAsks(request) === allowed.who) over.start(OVER_MS);
      return { shown: false };
    }
    if (request.undo === false) {
      withdrawUndo(request);
      return { shown: false };
    }
    if (userJustStopped(whoAsks(request))) {
      // The AI was stopped while this change was still on its way.
      if (request.undo === true) offerUndo(request);
      return { shown: false };
    }
    if (isOthersTurn(request)) {
      if (request.undo === true) offerUndoOf(request);
      return { shown: false };
    }
    const before = guideNow();
    const { line = before.who === whoAsks(request) ? before.line : "", undo, hold, undone } = fieldsOf(request, NOTE);
    showGuide(request, squeezeText(line, LONGEST_LINE), "act");
    if (hold) keepGuide(HOLD_IDLE_MS);
    setGuide({ hold: squeezeText(hold, LONGEST_SENTENCE) || undefined });
    if (undo) offerUndoInBar(request);
    if (undone) setGuide({ line: squeezeText(undone, LONGEST_QUESTION), undone: true });
    return { shown: true };
  },

  ui_ask(request) {
    const schedules = z.custom<Schedule>(isRecord).optional();
    const fields = { kind: z.string(), what: z.string(), same: z.string().optional(), schedule: schedules };
    const { kind, what: asked, same = asked, schedule } = fieldsOf(request, fields);
    // The time comes first: whoever says yes to a long prompt must have seen how often it runs.
    const when = schedule ? [`${scheduleText(schedule)}.`, scheduleEndText(schedule), ownClockText(schedule)] : [];
    const [what, question] = [asked, same].map((text) => [...when, text].filter(Boolean).join(" "));
    return beforeOthers(request, async () => {
      const line = squeezeText(what, LONGEST_LINE);
      showGuide(request, line, "act");
      try {
        await askUserConsent(request, kind, squeezeText(what, LONGEST_QUESTION), { question });
      } catch (error) {
        showUndone(request, line);
        throw error;
      }
      over.cancel();
      allowed = { who: whoAsks(request), line };
      return { allowed: true };
    });
  },
};
