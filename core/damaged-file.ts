import { OrderError } from "../shared/result.ts";

/** A data file whose content can't be used. It stays as it is: its owner mends it, or goes on without it. */
export class DamagedFile extends Error {
  readonly file: string;

  constructor(file: string, message: string, cause?: unknown) {
    super(message, { cause });
    this.file = file;
  }
}

/** A file that the system doesn't hand out, or another program holds, may be whole. */
export function unreadable(file: string, message: string, cause: unknown): Error {
  const withheld = cause instanceof OrderError || (cause as NodeJS.ErrnoException).code !== undefined;
  return withheld ? new Error(message, { cause }) : new DamagedFile(file, message, cause);
}
