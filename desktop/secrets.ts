import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

/** A locked key store first asks the user. Without an answer in this time, this run has no key store. */
const ANSWER_LIMIT = 60_000;

const FORMAT = 1;
const NONCE = 12;
const TAG = 16;

/** Texts locked with a key that only the system's key store keeps. */
export class Secrets {
  readonly #key: Buffer | undefined;

  constructor(key: Buffer | undefined) {
    this.#key = key;
  }

  /** Whether there is a key store; without one nothing can be encrypted, and nothing may be kept. */
  get available(): boolean {
    return this.#key !== undefined;
  }

  encrypt(text: string): Buffer {
    const nonce = randomBytes(NONCE);
    const cipher = createCipheriv("aes-256-gcm", this.#present(), nonce);
    const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([Buffer.from([FORMAT]), nonce, cipher.getAuthTag(), body]);
  }

  /** Fails when the bytes were locked with another key or changed since. */
  decrypt(locked: Uint8Array): string {
    const bytes = Buffer.from(locked);
    if (bytes[0] !== FORMAT || bytes.length < 1 + NONCE + TAG) throw new Error("Not an encrypted text");
    const nonce = bytes.subarray(1, 1 + NONCE);
    const decipher = createDecipheriv("aes-256-gcm", this.#present(), nonce, { authTagLength: TAG });
    decipher.setAuthTag(bytes.subarray(1 + NONCE, 1 + NONCE + TAG));
    return decipher.update(bytes.subarray(1 + NONCE + TAG), undefined, "utf8") + decipher.final("utf8");
  }

  #present(): Buffer {
    if (!this.#key) throw new Error("This system has no key store");
    return this.#key;
  }
}

/** The part of the system's key store that is used here. */
export interface KeyStore {
  getPassword(signal?: AbortSignal): Promise<string | null | undefined>;
  setPassword(password: string, signal?: AbortSignal): Promise<void>;
}

/** Its module is read only here: one that this system can't load costs the key store alone. */
async function systemStore(name: string): Promise<KeyStore> {
  const { AsyncEntry } = await import("@napi-rs/keyring");
  // The kernel's own store, the other choice on Linux, forgets its keys when the computer restarts.
  return new AsyncEntry(name, "key", { linux: { store: "secret-service" } });
}

/**
 * Takes the program's key from the system's key store, and puts a new random one there the first time. A store that
 * fails to answer is not an empty one: its key must never be replaced, or everything locked with it would be lost.
 */
export async function openSecrets(
  name: string,
  log: (...parts: unknown[]) => void,
  store?: KeyStore,
): Promise<Secrets> {
  const signal = AbortSignal.timeout(ANSWER_LIMIT);
  try {
    const entry = store ?? (await systemStore(name));
    let key = await entry.getPassword(signal);
    if (!key) {
      await entry.setPassword(randomBytes(32).toString("base64"), signal);
      key = await entry.getPassword(signal);
    }
    const bytes = Buffer.from(key ?? "", "base64");
    if (bytes.length !== 32) throw new Error("it gave back no key of ours");
    return new Secrets(bytes);
  } catch (error) {
    log("no key store:", error instanceof Error ? error.message : error);
    return new Secrets(undefined);
  }
}
