import { existsSync, renameSync } from "node:fs";
import { z } from "zod";
import { readJsonFile } from "../../core/read-json-file.ts";
import { replaceFileMeanwhile } from "../../core/replace-file.ts";

const textsSchema = z.record(z.string(), z.string());
const changesSchema = z.record(z.string(), z.string().nullable());

type Texts = z.output<typeof textsSchema>;

/**
 * The data folder's copy of what the window remembers in its browser. Which of the two holds is the window's to say
 * (window/base/state/storage.ts).
 */
export class WindowTexts {
  readonly #file: string;
  readonly #log: (...parts: unknown[]) => void;
  /** As the file has them; none until it was read. */
  #texts: Texts | undefined;
  /** Each waits for the one before. */
  #last: Promise<unknown> = Promise.resolve();

  constructor(file: string, log: (...parts: unknown[]) => void) {
    this.#file = file;
    this.#log = log;
  }

  /** Answers after every change that was handed in before. */
  read(): Promise<Texts> {
    return this.#inTurn(() => this.#present());
  }

  /** Fails when the disk doesn't take the changes; then none of them is kept. */
  change(changes: unknown): Promise<void> {
    return this.#inTurn(async () => {
      const all = Object.entries({ ...this.#present(), ...changesSchema.parse(changes) });
      const texts = Object.fromEntries(all.filter((entry): entry is [string, string] => entry[1] !== null));
      await replaceFileMeanwhile(this.#file, JSON.stringify(texts));
      this.#texts = texts;
    });
  }

  #inTurn<T>(work: () => T | Promise<T>): Promise<T> {
    const turn = this.#last.then(work);
    this.#last = turn.catch(() => {});
    return turn;
  }

  #present(): Texts {
    this.#texts ??= existsSync(this.#file) ? this.#parse() : {};
    return this.#texts;
  }

  /** A damaged file is put aside: the window still has its own texts, and gives them again. */
  #parse(): Texts {
    try {
      return textsSchema.parse(readJsonFile(this.#file));
    } catch (error) {
      if (!(error instanceof SyntaxError || error instanceof z.ZodError)) throw error;
      const aside = `${this.#file}.damaged`;
      renameSync(this.#file, aside);
      this.#log("the window's texts were damaged, put aside as", aside);
      return {};
    }
  }
}
