/*
 * Puts two studies into a fake storage, one of them from a user's script and one hidden, and
 * checks what captureViewState and currentViewSteps make of them.
 */
import { expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { scriptStudies } from "../studies/scripts/script-studies.ts";
import { scriptStudyDefinition } from "../studies/scripts/script-study.ts";
import { routineStepText } from "./steps.ts";
import { captureViewState, currentViewSteps } from "./view-state.ts";

test("the user's own scripts are steps like any other indicator, by their names", () => {
  vi.stubGlobal("location", { hash: "#/pasar" });
  const study = { uid: "a", type: "script:3", inputs: { Period: 21 } };
  fakeStorage().set("zuv.studies", JSON.stringify([study, { uid: "b", type: "rsi", inputs: { n: 14 }, hidden: true }]));
  const script = { id: 3, name: "My trend" } as Parameters<typeof scriptStudyDefinition>[0];
  // The definition has to be registered under the study's type before the steps are put into
  // words: the text says My trend, not script:3.
  scriptStudies.set("script:3", scriptStudyDefinition(script));
  expect([...captureViewState(undefined).studies.values()]).toEqual([{ type: "script:3", inputs: { Period: 21 } }]);
  // The chart step comes first in the list, hence toContain.
  expect(currentViewSteps(undefined).map(routineStepText)).toContain("Pasang indikator My trend Period=21");
});
