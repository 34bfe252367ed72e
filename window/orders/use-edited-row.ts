import { useCallback, useState } from "react";
import type { LevelName } from "./typed-levels.ts";

type EditLevel = (ticket: number, level: LevelName) => void;

/** What a table tells a row whose levels can be changed in place. */
export interface EditableRow {
  account: string;
  digits: number;
  /** The program may change and close or cancel it. */
  managed: boolean;
  /** The level at which its form is open. */
  focus: LevelName | undefined;
  onEdit: EditLevel;
  onEndEdit(): void;
  onChanged(): void;
}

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
