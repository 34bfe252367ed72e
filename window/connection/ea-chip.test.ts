/*
 * Checks the chip's text and state for one status after another, then its lines for three
 * accounts. Each status is built from a list of terminal conditions, whose first entry is the
 * active account.
 */
import { expect, test } from "vitest";
import type { AppStatus } from "../../shared/status.ts";
import { eaChip } from "./ea-chip.ts";

type Terminal = "healthy" | "silent" | "offline";

/**
 * The bridge mirrors the active account, so `["offline", "healthy"]` gives a bridge that isn't
 * connected beside one account online. An empty list leaves no active account and a bridge that is
 * down.
 */
function statusOf(terminals: Terminal[], error: string | null = null): AppStatus {
  const accounts = terminals.map((terminal, i) => ({
    key: String(i),
    label: `Akun ${i}`,
    online: terminal !== "offline",
    healthy: terminal === "healthy",
  }));
  const [active] = accounts;
  const bridge = { error, connected: active?.online ?? false, healthy: active?.healthy ?? false, login: "5120" };
  return { accounts, activeAccount: active?.key ?? null, bridge } as AppStatus;
}

// `lines` isn't compared here: `toMatchObject` passes over what isn't named.
test.each([
  ["nothing known yet", undefined, "Menunggu EA", "idle"],
  ["no account", statusOf([]), "Menunggu EA", "idle"],
  ["one, answering", statusOf(["healthy"]), "EA terhubung", "ok"],
  ["one, not answering", statusOf(["silent"]), "EA tidak merespons", "warn"],
  ["one, away", statusOf(["offline"]), "Menunggu EA", "idle"],
  ["two, the active one away", statusOf(["offline", "healthy"]), "1 dari 2 akun terhubung", "ok"],
  ["two, one not answering", statusOf(["healthy", "silent"]), "2 dari 2 akun terhubung", "warn"],
  ["the bridge stopped", statusOf(["healthy", "healthy"], "port in use"), "Bridge berhenti", "bad"],
] as const)("%s", (_name, status, text, state) => {
  expect(eaChip(status)).toMatchObject({ text, state });
});

test("accounts line by line, the active one marked", () => {
  expect(eaChip(statusOf(["healthy", "silent", "offline"])).lines).toEqual([
    "Akun 0: online, aktif",
    "Akun 1: tidak merespons",
    "Akun 2: offline",
  ]);
});
