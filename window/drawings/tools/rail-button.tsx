import type { ComponentProps } from "react";
import { Button } from "../../base/widgets/button.tsx";
import { LineIcon } from "../../base/widgets/icons.tsx";
import { Tip } from "../../base/widgets/tip.tsx";

interface RailButtonProps extends ComponentProps<typeof Button> {
  label: string;
  /** Says more than the label. */
  tip?: string;
  /** The path of its icon. */
  icon: string;
}

/** An icon that is pressed; its tip stands beside the rail, clear of the buttons below. */
export function RailButton({ label, tip, icon, children, ...rest }: RailButtonProps) {
  return (
    <Tip text={tip ?? label} named={!tip} side="right">
      <Button kind="quiet" className="button-icon" aria-label={label} {...rest}>
        <LineIcon path={icon} size={20} />
        {children}
      </Button>
    </Tip>
  );
}
