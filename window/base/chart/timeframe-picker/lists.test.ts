/*
 * Checks how the stored lists of stars and added intervals are read, changed and written back. The
 * tests work on the Map that fakeStorage returns, which is set up again before each of them.
 */
import { beforeEach, expect, test } from "vitest";
import { fakeStorage } from "../../state/testing.ts";
import { addCustomTimeframe, customTimeframes, deleteCustomTimeframe, starredTimeframes, toggleStar } from "./lists.ts";

let storage: Map<string, string>;
beforeEach(() => {
  storage = fakeStorage();
});

// "h1" is normalized, while 5 and "X9" are dropped and the rest is sorted. An empty list stays
// empty; only text that holds no list falls back to the default stars.
test.each([
  ['["h1", 5, "X9", "M5"]', ["M5", "H1"]],
  ["[]", []],
  ['{"M5": true}', ["M1", "M5", "M15", "H1", "H4", "D1"]],
  ["[", ["M1", "M5", "M15", "H1", "H4", "D1"]],
])("stored stars %s are read as %j", (text, stars) => {
  storage.set("zuv.tf.stars", text);
  expect(starredTimeframes.get()).toEqual(stars);
});

test("an interval is added unless it is offered anyway or out of range", () => {
  expect(addCustomTimeframe("M", "90")?.id).toBe("M90");
  // M60 becomes H1, which is offered anyway: it is returned but is missing from the stored list
  // below.
  expect(addCustomTimeframe("M", "60")?.id).toBe("H1");
  expect(addCustomTimeframe("T", "10000")?.id).toBe("T10000");
  expect(addCustomTimeframe("M", "0")).toBeNull();
  expect(storage.get("zuv.tf.custom")).toBe('["T10000","M90"]');
});

test("a deleted interval loses its star too", () => {
  addCustomTimeframe("M", "7");
  toggleStar("M7");
  toggleStar("M1");
  // M1 was starred by default, so toggling took it out.
  expect(starredTimeframes.get().slice(0, 3)).toEqual(["M5", "M7", "M15"]);
  deleteCustomTimeframe("M7");
  expect([...customTimeframes.get(), ...starredTimeframes.get()]).not.toContain("M7");
});
