import type { ReactNode } from "react";
import type { AiMark } from "./ai-marks.ts";
import { Tip } from "./tip.tsx";
import "./segmented-choice.css";

interface SegmentedChoiceProps<Value extends string | number> {
  value: Value;
  options: readonly { value: NoInfer<Value>; label: ReactNode; tip?: string }[];
  onChange(value: NoInfer<Value>): void;
  /** Read out as the group's name. */
  label: string;
  ai?: AiMark;
}

/** A few choices side by side, one of them taken. */
export function SegmentedChoice<Value extends string | number>(props: SegmentedChoiceProps<Value>) {
  return (
    <div className="segmented-choice" role="radiogroup" aria-label={props.label} {...props.ai}>
      {props.options.map(({ value, label, tip }) => {
        const choice = (
          // biome-ignore lint/a11y/useSemanticElements: a click on the taken choice counts too, which a radio input swallows
          <button
            key={value}
            type="button"
            role="radio"
            aria-checked={value === props.value}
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
