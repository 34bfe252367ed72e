/*
 * Runs AutomationStore on a new in-memory database for each test, so ids start at 1 again and a
 * test can name rows by number. Rows go in through `add`, change through `claim` and `patch`, and
 * are read back with `get` and `list`.
 */
import { beforeEach, expect, test } from "vitest";
import type { ScheduledTask } from "./records.ts";
import { AutomationStore } from "./store.ts";

let store: AutomationStore;
const task: ScheduledTask = { prompt: "Look at gold", repeat: "once", runs: 0 };
const due = Date.UTC(2026, 11, 21, 1, 30);

beforeEach(() => {
  store = new AutomationStore(":memory:");
});

test("of two that want the same row only the first gets it", () => {
  const { id } = store.add("highlight", "A", { drawing: 7 }, "user", due);
  // After the first claim the status is "triggered", so the second one's UPDATE, which asks for
  // "pending", changes 0 rows.
  expect([store.claim(id, "pending", "triggered"), store.claim(id, "pending", "cancelled")]).toEqual([true, false]);
  expect(store.get(id)?.status).toBe("triggered");
  expect(store.claim(99, "pending", "cancelled")).toBe(false);
});

test("a patch keeps what it doesn't name", () => {
  const row = store.add("task", null, task, "chat", due);
  expect(row).toMatchObject({ kind: "task", status: "pending", data: task, due_at: "2026-12-21T01:30:00.000Z" });
  store.patch(row.id, { status: "done" });
  expect(store.get(row.id)).toEqual({ ...row, status: "done" });
  const data = { ...task, runs: 1 };
  store.patch(row.id, { data, due: due + 1 });
  expect(store.get(row.id)).toEqual({ ...row, status: "done", data, due_at: "2026-12-21T01:30:00.001Z" });
  // No row has this id: the UPDATE matches nothing and nothing is thrown.
  store.patch(99, { status: "done" });
  store.remove(row.id);
  expect(store.get(row.id)).toBeUndefined();
});

test("rows are listed newest first, by kind, status and account", () => {
  for (const account of ["A", null, "B", "A"]) store.add("task", account, task, "user", due);
  store.add("highlight", "A", { drawing: 1 }, "user", due);
  // Row 1 belongs to A, so row 4 is the only one of A still pending.
  store.claim(1, "pending", "paused");
  const ids = (options: Parameters<AutomationStore["list"]>[1]) => store.list("task", options).map(({ id }) => id);
  expect(ids({})).toEqual([4, 3, 2, 1]);
  expect(ids({ account: null })).toEqual([2]);
  expect(ids({ account: "A", status: "pending" })).toEqual([4]);
  // The store raises a limit below 1 to 1.
  expect(ids({ limit: 0 })).toEqual([4]);
});
