/*
 * Checks which alerts keep inputs that no drawn study has any more. Each row gives the studies
 * drawn now, against a single one with a Length of 100 before.
 */
import { expect, test } from "vitest";
import { alertWith, studySource } from "../../alerts/testing.ts";
import { alertsLeftBehind, type Drawn } from "./kept-inputs.ts";

const study = (uid: string, n: number, type = "script:1"): Drawn => ({ uid, type, inputs: { Length: n } });
const drawn = [study("a", 100)];

test.each<[string, Drawn[], boolean]>([
  ["a study with other inputs leaves its alerts behind", [study("a", 300)], true],
  ["one that is drawn as before doesn't", [study("a", 100), study("b", 300)], false],
  ["nor does one whose like is drawn, too", [study("a", 300), study("b", 100)], false],
  ["nor does one that was removed", [study("b", 300)], false],
])("%s", (_name, now, left) => {
  // Only the first alert fits the study drawn before. The others have another Length, another type
  // or no study, so they must never be reported.
  const alerts = [
    alertWith({ source: studySource("script:1", "p0", { Length: 100 }) }),
    alertWith({ source: studySource("script:1", "p0", { Length: 50 }) }),
    alertWith({ source: studySource("script:2", "p0") }),
    alertWith(),
  ];
  expect(alertsLeftBehind(alerts, drawn, now)).toEqual(left ? [alerts[0]] : []);
});
