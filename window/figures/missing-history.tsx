import type { Reason } from "../../shared/refusals/wording.ts";
import { remarkTexts } from "../base/errors.ts";

export const isAboutMissing = ({ code }: Reason): boolean => code === "history_incomplete";

/** Stands at the figures themselves: none of them can be relied on then. */
export const MissingHistory = ({ why }: { why: readonly Reason[] | undefined }) =>
  remarkTexts([], why?.filter(isAboutMissing)).map((text) => (
    <p key={text} className="warn">
      {text}
    </p>
  ));
