import { expect, test } from "vitest";
import { mostNeeded } from "./most-needed.ts";

test("tools give way in the order of what a chat can best do without", () => {
  const records = [
    { name: "get_quotes", does: "reads", essential: true },
    { name: "preview_grid", does: "previews" },
    { name: "cancel_automation", does: "writes", decides: true },
    { name: "get_seasonality", does: "reads" },
    { name: "render_daily_report", does: "writes" },
    { name: "delete_watch", does: "writes", decides: true },
    { name: "save_watch", does: "writes", decides: true },
    { name: "get_ui_state", does: "reads" },
  ] as const;
  const offered = [
    "mcp__mail__send",
    "get_ui_state",
    "save_watch",
    "delete_watch",
    "render_daily_report",
    "get_seasonality",
    "preview_grid",
    "cancel_automation",
    "Bash",
    "mcp__zuv__get_quotes",
  ].map((name) => ({ name }));
  expect(mostNeeded(offered, 10, records)).toEqual(offered);
  expect(mostNeeded(offered, 9, records).map(({ name }) => name)).toEqual([
    "mcp__zuv__get_quotes",
    "Bash",
    "preview_grid",
    "cancel_automation",
    "get_seasonality",
    "render_daily_report",
    "delete_watch",
    "save_watch",
    "get_ui_state",
  ]);
});
