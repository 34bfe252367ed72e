/*
 * Times two queries of the window's map on a screen of 1,000 table rows. `timed` builds the screen
 * in a bench page, asks the same query nine times, and passes only if the median is under the
 * bound and each round counted 5,000 controls, so a fast but incomplete answer fails.
 */
import { median, withBenchPage } from "./bench-page.ts";

const ROWS = 1000;
const CONTROLS = 5 * ROWS;
const ROUNDS = 9;
const BOUND_MS = 60;

/**
 * Five controls a row: the lot field, the checkbox, the link and two buttons.
 */
const row = (n: number) => `<tr data-ai="confirm" data-ai-kind="position">
  <td><label for="lot${n}">Lot ${n}</label><input id="lot${n}" value="0.1"></td>
  <td><label><input type="checkbox"> <span>Keep ${n}</span></label></td>
  <td><a href="#/pasar"><b>XAUUSD</b></a></td>
  <td><div><button><svg width="9" height="9"></svg><span>Close ${n}</span></button><button>Edit</button></div></td>
</tr>`;

const SCREEN = `<main id="content" data-ai="allow" style="height: 100vh; overflow: auto"><div><section><table>
  ${Array.from({ length: ROWS }, (_, n) => row(n)).join("")}
</table></section></div></main>`;

/** `counted` says of the answer how many controls were looked at. */
const timed = (call: string, counted: string) => () =>
  withBenchPage("ui-map.ts", async (page) => {
    // Reading `offsetHeight` forces the layout now, so the first round doesn't pay for it.
    await page.evaluate(`root.innerHTML = ${JSON.stringify(SCREEN)}; root.offsetHeight`);
    const round = `{ const start = performance.now(), answer = bench.${call}; [performance.now() - start, ${counted}] }`;
    const rounds: [ms: number, controls: number][] = [];
    while (rounds.length < ROUNDS) rounds.push(await page.evaluate(round));
    const took = median(rounds.map(([ms]) => ms));
    return {
      figure: `${took.toFixed(0)} ms, the first ${rounds[0][0].toFixed(0)} ms`,
      ok: took < BOUND_MS && rounds.every(([, controls]) => controls === CONTROLS),
    };
  });

/**
 * The search must find one control in each row: 5 * 1,000 meets the same count as the full map.
 */
export const benches = [
  {
    what: "the window's map of 5,000 controls",
    bound: `under ${BOUND_MS} ms`,
    run: timed("uiTree({})", "answer.count + answer.scrolled_out_of_view"),
  },
  {
    what: "a control found in the window's map of 5,000",
    bound: `under ${BOUND_MS} ms`,
    run: timed('uiFind({ query: "lot" })', "5 * answer.found"),
  },
];
