import { expect, test } from "vitest";
import { chatTimeLabel } from "./labels.ts";

test.each([
  [new Date(2026, 5, 15, 9, 5).toISOString(), "09.05"],
  [new Date(2026, 2, 3, 12).toISOString(), "3 Mar"],
  [new Date(2025, 2, 3, 12).toISOString(), "3 Mar 2025"],
  ["never", ""],
])("a conversation of %s is dated %j", (time, label) => {
  expect(chatTimeLabel(time, new Date(2026, 5, 15, 12).getTime())).toBe(label);
});
