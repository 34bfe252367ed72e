/*
 * Renders EaMissingState to plain markup over a made-up app context, and checks the advice given
 * when the active login is online on another server.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { EaMissingState } from "./wait.tsx";

/**
 * Vitest moves vi.mock above the imports, so the data that its factory uses has to be hoisted too.
 */
const app = vi.hoisted(() => {
  const [active, renamed] = ["Live", "Live02"].map((server) => ({
    key: `${server}:7`,
    login: "7",
    label: `7 @ ${server}`,
    online: server === "Live02",
    lastSeen: "2026-01-05T08:00:00Z",
  }));
  return { status: { bridge: {} }, active, accounts: [renamed, active] };
});
vi.mock("../base/app-context.ts", () => ({ useApp: () => app }));

test("whoever waits for an account reads where its login is connected, and isn't told to open that MT5", () => {
  const text = renderToStaticMarkup(<EaMissingState what="Order" />);
  expect(text).toContain("terhubung di server lain: 7 @ Live02.");
  expect(text).not.toContain("Buka MetaTrader 5");
});
