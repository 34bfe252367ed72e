/*
 * Checks what outcomeOf tells of a token from the audit log alone: undefined while nothing but a
 * preview is noted, otherwise sent, refused or unknown. Each test writes entries in the order in
 * which they would come and asks again in between, so the order of the lines matters.
 */
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import "../../test/owners-call.ts";
import { AuditLog } from "../store/audit.ts";
import { outcomeOf } from "./outcome.ts";

/**
 * Each test gets a log in a fresh folder, closed when it ends. The account is "A", which the calls
 * for outgoing and lost orders must name too.
 */
function openLog() {
  const audit = new AuditLog(join(freshFolder(), "audit.sqlite"), () => "A");
  onTestFinished(() => audit.close());
  const row = (token: string, detail: unknown = {}) => ({ token, action: "open", request: {}, detail });
  return { audit, row };
}

test("an order that the program's end has cut short may have been sent, and never reads as if it had not", () => {
  const { audit, row } = openLog();
  audit.record("previewed", row("a"));
  expect(outcomeOf(audit, "a")).toBeUndefined();
  // Of a close nothing is noted before it leaves.
  expect(outcomeOf(audit, "a", true)).toMatchObject({ ok: false, fate: "unknown" });
  audit.outgoing.note(row("a"));
  expect(outcomeOf(audit, "a")).toMatchObject({ ok: false, fate: "unknown" });
  // Giving up on the order proves nothing about its fate, so it stays unknown and doesn't become
  // refused.
  audit.outgoing.giveUp("A");
  expect(outcomeOf(audit, "a")).toMatchObject({ ok: false, fate: "unknown" });
});

test("an order whose answer was lost is told as sent once it was found, alone or in a grid", () => {
  const { audit, row } = openLog();
  audit.record("previewed", row("grid", { legs: ["a", "b"] }));
  for (const token of ["a", "b"]) audit.record("unknown", { ...row(token, { error: "No answer" }), symbol: "X" });
  expect(outcomeOf(audit, "a")).toMatchObject({ ok: false, fate: "unknown" });
  // Given up as never sent, it came all the same.
  audit.record("failed", row("a", { error: "Not there" }));
  expect(outcomeOf(audit, "a")).toMatchObject({ ok: false, fate: "refused" });
  // Although "a" was noted as failed, it is still among the unanswered: it comes first and gets
  // ticket 7, "b" gets 8. The grid then counts both as done.
  for (const [i, order] of audit.lost.unanswered("A").entries()) audit.lost.noteFound("A", order, 7 + i);
  expect(outcomeOf(audit, "a")).toEqual({
    ok: true,
    data: { mode: "LIVE", executed: true, fate: "sent", result: { order: 7 } },
  });
  expect(outcomeOf(audit, "grid")).toMatchObject({ data: { fate: "sent", result: { done: 2, failed: 0 } } });
});

test("positions that close together aren't told as closed while their broker may still refuse one", () => {
  const { audit, row } = openLog();
  audit.record("executed", { ...row("a", { sent: [{ ticket: 1 }, { ticket: 2 }] }), action: "close_many" });
  // The same entry reads as unknown while the close is under way, and as sent afterwards.
  expect(outcomeOf(audit, "a", "under way")).toMatchObject({ ok: false, fate: "unknown" });
  expect(outcomeOf(audit, "a", true)).toMatchObject({ ok: true, data: { fate: "sent" } });
});

test("a grid tells how many of its orders went, and that one without an answer may have", () => {
  const { audit, row } = openLog();
  audit.record("previewed", row("grid", { legs: ["a", "b", "c"] }));
  expect(outcomeOf(audit, "grid")).toBeUndefined();
  audit.record("executed", row("a", { order: 1 }));
  audit.record("failed", row("b", { error: "No money" }));
  const steps = [{ step: "order 1" }, { step: "order 2" }, { step: "order 3" }];
  // "a" is done; "b" was refused and "c" has no entry, which makes 2 failed. Because of "c" the
  // fate of the whole is unknown, though executed is true.
  expect(outcomeOf(audit, "grid")).toMatchObject({
    data: { executed: true, fate: "unknown", result: { done: 1, failed: 2, steps, why: [{ code: "steps_unsure" }] } },
  });
});
