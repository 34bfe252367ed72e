import { type KeyboardEvent, type ReactNode, useState } from "react";
import type { AiMark } from "./ai-marks.ts";
import { ROW, stepInRow } from "./row-steps.ts";
import { Tip } from "./tip.tsx";
import "./segmented-choice.css";

interface SegmentedChoiceProps<Value extends string | number> {
  value: Value;
  options: readonly { value: NoInfer<Value>; label: ReactNode; tip?: string }[];
  onChange(value: NoInfer<Value>): void;
  /** Read out as the group's name. */
  label: string;
  /** Of full rows, where they stand in several: arrow up and down move there, too. */
  columns?: number;
  ai?: AiMark;
}

/**
 * A few choices side by side, one of them taken. One press of Tab passes them all; the arrow keys only move, since what
 * lies on the way may trade at one press or load the window anew.
 */
export function SegmentedChoice<Value extends string | number>(props: SegmentedChoiceProps<Value>) {
  const [focused, setFocused] = useState<number>();
  const taken = props.options.findIndex(({ value }) => value === props.value);
  const stop = focused ?? Math.max(0, taken);
  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const { columns, options } = props;
    const rows = columns && { ArrowDown: columns, ArrowUp: options.length - columns }[event.key];
    const next = rows ? (stop + rows) % options.length : stepInRow(event.key, stop, options.length, ROW);
    if (next === undefined) return;
    event.preventDefault();
    event.currentTarget.querySelectorAll<HTMLElement>("[role=radio]")[next]?.focus();
  }
  return (
    <div
      className="segmented-choice"
      role="radiogroup"
      aria-label={props.label}
      onKeyDown={onKeyDown}
      onBlur={() => setFocused(undefined)}
      {...props.ai}
    >
      {props.options.map(({ value, label, tip }, at) => {
        const choice = (
          // biome-ignore lint/a11y/useSemanticElements: a click on the taken choice counts too, which a radio input swallows
          <button
            key={value}
            type="button"
            role="radio"
            aria-checked={value === props.value}
            tabIndex={at === stop ? 0 : -1}
            onFocus={() => setFocused(at)}
            data-words={typeof label === "string" ? label : undefined}
            onClick={() => props.onChange(value)}
          >
            {label}
          </button>
        );
        return tip ? (
          <Tip key={value} text={tip}>
            {choice}
          </Tip>
        ) : (
          choice
        );
      })}
    </div>
  );
}
