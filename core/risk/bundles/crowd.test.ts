/*
 * Sends 40 requests through a Crowd on a faked clock, once with answers that overlap and once with
 * answers that queue, and measures the time and the most that were out together.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Crowd } from "./crowd.ts";

afterEach(() => void vi.useRealTimers());

test.each([
  ["more and more are out together on a slow line", false, 4],
  ["only a few are with an expert that does one after the other", true, 40],
])("of 40 requests, %s", async (_, isOneByOne, answers) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "Date", "performance"] });
  const since = Date.now();
  const answer = () => new Promise<void>((done) => void setTimeout(done, 800));
  const crowd = new Crowd();
  let [left, out, most, last] = [40, 0, 0, Promise.resolve()];
  const ask = async () => {
    most = Math.max(most, ++out);
    last = isOneByOne ? last.then(answer) : answer();
    await last;
    out--;
  };
  const send = () => {
    for (; left > 0 && crowd.hasRoom; left--) void crowd.join(ask).then(send);
  };
  send();
  await vi.runAllTimersAsync();
  // Overlapping answers of 800 ms end after 3200 ms, queued ones after 32000 ms.
  expect([left, out, Date.now() - since, most <= 6]).toEqual([0, 0, answers * 800, isOneByOne]);
});
