import type { ReactNode } from "react";
import { humaniseError } from "../errors.ts";
import "./error-text.css";

/**
 * Why something failed, said at once by a screen reader; each line of a list stands on its own. A text of the main
 * process is put in the reader's language.
 */
export function ErrorText({ children }: { children: ReactNode }) {
  return (
    <p className="error-text copyable" role="alert">
      {typeof children === "string" ? humaniseError(children) : children}
    </p>
  );
}
