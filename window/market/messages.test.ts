/*
 * Checks which message gives way to which when notes, results of orders and questions meet. The
 * stores belong to the module and carry over from one test to the next.
 */
import { expect, it } from "vitest";
import { noteLastingDeed } from "../base/state/lasting-deed.ts";
import { askAgain, quickMessage, sayBad, sayGood, sayUntaken, setNote } from "./messages.ts";

it("a later note takes the place of good news, never of a failure", () => {
  sayGood("copied");
  setNote("not saved");
  expect(quickMessage.get()).toBeNull();
  sayBad("refused");
  setNote("saved");
  expect(quickMessage.get()?.text).toBe("refused");
});

it("of the presses that were not taken, the last one is named, once and behind what became of an order", () => {
  // The failure from the test before would still stand here, and the names would be put behind it.
  quickMessage.set(null);
  sayUntaken("Buy");
  sayUntaken("Sell");
  expect(quickMessage.get()?.text).toBe("Sell");
  sayBad("refused");
  sayUntaken("Buy");
  // The text already contains "Buy", so the second press adds nothing.
  sayUntaken("Buy");
  expect(quickMessage.get()?.text).toBe("refused Buy");
});

it("an order that leaves meanwhile ends what an undo asks for, not what a click does", () => {
  askAgain("Ctrl+Z", "undo");
  noteLastingDeed("order");
  expect(quickMessage.get()).toBeNull();
  askAgain("Buy");
  noteLastingDeed("order");
  expect(quickMessage.get()?.text).toBe("Buy");
});
