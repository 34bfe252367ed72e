import { isMac } from "../platform.ts";

/**
 * A shortcut as it is written: "Alt+A", "Mod+Shift+Z", "Shift+H", "Alt+Enter", "Ctrl+`", "Delete". Mod is Ctrl or Cmd;
 * other keys go by the browser's names for them.
 */
export type Keys = string;

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

/**
 * Letters go by the key's position, since Alt types other characters on a Mac and on many layouts. With Mod they go by the
 * character, so that undo is where the user's Z is.
 */
export function isPress(keys: Keys, press: KeyPress): boolean {
  const held = keys.split("+");
  const key = held.pop() ?? "";
  const mod = held.includes("Mod");
  const control = mod ? press.ctrlKey || press.metaKey : press.ctrlKey === held.includes("Ctrl") && !press.metaKey;
  if (!control || press.altKey !== held.includes("Alt") || press.shiftKey !== held.includes("Shift")) return false;
  if (key === "`") return press.code === "Backquote";
  if (!/^[A-Z]$/.test(key)) return press.key === key;
  return mod ? press.key.toUpperCase() === key : press.code === `Key${key}`;
}

export const modifierName = (): string => (isMac() ? "⌘" : "Ctrl");

export const keysText = (keys: Keys): string => keys.replace("Mod", modifierName()).replace("Delete", "Del");

/** For `onKeyDown` of a button that neither an Enter held down nor a shortcut with Enter may press. */
export function pressOnce(
  event: Pick<KeyboardEvent, "key" | "repeat" | "altKey" | "ctrlKey" | "metaKey" | "preventDefault">,
): void {
  const { key, repeat, altKey, ctrlKey, metaKey } = event;
  if (key === "Enter" && (repeat || altKey || ctrlKey || metaKey)) event.preventDefault();
}
