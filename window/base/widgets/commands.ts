import { useEffect, useEffectEvent } from "react";
import { isPress, type Keys } from "./keys.ts";
import { keyboardTaken } from "./layers.ts";

/** Something that the user can do. The same record is an entry of a menu and a shortcut. */
export interface Command {
  label: string;
  /** A menu shows the first. */
  keys?: Keys | readonly Keys[];
  /** While it doesn't hold, the entry is grey and the keys are left to whoever else wants them. */
  when?: boolean | (() => boolean);
  run(): void;
}

/** A command that stands in no menu needs no label. */
interface Shortcut extends Omit<Command, "label"> {
  /** Also while the user types into a field or a terminal. */
  whileTyping?: boolean;
}

export const canRun = ({ when = true }: Shortcut): boolean => (typeof when === "function" ? when() : when);
export const keysOf = ({ keys = [] }: Shortcut): readonly Keys[] => (typeof keys === "string" ? [keys] : keys);

const TYPED_INTO =
  "textarea, select, [role=listbox], [contenteditable], input:not([type=checkbox], [type=radio], [type=button], [type=color])";

/** Gives commands their keys while the calling view is shown and no dialog, menu or lock lies over it. The first that fits runs. */
export function useCommands(commands: readonly Shortcut[]): void {
  // Not by `defaultPrevented`: the window keeps many of these keys from the browser before anyone here sees them.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (keyboardTaken()) return;
    const typing = event.target instanceof Element && event.target.closest(TYPED_INTO) !== null;
    const command = commands.find(
      (one) => (one.whileTyping || !typing) && keysOf(one).some((keys) => isPress(keys, event)) && canRun(one),
    );
    if (!command) return;
    event.preventDefault();
    command.run();
  });
  useEffect(() => {
    addEventListener("keydown", onKey);
    return () => removeEventListener("keydown", onKey);
  }, []);
}
