import { appendFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { replaceFile } from "../../core/replace-file.ts";
import { type UiActionRecord, uiActionRecord } from "../../core/report/ui-action.ts";
import { readJson } from "../../core/store/json.ts";

const MAX_LINES = 10_000;
const KEPT_LINES = 5000;

/** Every change that an AI made, or tried to make, in the window: one line each. */
export class ActionLog {
  readonly #file: string;
  readonly #log: (...words: unknown[]) => void;

  constructor(userData: string, log: (...words: unknown[]) => void) {
    this.#file = join(userData, "ui-actions.jsonl");
    this.#log = log;
  }

  add(action: Omit<UiActionRecord, "at">, now: number): void {
    const record: UiActionRecord = { at: new Date(now).toISOString(), ...action };
    try {
      appendFileSync(this.#file, `${JSON.stringify(record)}\n`, { mode: 0o600 });
    } catch (error) {
      this.#log("ui: action log:", error);
    }
  }

  /** From `since` on, before `until`, both in epoch milliseconds. Cuts a file that has grown too long. */
  between(since: number, until: number): UiActionRecord[] {
    const lines = this.#lines();
    const newest = lines.slice(-KEPT_LINES);
    if (lines.length > MAX_LINES) {
      try {
        replaceFile(this.#file, `${newest.join("\n")}\n`, 0o600);
      } catch (error) {
        this.#log("ui: action log:", error);
      }
    }
    return newest.flatMap((line) => {
      const record = readJson(uiActionRecord.nullable(), line, null);
      const at = record ? Date.parse(record.at) : Number.NaN;
      return record && at >= since && at < until ? record : [];
    });
  }

  #lines(): string[] {
    try {
      return readFileSync(this.#file, "utf8").split("\n").filter(Boolean);
    } catch {
      return [];
    }
  }
}
