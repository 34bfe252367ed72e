/*
 * Checks what a desktop notice finally says and where it leads. The first tests run the real note
 * function against a fake window and read the script it would execute; the later ones look at the
 * notes built for the team and for watches, before they are shown.
 */
import { expect, test, vi } from "vitest";
import type { WatchEvent } from "../../core/watch/job.ts";
import type { Window } from "../../desktop/window.ts";
import type { TeamCase } from "../../shared/team.ts";
import { teamNote } from "../team/events.ts";
import { watchNotes } from "../watch/notes.ts";
import type { DesktopNote } from "./notifier.ts";
import { makeShowNote } from "./show-note.ts";

function shownNotes() {
  // Records each script and never settles, so nothing that would follow an answer from the window
  // happens in these tests.
  const run = vi.fn((_script: string) => new Promise<never>(() => {}));
  const show = makeShowNote({
    window: { ready: { run } as unknown as Window, focus: async () => {} },
    shown: Promise.resolve(),
    hidden: () => false,
    asShown: async (text) => text.replace("60077001", "•••001"),
    unseen: false,
    push: () => {},
    log: () => {},
  });
  return { show, run };
}

test("a notice shows its texts as the window would", async () => {
  const { show, run } = shownNotes();
  show({ title: "Alert, akun 60077001", body: "Akun 60077001.", route: "alert" });
  // Showing returns at once and the script runs only after the window promise and both masked
  // texts have resolved, hence the wait.
  await vi.waitUntil(() => run.mock.calls.length > 0);
  expect(run.mock.calls[0][0]).toMatch(/Alert, akun •••001.*Akun •••001\./);
});

test("an alert and its copy at the expert are one notice, by the alert's own name, whichever comes first", async () => {
  // Only the copy carries the yielding mark; both get the same tag below, which is what makes them
  // one notice.
  const [named, copy] = [{ title: "Break" }, { title: "Alert", yields: true as const }];
  const heard = async (...notes: (typeof named | typeof copy)[]) => {
    const { show, run } = shownNotes();
    for (const note of notes) show({ body: "", route: "alert", tag: "ea 5", ...note });
    // Everything awaited on the way is already resolved, so one timer turn is enough for all
    // pending scripts to have run.
    await new Promise((shown) => setTimeout(shown));
    return run.mock.calls.map(([script]) =>
      [/Notification\("(\w+)"/, /renotify":(\w+)/].map((of) => of.exec(script)?.[1]),
    );
  };
  // The copy comes first and rings. The named alert then replaces it under the same tag, but
  // quietly, as the user has already been alerted.
  expect(await heard(copy, named)).toEqual([
    ["Alert", "true"],
    ["Break", "false"],
  ]);
  // In this order the copy is dropped before any script runs, because a notice with its tag was
  // told less than a minute ago.
  expect(await heard(named, copy)).toEqual([["Break", "true"]]);
});

test("what the team hears late of a fill or a close is told with its broker's time", () => {
  // The fill is long past and the close is now, so only the fill gets a time: 18:20 UTC plus the
  // bridge's three hours reads 21:20. The close is told with an empty body.
  const [filled_at, closed_at] = ["2026-01-01T18:20:00.000Z", new Date().toISOString()];
  const about = {
    id: 7,
    symbol: "XAUUSD",
    account: "Demo:2",
    execution: { filled_at, closed_at },
    hand: {},
  } as TeamCase;
  const book = { noteName: () => "", get: () => undefined };
  const bridge = { brokerTimeAt: (_: string, at: number) => at / 1000 + 3 * 3600 };
  const bodies = (["filled", "closed"] as const).map((kind) => teamNote({ kind, case: about }, { book, bridge }).body);
  expect(bodies).toEqual([expect.stringMatching(/^Terjadi .*21[:.]20 \(server\)\.$/), ""]);
});

test("what the team or a watch tells leads to its own account", () => {
  const account = "Demo:2";
  const book = { noteName: () => "Second", get: () => undefined };
  const bridge = { brokerTimeAt: () => undefined };
  const about = { id: 7, symbol: "XAUUSD", account } as TeamCase;
  expect(teamNote({ kind: "approved", case: about }, { book, bridge })).toMatchObject({ route: "tim:7", account });
  const shown: DesktopNote[] = [];
  const note = watchNotes((one) => shown.push(one), Date.now);
  // A watch event may carry its account on the watch or on the finding; each call leaves one of
  // them out.
  note({ kind: "waiting", text: "", watch: { account } as WatchEvent["watch"], finding: undefined });
  note({ kind: "waiting", text: "", watch: undefined, finding: { account } as WatchEvent["finding"] });
  expect(shown).toMatchObject([{ account }, { account }]);
});
