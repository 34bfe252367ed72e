/*
 * Checks that attributed runs an ordering tool under the source that actingSource gives, and
 * reports it to called, while a reading tool stays the user's and goes unreported.
 */
import { expect, test } from "vitest";
import { callSource } from "../../core/accounts/context.ts";
import type { CallTool } from "./call-report.ts";
import { attributed } from "./tool-call.ts";

test("an order by an AI's click is the AI's order; what only reads stays the user's", async () => {
  let acting: "terminal" | undefined = "terminal";
  const noted: unknown[] = [];
  const ai = {
    actingSource: () => acting,
    called(call: unknown) {
      noted.push(call);
      // Thrown after noting the call: the answers expected below show that a failing report
      // doesn't spoil the result.
      throw new Error("the log is full");
    },
  };
  const plain: CallTool = async (name) => ({ ok: true, data: `${name} for ${callSource() ?? "the user"}` });
  const call = attributed(plain, ai, () => {});

  expect(await call("confirm_trade", { token: "x" })).toEqual({ ok: true, data: "confirm_trade for terminal" });
  // The null arguments are noted as {} in the report below.
  expect(await call("preview_order", null)).toMatchObject({ data: "preview_order for terminal" });
  expect(await call("get_positions", {})).toMatchObject({ data: "get_positions for the user" });
  expect(noted).toEqual([
    { source: "terminal", tool: "confirm_trade", args: { token: "x" }, ok: true, text: '"confirm_trade for terminal"' },
    { source: "terminal", tool: "preview_order", args: {}, ok: true, text: '"preview_order for terminal"' },
  ]);
  // With no AI acting, the same tool runs as the user's.
  acting = undefined;
  expect(await call("confirm_trade", {})).toMatchObject({ data: "confirm_trade for the user" });
});
