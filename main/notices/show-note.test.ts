import { expect, test, vi } from "vitest";
import type { Window } from "../../desktop/window.ts";
import { makeShowNote } from "./show-note.ts";

test("a notice shows its texts as the window would", async () => {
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
  show({ title: "Alert, akun 60077001", body: "Akun 60077001.", route: "alert" });
  await vi.waitUntil(() => run.mock.calls.length > 0);
  expect(run.mock.calls[0][0]).toMatch(/Alert, akun •••001.*Akun •••001\./);
});
