import { useCallback, useState } from "react";
import type { LevelName } from "./typed-levels.ts";

export type EditLevel = (ticket: number, level: LevelName) => void;

/** The one row of a table whose form is open, and the level that it was opened for. */
export function useEditedRow() {
  const [edited, setEdited] = useState<{ ticket: number; focus: LevelName }>();
  const edit = useCallback<EditLevel>(
    (ticket, focus) =>
      setEdited((before) => (before?.ticket === ticket && before.focus === focus ? undefined : { ticket, focus })),
    [],
  );
  const endEdit = useCallback(() => setEdited(undefined), []);
  return { edited, edit, endEdit };
}
