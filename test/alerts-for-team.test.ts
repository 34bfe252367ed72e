/*
 * Checks that an AI caller can neither change nor delete a drawing or script on which an alert
 * that opens a team case depends. Drawings and scripts outside such alerts stay open to it, and
 * the same calls made without the AI caller succeed.
 */
import { expect, onTestFinished, test } from "vitest";
import { begin, callerNamed } from "../core/call/call.ts";
import { alertTriggersIn } from "../main/team/alerts.ts";
import { DEFAULT_ALERT_NOTIFY, type PriceAlert } from "../window/alerts/records.ts";
import { alertWith, studySource } from "../window/alerts/testing.ts";
import { startCore } from "./core-runtime.ts";

test("an AI leaves the lines and scripts alone that decide when the user's alerts open a team case", async () => {
  let alerts: PriceAlert[] = [];
  // Reads `alerts` anew at each call, so the list assigned further down takes effect on the
  // running core.
  const alertTriggers = async () => alertTriggersIn({ "zuv.priceAlerts": JSON.stringify(alerts) });
  const core = await startCore({ hooks: { alertTriggers } });
  onTestFinished(() => core.stop());
  await core.terminal();
  // Runs the call under the caller "mcp"; a bare `core.call` further down stands for the user.
  const byAi = (name: string, input: object) => begin(callerNamed("mcp"), () => core.call(name, { ...input }));
  const points = [1, 2].map((t) => ({ t, p: 2300 }));
  const draw = () => byAi("save_chart_drawing", { symbol: "XAUUSD", kind: "trend", points });
  // `line` will carry a team alert, `plain` an ordinary one and `free` none.
  const [line, plain, free] = [await draw(), await draw(), await draw()];
  const write = () => byAi("save_chart_script", { name: "A", code: "pane()" });
  const [script, other] = [await write(), await write()];

  const notify = { ...DEFAULT_ALERT_NOTIFY, team: "Look for a setup" };
  const on = ({ id }: { id: number }) => ({ line: { drawing: id, name: "" } });
  // The script appears only in the alert's additional condition, so the guard has to look beyond
  // the main line.
  const second = { op: "gt", price: 1, source: studySource(`script:${script.id}`, "p0") } as const;
  alerts = [alertWith({ notify, ...on(line), and: [second] }), alertWith(on(plain))];

  for (const [name, input] of [
    ["save_chart_drawing", { id: line.id, points }],
    ["delete_chart_drawing", { id: line.id }],
    ["save_chart_script", { id: script.id, code: "pane(false)" }],
    ["delete_chart_script", { id: script.id }],
  ] as const) {
    await expect(byAi(name, input)).rejects.toThrow("only the user may change or delete it");
  }
  await byAi("save_chart_drawing", { id: plain.id, points });
  await byAi("save_chart_script", { id: other.id, code: "pane(false)" });
  // Deleting in bulk is stricter than changing one: `plain` could be edited above, yet it is kept
  // here because an alert uses it.
  expect(await byAi("delete_chart_drawings", { symbol: "XAUUSD" })).toMatchObject({
    removed_ids: [free.id],
    kept_ids: [line.id, plain.id],
  });
  expect(await core.call("save_chart_drawing", { id: line.id, text: "mine" })).toMatchObject({ text: "mine" });
  expect(await core.call("delete_chart_script", { id: script.id })).toEqual({ removed: true, which: "A" });
});
