/*
 * Wraps an account's `AccountChip` and `AccountWho` in one span; `small` is passed on to the chip
 * alone.
 */
import type { AccountView } from "../../shared/status.ts";
import { AccountChip, AccountWho } from "../account/widgets.tsx";
import "./account-cell.css";

export function AccountCell({ a, small }: { a: AccountView; small?: boolean }) {
  return (
    <span className="account-cell">
      <AccountChip a={a} small={small} />
      <AccountWho a={a} />
    </span>
  );
}
