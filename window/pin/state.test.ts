/*
 * Checks the PIN state that a window keeps, when it asks for a PIN, and its texts. Each test loads
 * its own copy of the module and plays the main process through a stubbed bridge: it answers
 * reads, pushes views and fires status events by hand, and so decides which of them arrives first.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PinResult, PinView } from "../../shared/pin.ts";

const OPEN = { set: false, locked: false, granted: true } as PinView;
const LOCKED = { set: true, locked: true, granted: false } as PinView;

/** A main process that answers when it is told to. */
const main = {
  reads: [] as ((view: PinView) => void)[],
  push: (_view: PinView) => {},
  status: () => {},
};

/**
 * The module remembers its state, so without the reset a view pushed in one test would still count
 * in the next.
 */
async function freshWindow() {
  vi.resetModules();
  return import("./state.ts");
}

// A read stays open until the test calls its resolver, as in main.reads[0](LOCKED). The listeners
// land in `main` once the module subscribes.
beforeEach(() => {
  main.reads = [];
  vi.stubGlobal("zuv", {
    pinState: () => new Promise((resolve) => main.reads.push(resolve)),
    onPin: (listener: typeof main.push) => {
      main.push = listener;
    },
    onStatus: (listener: typeof main.status) => {
      main.status = listener;
    },
  });
});

/**
 * The timer fires after the promise callbacks that are already waiting.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test("nothing guarded opens before the first state is known", async () => {
  const { requirePin } = await freshWindow();
  const answers: boolean[] = [];
  void requirePin("why").then((yes) => answers.push(yes));
  await settled();
  expect(answers).toEqual([]);
  // The state was never started here, so this read comes from requirePin itself. No asker is set
  // either, and the answer is no.
  main.reads[0](LOCKED);
  await settled();
  expect(answers).toEqual([false]);
});

test("asks only where a PIN is set and no earlier one counts, or when forced", async () => {
  const { requirePin, setPinAsker, startPinState } = await freshWindow();
  startPinState();
  const asked: string[] = [];
  // Array push returns the new length, so this notes the reason and says yes at once.
  setPinAsker(async (reason) => asked.push(reason) > 0);
  main.push(OPEN);
  // Force asks nothing where no PIN is set; further down it does ask, although an earlier PIN
  // still counts.
  expect(await requirePin("no PIN", true)).toBe(true);
  main.push({ ...LOCKED, locked: false, granted: true });
  expect(await requirePin("granted")).toBe(true);
  expect(asked).toEqual([]);
  expect(await requirePin("forced", true)).toBe(true);
  main.push({ ...LOCKED, locked: false });
  expect(await requirePin("guarded")).toBe(true);
  expect(asked).toEqual(["forced", "guarded"]);
});

test.each([
  ["risk", "requireRiskPin"],
  ["ai", "requireAiPin"],
] as const)(
  "what stands on a page that a PIN guards (%s) is not changed without it from anywhere",
  async (page, name) => {
    const { setPinAsker, startPinState, ...state } = await freshWindow();
    startPinState();
    setPinAsker(async () => false);
    for (const guarded of [false, true]) {
      // The other page has the opposite setting: for "ai" and true this gives risk false, ai true.
      // A function that looked at the wrong page would fail.
      const ask = { risk: !guarded, ai: !guarded, [page]: guarded };
      main.push({ ...LOCKED, locked: false, cfg: { ask } } as PinView);
      // The asker refuses everything, so a yes means that it wasn't asked.
      expect(await state[name]("why")).toBe(!guarded);
    }
  },
);

test("a lock that is pushed while an older answer is on its way stays", async () => {
  const { currentPinState, startPinState } = await freshWindow();
  startPinState();
  main.push(LOCKED);
  main.reads[0]({ ...LOCKED, locked: false });
  await settled();
  expect(currentPinState()?.locked).toBe(true);
  // A status event starts a second read. Nothing is pushed while that one is open, so its answer
  // counts.
  main.status();
  main.reads[1]({ ...LOCKED, locked: false });
  await settled();
  expect(currentPinState()?.locked).toBe(false);
});

test("how long a hold lasts, and why a PIN is refused", async () => {
  const { holdDurationText, pinProblemText, refusedPinText } = await freshWindow();
  // Parts are rounded up: 61 seconds become 2 minutes, and even 0 reads as 1 second. There are no
  // hours.
  expect([0, 1, 59_000, 60_000, 61_000, 3_600_000].map(holdDurationText)).toEqual([
    "1 detik",
    "1 detik",
    "59 detik",
    "1 menit",
    "2 menit",
    "60 menit",
  ]);
  expect(pinProblemText("held", 30_000)).toBe("Terlalu banyak salah. Coba lagi dalam 30 detik.");
  expect([pinProblemText("mismatch"), pinProblemText("noPin"), pinProblemText(undefined)]).toEqual([
    "Kedua PIN tidak sama.",
    "Tidak bisa diproses. Coba lagi.",
    "Tidak bisa diproses. Coba lagi.",
  ]);
  const refused = (answer: Partial<PinResult>) => refusedPinText({ ok: false, ...answer });
  // The tries left are told at 4 but not at 5, and not when the answer lacks them.
  expect([
    refused({ triesLeft: 4 }),
    refused({ triesLeft: 5 }),
    refused({}),
    refused({ error: "held", held: 60_000 }),
  ]).toEqual([
    "PIN salah. Sisa 4 kali sebelum ditahan.",
    "PIN salah.",
    "PIN salah.",
    "Terlalu banyak salah. Coba lagi dalam 1 menit.",
  ]);
});
