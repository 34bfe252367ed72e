import { expect, it } from "vitest";
import { quickMessage, sayBad, sayGood, sayUntaken, setNote } from "./messages.ts";

it("a later note takes the place of good news, never of a failure", () => {
  sayGood("copied");
  setNote("not saved");
  expect(quickMessage.get()).toBeNull();
  sayBad("refused");
  setNote("saved");
  expect(quickMessage.get()?.text).toBe("refused");
});

it("of the presses that were not taken, the last one is named, once and behind what became of an order", () => {
  quickMessage.set(null);
  sayUntaken("Buy");
  sayUntaken("Sell");
  expect(quickMessage.get()?.text).toBe("Sell");
  sayBad("refused");
  sayUntaken("Buy");
  sayUntaken("Buy");
  expect(quickMessage.get()?.text).toBe("refused Buy");
});
