import type { Params } from "./params.ts";

/** How a test bends the expert's answers. Except for `refuse`, `answer` and `drop: "before"` the command is carried out. */
export interface Fault {
  /** The answer leaves this many ms later. */
  delay?: number;
  /** No answer ever comes. */
  silent?: boolean;
  /** Refused with this text. */
  refuse?: string;
  /** What follows the request's id in place of the JSON object. */
  garbage?: string;
  /** Data of the reply, in place of the expert's own. */
  answer?: unknown | ((params: Params) => unknown);
  /** Changes the data of the expert's own reply. */
  bend?: (data: unknown) => unknown;
  /** Cuts the line: before the command is carried out, or after it and before its answer. */
  drop?: "before" | "after";
  /** How often; without it until undone. */
  times?: number;
  match?: (params: Params) => boolean;
}

interface Entry {
  command: string;
  fault: Fault;
  left: number;
}

export class Faults {
  readonly #entries = new Set<Entry>();

  add(command: string, fault: Fault): () => void {
    const entry = { command, fault, left: fault.times ?? Number.POSITIVE_INFINITY };
    this.#entries.add(entry);
    return () => this.#entries.delete(entry);
  }

  /** All that hold for this command, the later ones over the earlier ones. */
  take(command: string, params: Params): Fault {
    const found: Fault = {};
    for (const entry of this.#entries) {
      if (entry.command !== "*" && entry.command !== command) continue;
      if (entry.fault.match && !entry.fault.match(params)) continue;
      Object.assign(found, entry.fault);
      if (--entry.left <= 0) this.#entries.delete(entry);
    }
    return found;
  }
}
