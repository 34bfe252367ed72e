import type { InputHTMLAttributes } from "react";

interface SecretInputProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "type" | "value" | "onChange"> {
  value: string;
  onChange(value: string): void;
}

/** For a key, a token or a PIN: not shown, not remembered by the browser, and not handed to its spelling check. */
export function SecretInput({ onChange, ...field }: SecretInputProps) {
  return (
    <input
      {...field}
      type="password"
      autoComplete="off"
      spellCheck={false}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}
