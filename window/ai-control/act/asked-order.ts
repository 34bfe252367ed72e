import { because, Refusal } from "../../../shared/refusals/refusals.ts";
import { AI_ACTOR, ASKED_ORDER } from "../../../shared/ui-control.ts";
import { windowApi } from "../../base/api.ts";
import type { WindowRequest } from "../op.ts";

/** What the user must know of the order that a press sends at once, by `aiSends`. What they agree to holds for it. */
export async function askedOrder(order: string, { by: source, session, client, work }: WindowRequest) {
  const actor = AI_ACTOR.parse({ source, session, client, work });
  const answer = await windowApi.tool("ui:order", JSON.parse(order), actor);
  if (!answer.ok) throw new Refusal(answer.why ?? [because("as_it_came", { words: answer.error })]);
  return ASKED_ORDER.parse(answer.data);
}
