import { refuse } from "../../../shared/refusals/refusals.ts";
import { checkStillWanted, keepGuide } from "./guide.ts";
import { guideNow, setGuide, subscribeGuide } from "./state.ts";

/** With the wait for a busy user before it, this ends before the minute after which AI clients give up on a call. */
const ASK_S = 45;

type Answer = "allowed" | "declined" | "lapsed";

/** What was declined or left unanswered isn't asked a second time while the guide lasts. */
const declinedAsks = new Set<string>();
let pendingAnswer: ((answer: Answer) => void) | undefined;

subscribeGuide(() => {
  if (guideNow().on) return;
  pendingAnswer?.("declined");
  declinedAsks.clear();
});

function ask(kind: string, text: string, onRefusal: () => void): Promise<Answer> {
  return new Promise((resolve) => {
    const lapse = setTimeout(() => pendingAnswer?.("lapsed"), ASK_S * 1000);
    pendingAnswer = (answer) => {
      clearTimeout(lapse);
      pendingAnswer = undefined;
      if (answer !== "allowed") onRefusal();
      if (guideNow().on) {
        setGuide({ ask: undefined });
        keepGuide();
      }
      resolve(answer);
    };
    setGuide({ ask: { text, kind, until: Date.now() + ASK_S * 1000 } });
  });
}

/** Asks in the bar of a guide that is shown. Comes back only when the user allowed it. */
export async function askUserConsent(kind: string, sentence: string): Promise<void> {
  const question = `${kind}|${sentence}`;
  checkStillWanted();
  if (declinedAsks.has(question)) throw refuse("user_declined", { what: sentence });
  if (pendingAnswer) throw refuse("another_question_open");

  const answer = await ask(kind, sentence, () => declinedAsks.add(question));
  if (answer === "declined") throw refuse("user_declined", { what: sentence });
  if (answer === "lapsed") throw refuse("user_unanswered", { what: sentence, seconds: ASK_S });
}

export const answerConsent = (yes: boolean): void => pendingAnswer?.(yes ? "allowed" : "declined");
