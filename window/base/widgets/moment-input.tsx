import type { InputHTMLAttributes } from "react";
import { getLang } from "../../../shared/i18n/t.ts";

interface MomentInputProps extends InputHTMLAttributes<HTMLInputElement> {
  type: "time" | "date";
}

/** A field for a time or a date, as the window writes them: with 24 hours, and the day before the month. */
export const MomentInput = (field: MomentInputProps) => (
  // Each field needs its own: the browser settles how it is written before the field is on the page.
  <input lang={getLang() === "en" ? "en-GB" : "id"} {...field} />
);
