import type { ComponentProps } from "react";
import { Button } from "../../base/widgets/button.tsx";

/** Only the user's own click counts: no script can allow, undo, resume or stop for them. */
export function UserButton({ run, ...rest }: Omit<ComponentProps<typeof Button>, "onClick"> & { run(): unknown }) {
  return <Button small {...rest} onClick={(event) => event.isTrusted && run()} />;
}
