import { expect, test, vi } from "vitest";
import { CH } from "../../shared/channels.ts";
import type { Program } from "../program.ts";
import { registerAppIpc } from "./app.ts";
import type { Ipc } from "./ipc.ts";

test("every tick of a symbol can be asked for, whatever signs its broker put into the name", async () => {
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const watch = vi.fn();
  const ipc = { handle: (channel, handler) => handlers.set(channel, handler), on: () => {} } as Ipc;
  registerAppIpc(ipc, { quotes: { watch }, switches: {} } as unknown as Program);
  const names = ["EURUSD+", "Volatility 75 Index", "BRK/B", null, "", 5, "X".repeat(65)];
  for (const name of names) await handlers.get(CH.quoteWatch)?.(name);
  expect(watch.mock.calls.flat()).toEqual(["EURUSD+", "Volatility 75 Index", "BRK/B", null, null, null, null]);
});
