import { expect, it } from "vitest";
import { quickMessage, sayBad, sayGood, setNote } from "./messages.ts";

it("a later note takes the place of good news, never of a failure", () => {
  sayGood("copied");
  setNote("not saved");
  expect(quickMessage.get()).toBeNull();
  sayBad("refused");
  setNote("saved");
  expect(quickMessage.get()?.text).toBe("refused");
});
