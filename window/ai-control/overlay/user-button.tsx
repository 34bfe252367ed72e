import type { ComponentProps } from "react";
import { Button } from "../../base/widgets/button.tsx";
import { dropSecondPresses } from "../../base/widgets/single-press.ts";

/**
 * Only the user's own click counts: no script can allow, undo, resume or stop for them. The bar may go with it, and the page
 * move up under the hand.
 */
export function UserButton({ run, ...rest }: Omit<ComponentProps<typeof Button>, "onClick"> & { run(): unknown }) {
  return (
    <Button
      small
      {...rest}
      onClick={(event) => {
        if (!event.isTrusted) return;
        dropSecondPresses();
        run();
      }}
    />
  );
}
