/*
 * Calls the terminal handlers with a partial fake of the terminal host. Two things are watched:
 * what reaches a session, and when the handlers report through `asked` that the user has asked for
 * something there. Each fake has only the methods that its test expects to be called.
 */
import { expect, test } from "vitest";
import { CH, type Channel } from "../../shared/channels.ts";
import type { TerminalHost } from "../terminal/host.ts";
import { registerTerminalIpc } from "./terminal.ts";

/**
 * A test that doesn't care who asked leaves out the second argument.
 */
function serve(terminal: Partial<TerminalHost>, asked: (session: number, inWords?: boolean) => void = () => {}) {
  const served = new Map<Channel, (...args: unknown[]) => unknown>();
  // Requests and messages land in one map, so that `ask` reaches both by their channel.
  const ipc = { handle: served.set.bind(served), on: served.set.bind(served) };
  const around = {
    ai: { typed: () => {}, asked, sessionOfTask: () => undefined },
    started: Promise.resolve(),
    log: () => {},
  };
  // The cast lets a fake be incomplete: calling a method that it lacks throws.
  registerTerminalIpc(ipc, { ...around, terminal: terminal as TerminalHost });
  return async (channel: Channel, ...args: unknown[]) => served.get(channel)!(...args);
}

test("only what the window may send reaches a session", async () => {
  const typed: string[] = [];
  // push answers the new length, so write reports success each time. start answers false, which
  // stands for a session that is gone.
  const ask = serve({ write: (_, text) => typed.push(text) > 0, start: () => false, hasDraft: () => false });
  // One million characters still pass; one more, or a value that isn't a text, is dropped.
  for (const data of ["x".repeat(1_000_000), "x".repeat(1_000_001), 7]) await ask(CH.termWrite, 1, data);
  expect(typed.map(({ length }) => length)).toEqual([1_000_000]);
  expect(await ask(CH.termStart, 1, "bash")).toEqual({ ok: false, error: "bad request" });
  // The session has to be a number, so "1" is refused although it looks like one.
  expect(await ask(CH.termStart, "1", "claude")).toEqual({ ok: false, error: "bad request" });
  const gone = "Sesi terminal ini sudah ditutup. Buka tab baru.";
  expect(await ask(CH.termStart, 1, "claude")).toEqual({ ok: false, error: gone });
});

test("an Enter, a ready-made request and the start of an AI are told as what its user asks for there", async () => {
  const asked: unknown[] = [];
  let draft = false;
  const terminal = {
    // "\x1b[I" is what a terminal sends when it gets the focus; write answers false for it, so it
    // doesn't count as typing.
    write: (_: number, text: string) => text !== "\x1b[I",
    ask: () => "typed" as const,
    start: () => true,
    hasDraft: () => draft,
  };
  // The default turns a call without the second argument into true, so the list below shows plain
  // values.
  const ask = serve(terminal, (session, inWords = true) => asked.push([session, inWords]));
  for (const text of ["Close all", "\x1b[I"]) await ask(CH.termWrite, 1, text);
  // Typed text alone is no request yet; the Enter makes it one.
  expect(asked).toEqual([]);
  // The loop assigns the outer `draft`, which hasDraft reads. So the first Enter sends words, [1,
  // true], and the second one finds none, [1, false].
  for (draft of [true, false]) await ask(CH.termWrite, 1, "\r");
  await ask(CH.termAsk, 2, "Look at my risk");
  await ask(CH.termStart, 3, "claude");
  expect(asked).toEqual([
    [1, true],
    [1, false],
    [2, true],
    [3, true],
  ]);
});

test("no request and no start of an AI goes out with a text that its user hasn't sent", async () => {
  const asked: number[] = [];
  // There is no start in this fake: termStart has to refuse because of the draft before it gets
  // that far, or the error would be another.
  const ask = serve({ ask: () => "draft", hasDraft: () => true }, (session) => asked.push(session));
  const answers = [await ask(CH.termAsk, 1, "Look at my risk"), await ask(CH.termStart, 1, "claude")];
  for (const answer of answers) expect(answer).toMatchObject({ error: expect.stringContaining("belum dikirim") });
  expect(asked).toEqual([]);
});

test("a terminal that can't open says why", async () => {
  // Stands for a computer on which no terminal can be made; the reason has to reach the user
  // within the translated sentence.
  const open = () => {
    throw new Error("no pty here");
  };
  const error = "Terminal tidak bisa dibuka di komputer ini: no pty here";
  expect(await serve({ open })(CH.termOpen, 80, 24)).toEqual({ ok: false, error });
});
