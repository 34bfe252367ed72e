import type { KeyboardEvent, ReactNode } from "react";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";

/** Several controls under one label; each has its own name. */
export function Group({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="watch-group">
      <p>{label}</p>
      {children}
    </div>
  );
}

interface RemovableChipProps {
  text: string;
  /** The name of its button. */
  label: string;
  range?: boolean;
  onRemove(): void;
}

export function RemovableChip({ text, label, range, onRemove }: RemovableChipProps) {
  return (
    <span className="watch-chip watch-removable" data-range={range || undefined}>
      {text}
      <IconButton small label={label} onClick={onRemove}>
        <Icon name="t-no" size={14} />
      </IconButton>
    </span>
  );
}

/** For a field with a button of its own: Enter presses that, and doesn't start the watch without the field's value. */
export const onEnter = (run: () => void) => (event: KeyboardEvent) => {
  if (event.key !== "Enter") return;
  event.preventDefault();
  run();
};
