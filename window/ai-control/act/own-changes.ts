import type { UiOwnChanges } from "../../../shared/ui-control.ts";

/** Reads all in the window that can be put back. The screens that hold it stand above this. */
let read = (): unknown => undefined;

export function readUndoable(reader: () => unknown): void {
  read = reader;
}

/**
 * To be called right before an AI's touch. Answers how to end its changes, which end but once: with the next touch or with
 * the answer. What the user does while the AI waits for them, or for a broker afterwards, is not the AI's.
 */
export function beginOwnChanges(): () => UiOwnChanges {
  const was = read();
  let own: UiOwnChanges | undefined;
  return () => {
    own ??= { was, left: read() };
    return own;
  };
}
