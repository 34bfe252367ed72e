/*
 * Whole seconds show no milliseconds, while half a second stays as .500.
 */
import { expect, test } from "vitest";
import { isoFromUnix } from "./server-time.ts";

test.each([
  [1714558830, "2024-05-01T10:20:30Z"],
  [1714558830.5, "2024-05-01T10:20:30.500Z"],
])("%d s is %s", (seconds, text) => expect(isoFromUnix(seconds)).toBe(text));
