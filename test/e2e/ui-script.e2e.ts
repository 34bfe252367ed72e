import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal } from "./opened.ts";

/** Runs in the page. */
const SCRIPT = `(async () => {
  const seen = {};
  document.addEventListener("keydown", ({ key }) => (seen.key = key));
  document.addEventListener("click", ({ clientX, clientY }) => (seen.click = [clientX, clientY]));
  await zuv.tool("test:key", { key: "F9" });
  await zuv.tool("test:click", { x: 3.4, y: 4 });
  const width = innerWidth;
  await zuv.tool("test:zoom", { factor: 2 });
  seen.zoomed = Math.round(width / innerWidth);
  await zuv.tool("test:zoom");
  seen.back = innerWidth === width;
  seen.shot = await zuv.tool("test:shot", { name: "../top", rect: { x: 0, y: 0, width: 40.4, height: 20 } });
  await zuv.tool("test:frame");
  await zuv.tool("ai:get_positions");
  await zuv.tool("as:team:risk:4:get_account");
  const { data } = await zuv.aiActivity();
  seen.jobs = data.map(({ source, steps }) => [source, steps.length]);
  await zuv.tool("ai-note:ask");
  seen.waiting = (await zuv.aiActivity()).data.some(({ waiting }) => waiting);
  seen.unknown = (await zuv.tool("test:nothing")).ok;
  return seen;
})()`;

test("a script steers the window with keys, clicks and pictures, and works in the name of AIs", async () => {
  const { dataDir, port } = await freshData();
  await openTerminal({ port });
  const script = join(dataDir, "script.js");
  // The program is given only the path and runs the script itself, so the file has to exist before
  // the start.
  writeFileSync(script, SCRIPT);
  const env = { ZUV_UI_SCRIPT: script, ZUV_ACTIVITY_TEST: "1", ZUV_FRAMES_DIR: dataDir };
  const { program } = await openProgram(dataDir, env);

  // The result is printed as one line of JSON. The pattern asks for the line's end too, so that a
  // half-written line is not parsed.
  const [, result] = await until("the script's end", () => /ui-script: (.+)\n/.exec(program.output()));
  // Fractions are rounded: a click at 3.4 arrives at 3, and a width of 40.4 gives a picture of 40.
  // Zooming by 2 halves innerWidth, so the old width divided by the new one is 2. The "as:" call
  // is booked under the name before its last colon, the plain "ai:" call under the terminal.
  expect(JSON.parse(result)).toEqual({
    key: "F9",
    click: [3, 4],
    zoomed: 2,
    back: true,
    shot: { ok: true, data: { width: 40, height: 20 } },
    jobs: [
      ["team:risk:4", 1],
      ["terminal", 1],
    ],
    waiting: true,
    unknown: false,
  });
  // The picture was asked for as "../top"; the way out of the folder is dropped from the name.
  expect(readdirSync(join(dataDir, "shots"))).toEqual(["top.png"]);
  expect(readdirSync(join(dataDir, "demo"))).toEqual([expect.stringMatching(/^\d+\.jpg$/)]);
});
