import { expect, test } from "vitest";
import type { Shell } from "../shell.ts";
import { settingsView } from "./in-force.ts";
import { schema } from "./schema.ts";

test("these settings never go to the window's screens", () => {
  const settings = schema.parse({});
  const view = settingsView({ settings, services: {} } as Shell);
  expect(Object.keys(settings).filter((name) => !(name in view))).toEqual([
    "bridgeTimeoutMs",
    "chatEffort",
    "chatDailyLimitUsd",
    "chatMonthlyLimitUsd",
    "chatModel",
    "chatHistoryTurns",
    "aiProvider",
    "claudeShutOut",
    "activeAccount",
    "trayShowPl",
  ]);
});
