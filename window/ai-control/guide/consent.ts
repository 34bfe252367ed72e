import { checkStillWanted, keepGuide } from "./guide.ts";
import { guideNow, setGuide, subscribeGuide } from "./state.ts";

/** With the wait for a busy user before it, this ends before the minute after which AI clients give up on a call. */
const ASK_S = 45;

type Answer = "allowed" | "declined" | "lapsed";

/** What was declined or left unanswered isn't asked a second time while the guide lasts. */
const refused = new Map<string, Exclude<Answer, "allowed">>();
let pendingAnswer: ((answer: Answer) => void) | undefined;

subscribeGuide(() => {
  if (guideNow().on) return;
  pendingAnswer?.("declined");
  refused.clear();
});

const declined = (sentence: string) => new Error(`the user declined: ${sentence}. Do not ask again in this session.`);
const unanswered = (sentence: string) =>
  new Error(`the user did not answer when this was asked before: ${sentence}. Do not ask again in this session.`);

function ask(kind: string, text: string, onRefusal: (answer: Exclude<Answer, "allowed">) => void): Promise<Answer> {
  return new Promise((resolve) => {
    const lapse = setTimeout(() => pendingAnswer?.("lapsed"), ASK_S * 1000);
    pendingAnswer = (answer) => {
      clearTimeout(lapse);
      pendingAnswer = undefined;
      if (answer !== "allowed") onRefusal(answer);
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
  const before = refused.get(question);
  if (before) throw before === "declined" ? declined(sentence) : unanswered(sentence);
  if (pendingAnswer) throw new Error("the user is still being asked about another action; wait for their answer");

  const answer = await ask(kind, sentence, (refusal) => refused.set(question, refusal));
  if (answer === "declined") throw declined(sentence);
  if (answer === "lapsed") {
    throw new Error(`the user did not answer within ${ASK_S} s, so it was not done: ${sentence}. Go on without it.`);
  }
}

export const answerConsent = (yes: boolean): void => pendingAnswer?.(yes ? "allowed" : "declined");
