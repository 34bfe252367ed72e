import type { ButtonHTMLAttributes } from "react";
import { Tip } from "./tip.tsx";
import "./button.css";

interface Look {
  /**
   * "main" for the one thing that a view is for; "danger" for what cannot be taken back; "quiet" in bars and rows.
   * A row has at most one "plain" button: the one that trades or runs it.
   */
  kind?: "main" | "plain" | "quiet" | "danger";
  small?: boolean;
}

type Native = Omit<ButtonHTMLAttributes<HTMLButtonElement>, "type"> & { type?: "button" | "submit" };

export function Button({ kind = "plain", small = false, className = "", type = "button", ...rest }: Look & Native) {
  const classes = `button button-${kind}${small ? " button-small" : ""} ${className}`.trim();
  return <button type={type} className={classes} {...rest} />;
}

/** A button that shows only an icon: its label is read out and, without a `tip`, shown as a tooltip. */
export function IconButton({ label, tip, className = "", ...rest }: Look & Native & { label: string; tip?: string }) {
  return (
    <Tip text={tip ?? label} named={!tip}>
      <Button kind="quiet" aria-label={label} className={`button-icon ${className}`.trim()} {...rest} />
    </Tip>
  );
}
