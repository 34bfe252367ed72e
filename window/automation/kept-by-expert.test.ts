import { expect, test, vi } from "vitest";
import type { AccountView } from "../../shared/status.ts";
import { useKeptByExperts } from "./kept-by-expert.ts";

vi.mock("../base/data/use-tool.ts", () => ({
  useToolForEach: (name: string) => new Map([["A:1", name === "list_auto_stops" ? [{ ticket: 5 }] : []]]),
}));

test("what an expert told before its MT5 left the account isn't taken for what it still does", () => {
  const kept = [true, false].map((online) => {
    const account = { key: "A:1", online } as AccountView;
    return useKeptByExperts([account], [])(account).auto_stops;
  });
  expect(kept).toEqual([1, 0]);
});
