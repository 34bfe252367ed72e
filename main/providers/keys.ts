import { existsSync, readFileSync, rmSync } from "node:fs";
import { replaceFile } from "../../core/replace-file.ts";
import type { Secrets } from "../../desktop/secrets.ts";
import type { KeyStatus } from "../../shared/chat.ts";
import { ANTHROPIC_KEY_FORMAT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { anthropicClient } from "./client.ts";
import { explain } from "./errors.ts";
import { DEFAULT_MODEL } from "./prices.ts";

export const NO_ENCRYPTION =
  "Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi key tidak disimpan." as const;

/** In characters; no service has a longer one. */
export const MAX_KEY = 400;

const ANTHROPIC_KEY = /^sk-ant-[\w-]{20,}$/;
const TIME_LIMIT_MS = 15_000;

interface KeyStoreOptions {
  file: string;
  secrets: Pick<Secrets, "available" | "encrypt" | "decrypt">;
  /** Where Anthropic keys are checked, if not at Anthropic. */
  baseURL?: string;
}

/** One API key, encrypted in a file of its own. */
export class KeyStore {
  readonly #options: KeyStoreOptions;
  /** Undefined until the file has been read. */
  #key: string | null | undefined;

  constructor(options: KeyStoreOptions) {
    this.#options = options;
  }

  get(): string | undefined {
    if (this.#key === undefined) this.#key = this.#read();
    return this.#key ?? undefined;
  }

  status(): KeyStatus {
    const key = this.get();
    const { file, secrets } = this.#options;
    const unreadable = (key === undefined && existsSync(file)) || undefined;
    return { present: key !== undefined, last4: key?.slice(-4) ?? null, encryption: secrets.available, unreadable };
  }

  /** Keeps an Anthropic key that the user typed, once Anthropic has accepted it. */
  async save(typed: string): Promise<IpcResult<KeyStatus>> {
    const key = typed.trim();
    if (!ANTHROPIC_KEY.test(key)) return failed(t(ANTHROPIC_KEY_FORMAT));
    if (!this.#options.secrets.available) return failed(t(NO_ENCRYPTION));
    try {
      const client = anthropicClient(key, this.#options.baseURL, { maxRetries: 1, timeout: TIME_LIMIT_MS });
      // Costs nothing.
      await client.models.retrieve(DEFAULT_MODEL);
      this.put(key);
    } catch (error) {
      return failed(explain(error));
    }
    return { ok: true, data: this.status() };
  }

  /** Keeps a key that was checked elsewhere; false when this system can't encrypt it. */
  put(typed: string): boolean {
    const { file, secrets } = this.#options;
    if (!secrets.available) return false;
    const key = typed.trim();
    replaceFile(file, secrets.encrypt(key), 0o600);
    this.#key = key;
    return true;
  }

  remove(): KeyStatus {
    rmSync(this.#options.file, { force: true });
    this.#key = null;
    return this.status();
  }

  /** What this user can't decrypt, such as a file from another computer, counts as no key. */
  #read(): string | null {
    const { file, secrets } = this.#options;
    if (!existsSync(file)) return null;
    try {
      return secrets.decrypt(readFileSync(file));
    } catch {
      return null;
    }
  }
}
