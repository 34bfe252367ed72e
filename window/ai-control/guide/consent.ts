import { refuse } from "../../../shared/refusals/refusals.ts";
import { listen } from "../../base/state/events.ts";
import { type WindowRequest, whoAsks } from "../op.ts";
import { checkStillWanted, keepGuide, userJustStopped } from "./guide.ts";
import { type GuideQuestion, guideNow, setGuide, subscribeGuide } from "./state.ts";
import { userIsIdle } from "./user-idle.ts";

/** With the wait for a busy user before it, this ends before the minute after which AI clients give up on a call. */
const ASK_S = 45;
const LOOK_MS = 1000;
/** After this long, the user may be back who has left a question unanswered, or want what they have declined. */
const HELD_MS = 30_000;

/** It "ended" where the user went to another account or locked the window: they may well want it still. */
type Refusal = "declined" | "stopped" | "lapsed" | "ended";
type Answer = "allowed" | Refusal;

/**
 * What was declined or left unanswered isn't asked a second time at once, however often its AI tries. Whoever writes to the
 * chat is back, and may want it now.
 */
const refused = new Map<string, { answer: Refusal; at: number; sentence: string }>();
listen("zuv:chat-asked", () => refused.clear());
let pendingAnswer: ((answer: Answer) => void) | undefined;

subscribeGuide(() => {
  if (guideNow().on) return;
  pendingAnswer?.(userJustStopped() ? "stopped" : "ended");
  refused.clear();
});

const plain = (sentence: string): string => sentence.replace(/\.$/, "");

function refusalOf(answer: Refusal, sentence: string, trades?: string) {
  const what = plain(sentence);
  if (answer === "ended") return refuse("question_ended", { what });
  if (answer === "lapsed") return refuse("user_unanswered", { what, seconds: ASK_S });
  return refuse(answer === "stopped" ? "question_stopped" : "user_declined", { what, ...(trades && { trades }) });
}

const isOver = (until: number) => Date.now() >= until;

function ask(asked: Omit<GuideQuestion, "at" | "until">, onRefusal: (refusal: Refusal) => void): Promise<Answer> {
  return new Promise((resolve) => {
    const at = Date.now();
    const until = at + ASK_S * 1000;
    const lapse = () => pendingAnswer?.("lapsed");
    const timer = setTimeout(lapse, ASK_S * 1000);
    // That timer stands still while the computer sleeps.
    const look = setInterval(() => isOver(until) && lapse(), LOOK_MS);
    pendingAnswer = (answer) => {
      clearTimeout(timer);
      clearInterval(look);
      pendingAnswer = undefined;
      if (answer !== "allowed") onRefusal(answer);
      if (guideNow().on) {
        setGuide({ ask: undefined });
        keepGuide();
      }
      resolve(answer);
    };
    setGuide({ ask: { ...asked, at, until } });
  });
}

/**
 * Asks in the bar of a guide that is shown. Comes back only when the user allowed it. `trades` is what it would trade,
 * by `aiTrades`: a no that was given now tells it on. `question` is what it asks, without what changes by the minute.
 * `textNow` is the sentence with its figures as they are by now: the user answers that.
 */
export async function askUserConsent(
  request: WindowRequest,
  kind: string,
  sentence: string,
  { trades, textNow, question = sentence }: { trades?: string; textNow?(): string; question?: string } = {},
): Promise<void> {
  const key = `${whoAsks(request)}|${kind}|${question}`;
  checkStillWanted(request);
  const before = refused.get(key);
  const ago = before ? Date.now() - before.at : HELD_MS;
  // Whoever has left a question unanswered, and touched the window since, is back.
  if (before && ago < HELD_MS && (before.answer === "declined" || userIsIdle(ago))) {
    const what = plain(before.sentence);
    const again = { ago: Math.floor(ago / 1000), left: Math.ceil((HELD_MS - ago) / 1000) };
    if (before.answer === "declined") throw refuse("declined_already", { what, ...again });
    throw refuse("user_unanswered", { what, seconds: ASK_S, again });
  }
  if (pendingAnswer) throw refuse("another_question_open");

  const asked = { text: sentence, textNow, kind, trades };
  const answer = await ask(asked, (refusal) => refused.set(key, { answer: refusal, at: Date.now(), sentence }));
  if (answer !== "allowed") throw refusalOf(answer, sentence, trades);
}

/** A yes that comes after the question's time allows nothing: who asked may have wanted it days ago. */
export function answerConsent(yes: boolean): void {
  const { ask: question } = guideNow();
  const late = question !== undefined && isOver(question.until);
  pendingAnswer?.(!yes ? "declined" : late ? "lapsed" : "allowed");
}
