/*
 * Checks that an hour on a border belongs to the session that starts there, such as 7 to London.
 */
import { expect, it } from "vitest";
import { sessionOf } from "./trading-sessions.ts";

it.each([
  [0, "Asia (00-07 UTC)"],
  [6.9, "Asia (00-07 UTC)"],
  [7, "London (07-12 UTC)"],
  [12, "London + New York (12-16 UTC)"],
  [16, "New York (16-21 UTC)"],
  [21, "Late (21-24 UTC)"],
  [23, "Late (21-24 UTC)"],
])("UTC hour %d is in %s", (hour, label) => expect(sessionOf(hour)).toBe(label));
