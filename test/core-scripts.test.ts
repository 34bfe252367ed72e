/*
 * Follows one chart script through the tools from saving to deletion, mainly to show when its
 * status is kept, cleared or refused.
 */
import { expect, onTestFinished, test } from "vitest";
import { startCore } from "./core-runtime.ts";

test("a script is saved, told how it ran, changed and deleted", async () => {
  const core = await startCore();
  onTestFinished(() => core.stop());
  await core.terminal({ login: 1 });
  const save = (input: Record<string, unknown>) => core.call("save_chart_script", input);

  await expect(save({ name: "A" })).rejects.toThrow("a new script needs name and code");
  // The name is cut to 60 characters, and new code starts without a status even if one is sent.
  expect(await save({ name: "x".repeat(70), code: "pane()", status: "ok" })).toMatchObject({
    id: 1,
    name: "x".repeat(60),
    status: null,
  });
  expect(await save({ id: 1, status: "ok" })).toMatchObject({ status: "ok" });
  // An unknown status is ignored and the earlier one stays.
  expect(await save({ id: 1, name: "B", status: "other" })).toMatchObject({ name: "B", status: "ok" });
  // New code clears the status, which told how the old code ran.
  await save({ id: 1, code: "pane(false)" });
  expect(await core.call("list_chart_scripts")).toMatchObject({
    count: 1,
    scripts: [{ code: "pane(false)", status: null }],
  });

  expect(await core.call("delete_chart_script", { id: 1 })).toEqual({ removed: true, which: "B" });
  // A late status for a deleted script is dropped quietly, while a change to it is an error.
  expect(await save({ id: 1, status: "ok" })).toBeNull();
  await expect(save({ id: 1, name: "C" })).rejects.toThrow("script 1 not found");
});
