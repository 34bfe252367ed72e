import type { ComponentProps } from "react";
import { Button } from "../../widgets/button.tsx";
import { Icon, type IconName } from "../../widgets/icons.tsx";
import { Tip } from "../../widgets/tip.tsx";

interface SmallActionProps extends ComponentProps<typeof Button> {
  label: string;
  /** What a press does now, or why it can't be done. */
  tip: string;
  icon: IconName;
}

export function SmallAction({ label, tip, icon, ...rest }: SmallActionProps) {
  return (
    <Tip text={tip} named={tip === label}>
      <Button small kind="quiet" className="button-icon" aria-label={label} {...rest}>
        <Icon name={icon} size={16} />
      </Button>
    </Tip>
  );
}
