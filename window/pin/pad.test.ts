/*
 * Drives PinPad by key presses, with scripted answers in place of the main process and a clock
 * that the test sets. Each try uses up the next answer; the tests then compare the pad's state and
 * the PINs that were sent.
 */
import { expect, test, vi } from "vitest";
import type { PinResult } from "../../shared/pin.ts";
import { PinPad } from "./pad.ts";

function padWith(...answers: (PinResult | Error)[]) {
  const clock = { now: 1000 };
  const pinUnlock = vi.fn(async (_pin: string): Promise<PinResult> => {
    const answer = answers.shift();
    // An Error in the script, or a script that has run out, makes the call reject.
    if (!answer || answer instanceof Error) throw answer;
    return answer;
  });
  const pad = new PinPad({ pinUnlock, pinBio: async () => ({ ok: false }) }, 0, () => clock.now);
  const type = (...keys: string[]) => {
    for (const key of keys) pad.press(key);
    // The keys go in without a pause, so those after the sixth meet a try on its way. The timer
    // lets that try settle first.
    return new Promise((resolve) => setTimeout(resolve));
  };
  return { pad, type, clock, tried: () => pinUnlock.mock.calls.flat() };
}

test("the sixth digit tries the PIN, and what is typed after the right one doesn't count", async () => {
  const { pad, type, tried } = padWith({ ok: true });
  // The eighth key completes 135790; both fours are queued and never replayed.
  await type("1", "3", "9", "del", "5", "7", "9", "0", "4", "4");
  expect(tried()).toEqual(["135790"]);
  expect(pad.state()).toMatchObject({ digits: "", busy: false, message: undefined });
});

test("what is typed while a wrong PIN is tried begins the next try", async () => {
  const { pad, type, tried } = padWith({ ok: false, triesLeft: 4 }, { ok: true });
  // The queued 1357 is pressed again after the refusal, and the message is set after that, because
  // each press clears it.
  await type(..."135799", ..."1357");
  expect(pad.state()).toMatchObject({ digits: "1357", message: { bad: true } });
  await type(..."90");
  expect(tried()).toEqual(["135799", "135790"]);
});

test("a wrong PIN, a failed call, and a hold that ends without an old warning", async () => {
  const { pad, type, clock, tried } = padWith(
    { ok: false, triesLeft: 1 },
    new Error("disk full"),
    { ok: false, error: "held", held: 30_000 },
    { ok: true },
  );
  const six = ["1", "3", "5", "7", "9", "0"];
  await type(...six);
  expect(pad.state().message).toEqual({ text: "PIN salah. Sisa 1 kali sebelum ditahan.", bad: true });
  await type(...six);
  expect(pad.state().message).toEqual({ text: "Tidak bisa diproses. Coba lagi.", bad: true });
  await type(...six);
  expect(pad.state()).toMatchObject({ digits: "", message: undefined, holdUntil: 31_000 });
  await type(...six);
  expect(tried()).toHaveLength(3);
  // The hold was set at 1000 for 30 000. At exactly 31 000 it is over, since the pad refuses only
  // while holdUntil is greater than now.
  clock.now = 31_000;
  await type(...six);
  expect(tried()).toHaveLength(4);
});

test("a finger that isn't recognised is no wrong PIN", async () => {
  const { pad } = padWith();
  await pad.recognise();
  expect(pad.state().message).toEqual({ text: "Sidik jari tidak dikenali. Masukkan PIN.", bad: false });
});
