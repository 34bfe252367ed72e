/*
 * Times one look on average: it captures the view state after the stored studies changed and diffs
 * it against the previous capture. Each capture becomes the baseline of the next look, while the
 * earlier steps and the step memory start empty every time.
 */
import { fakeStorage } from "../base/state/testing.ts";
import { offeredStudies } from "../studies/definitions.ts";
import { MAX_STUDIES, newStudyInstance } from "../studies/instance.ts";
import { diffViewIntoSteps } from "./view-diff.ts";
import { captureViewState } from "./view-state.ts";

const LOOKS = 500;
const BOUND_MS = 2;

export const benches = [
  {
    what: `a look of the routine recorder at ${MAX_STUDIES} studies that were stored anew since the last`,
    bound: `under ${BOUND_MS} ms`,
    run: () => {
      const storage = fakeStorage();
      Object.assign(globalThis, { location: { hash: "#/pasar" } });
      const studies = offeredStudies().slice(0, MAX_STUDIES).map(newStudyInstance);
      // The same studies in two orders: even looks store the first text, odd looks the reversed
      // one, so each look finds a changed list.
      const texts = [studies, studies.toReversed()].map((list) => JSON.stringify(list));
      let last = captureViewState(undefined);
      const started = performance.now();
      for (let look = 0; look < LOOKS; look++) {
        storage.set("zuv.studies", texts[look % 2]);
        const next = captureViewState(undefined);
        diffViewIntoSteps(last, next, [], new Map());
        last = next;
      }
      const took = (performance.now() - started) / LOOKS;
      Reflect.deleteProperty(globalThis, "location");
      // The size check fails a run that was fast only because the studies were not captured.
      return { figure: `${took.toFixed(2)} ms`, ok: took < BOUND_MS && last.studies.size === MAX_STUDIES };
    },
  },
];
