import { useEffect, useEffectEvent, useState } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { Floating } from "../../widgets/floating.tsx";
import { keyboardTaken } from "../../widgets/layers.ts";
import { parseTypedTimeframe, timeframeParts } from "../timeframes.ts";
import { typeKey } from "./typing.ts";

const FORGOTTEN_AFTER_MS = 6000;
const HAS_OWN_KEYS = "input, textarea, select, [contenteditable], [role=dialog], [role=menu]";

function meaning(text: string): string {
  const info = parseTypedTimeframe(text);
  if (!info) return t("Bukan timeframe. Esc untuk batal");
  const parts = timeframeParts(info.id);
  return t("{tf}. Enter untuk ganti", { tf: info.label + (parts && t(", dari {parts}", { parts })) });
}

/** A digit pressed anywhere but in a field begins a timeframe, and Enter takes it. */
export function TypedTimeframe({ onChange }: { onChange(id: string): void }) {
  const [text, setText] = useState("");

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    // Also in the middle of a text: a dialog that opened or a field that was clicked meanwhile gets its keys.
    if (keyboardTaken() || (event.target instanceof Element && event.target.closest(HAS_OWN_KEYS))) return setText("");
    const typed = typeKey(text, event.key);
    if (text === "" && typed.text === "") return;
    // Neither a shortcut nor the button that has the focus may act on these keys, least of all on Enter.
    event.preventDefault();
    event.stopPropagation();
    setText(typed.text);
    if (typed.chosen) onChange(typed.chosen);
  });
  useEffect(() => {
    addEventListener("keydown", onKey, true);
    return () => removeEventListener("keydown", onKey, true);
  }, []);

  useEffect(() => {
    if (text === "") return;
    const timer = setTimeout(() => setText(""), FORGOTTEN_AFTER_MS);
    return () => clearTimeout(timer);
  }, [text]);

  return (
    <>
      {/* Always there: an element that came with the first key wouldn't be read out. */}
      <span className="unseen" role="status">
        {text && `${text}: ${meaning(text)}`}
      </span>
      {text && (
        <Floating passive aria-hidden gap={8} className="timeframe-typed" onClose={() => setText("")}>
          <b>{text}</b>
          <span className={parseTypedTimeframe(text) ? "muted" : "warn"}>{meaning(text)}</span>
        </Floating>
      )}
    </>
  );
}
