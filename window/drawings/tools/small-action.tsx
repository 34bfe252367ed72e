import type { ComponentProps } from "react";
import { type Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon, type IconName } from "../../base/widgets/icons.tsx";

interface SmallActionProps extends ComponentProps<typeof Button> {
  label: string;
  /** What a press does now, or why it can't be done. */
  tip: string;
  icon: IconName;
}

export function SmallAction({ label, tip, icon, ...rest }: SmallActionProps) {
  return (
    <IconButton small label={label} tip={tip === label ? undefined : tip} {...rest}>
      <Icon name={icon} size={16} />
    </IconButton>
  );
}
