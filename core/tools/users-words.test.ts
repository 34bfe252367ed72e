/*
 * Sets three messages as what the user has said in a chat call, asks for a brief on two symbols,
 * and checks which of those messages end up in its text.
 */
import { expect, test } from "vitest";
import { begin, callerNamed } from "../call/call.ts";
import { withUsersWords } from "./users-words.ts";

test("what its user wanted closed before is no rule for work that is set up later", () => {
  const said = [
    "At nine tonight check my positions and close whatever is losing.",
    "Close my gold, and don't buy any more today.",
    "Keep an eye on bitcoin for pullbacks, 0.02 lots.",
  ];
  const { text } = begin(callerNamed("chat", "chat"), () => withUsersWords(["BTCUSD", "XAUUSD"], "Pullbacks"), {
    said,
  });
  expect(text).not.toContain("whatever is losing");
  expect(text).toContain("don't buy any more today");
  // The lot size stands only in the last message.
  expect(text).toContain("0.02 lots");
});
