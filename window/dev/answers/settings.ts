/*
 * Answers the account and update calls of the settings. Account changes are written into the
 * `status` object shared with ./frame.ts and then pushed as a whole, so a page learns of them from
 * the event, not from the reply.
 */
import type { AccountPatch } from "../../../shared/api.ts";
import { push, scene } from "../fake-api.ts";
import { status } from "./frame.ts";

/* Scenes: "installer" a newer version with its checksum · "refuse" saves of accounts fail */
const refusal = { ok: false as const, error: "Nama itu sudah dipakai akun lain (atau sama dengan login akun lain)." };
const done = { ok: true as const, data: true as const };

/**
 * A copy goes out, because the shared object is changed in place later on.
 */
const tellStatus = () => push("onStatus", structuredClone(status));

export const api = {
  accountUpdate: async (key: string, patch: AccountPatch) => {
    if (scene("refuse")) return refusal;
    const account = status.accounts.find((one) => one.key === key);
    // An account with neither a new nor an earlier alias is labelled with its login.
    if (account) Object.assign(account, patch, { label: patch.alias ?? account.alias ?? account.login });
    tellStatus();
    return done;
  },
  accountForget: async (key: string) => {
    status.accounts = status.accounts.filter((one) => one.key !== key);
    tellStatus();
    return done;
  },
  updateCheck: async () => {
    const at = new Date().toISOString();
    const state = scene("installer")
      ? {
          state: "available" as const,
          current: "0.1.0",
          latest: "0.2.0",
          checkedAt: at,
          file: {
            name: "Zuvara-0.2.0.dmg",
            sha256: "3f79bb7b435b05321651daefd374cdc681dc06faa65e374e38337b88ca046dea",
          },
        }
      : { state: "none" as const, current: "0.1.0", checkedAt: at };
    // The same state is both pushed and returned, so listeners hear of it too.
    push("onUpdate", state);
    return state;
  },
  relaunch: async () => {},
};
