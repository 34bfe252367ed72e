/*
 * Turns an offer's client, name and `ai` into the name of its sender: the chat first, then the
 * terminal's CLIs, then outside programs.
 */
import { AI_CLIS, CLI_NAMES } from "../../shared/ai-clients.ts";
import { getLang } from "../../shared/i18n/t.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import { outsideAi } from "../../shared/outside-ai.ts";
import { senderText } from "../../shared/refusals/permissions.ts";

/** The AI that has prepared this, as its user knows it. */
export function senderOf({ client, name = "claude", ai }: Pick<SlipOffer, "client" | "name" | "ai">): string {
  if (client === "chat") return "AI Chat";
  if (ai === "terminal") {
    // A prefix is enough: "gemini-cli-mcp-client" is found by "gemini".
    const cli = AI_CLIS.find((each) => name.toLowerCase().startsWith(each));
    return cli ? CLI_NAMES[cli] : senderText(ai, getLang());
  }
  // The whole name must match; a missing one counts as "claude".
  return /^claude([- ](ai|code|desktop))?$/i.test(name) ? "Claude" : outsideAi(name);
}
