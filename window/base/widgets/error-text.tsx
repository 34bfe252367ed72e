import type { ReactNode } from "react";
import "./error-text.css";

/** Why something failed, said at once by a screen reader; each line of a list stands on its own. */
export function ErrorText({ children }: { children: ReactNode }) {
  return (
    <p className="error-text copyable" role="alert">
      {children}
    </p>
  );
}
