import { useId } from "react";
import "./choice-cards.css";

interface ChoiceCardsProps<Value extends string> {
  /** Read out as the group's name. */
  label: string;
  /** None while it isn't known: nothing can be chosen then. */
  value: Value | undefined;
  options: readonly { value: Value; name: string; about: string }[];
  onChange(value: NoInfer<Value>): void;
}

/** A few choices one below the other, each with a sentence on what it does. */
export function ChoiceCards<Value extends string>({ label, value, options, onChange }: ChoiceCardsProps<Value>) {
  const group = useId();
  return (
    <div className="choice-cards" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value}>
          <input
            type="radio"
            name={group}
            checked={option.value === value}
            disabled={value === undefined}
            onChange={() => onChange(option.value)}
          />
          <span>
            <b>{option.name}</b>
            <small>{option.about}</small>
          </span>
        </label>
      ))}
    </div>
  );
}
