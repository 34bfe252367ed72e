/*
 * Checks how texts are locked, against key stores held in memory, so the system's own is never
 * asked. Handing one store to `openSecrets` twice plays two starts of the program; a separate
 * store holding another key plays a stranger.
 */
import { randomBytes } from "node:crypto";
import { expect, it, vi } from "vitest";
import { type KeyStore, openSecrets } from "./secrets.ts";

const storeWith = (password: string | null): KeyStore & { password: string | null } => ({
  password,
  async getPassword() {
    return this.password;
  },
  async setPassword(text) {
    this.password = text;
  },
});

it("locks texts with a key that the store keeps from one start to the next", async () => {
  const store = storeWith(null);
  const first = await openSecrets("test", () => {}, store);
  const locked = first.encrypt("sk-ünsaid");
  expect(locked.includes("sk-")).toBe(false);
  expect(first.encrypt("sk-ünsaid").equals(locked)).toBe(false);
  const next = await openSecrets("test", () => {}, store);
  expect(next.decrypt(locked)).toBe("sk-ünsaid");
});

it("refuses texts that were changed, cut or locked with another key", async () => {
  const secrets = await openSecrets("test", () => {}, storeWith(null));
  const locked = secrets.encrypt("secret");
  // "secret" locks to 35 bytes: format, 12 of nonce, 16 of tag, 6 of text. A flip in byte 0 fails
  // the format check, one anywhere later the authentication.
  for (let at = 0; at < locked.length; at++) {
    const changed = Buffer.from(locked);
    changed[at] ^= 1;
    expect(() => secrets.decrypt(changed)).toThrow();
  }
  expect(() => secrets.decrypt(locked.subarray(0, 20))).toThrow();
  const stranger = await openSecrets("test", () => {}, storeWith(randomBytes(32).toString("base64")));
  expect(() => stranger.decrypt(locked)).toThrow();
});

it("says that there is no key store, and never replaces a key that it could not read", async () => {
  const log = vi.fn();
  const setPassword = vi.fn();
  // A rejection is not the `null` of an empty store: only `null` may lead to `setPassword`.
  const getPassword = () => Promise.reject(new Error("locked"));
  const secrets = await openSecrets("test", log, { getPassword, setPassword });
  expect(secrets.available).toBe(false);
  expect(() => secrets.encrypt("secret")).toThrow("no key store");
  expect(setPassword).not.toHaveBeenCalled();
  expect(log).toHaveBeenCalledWith("no key store:", "locked");
});
