import type { AccountView } from "../../shared/status.ts";
import { accountColourClass } from "../account/account.ts";
import { AccountChip, AccountWho } from "../account/widgets.tsx";

/** Whose money it is, in the colour by which the account is known everywhere. */
export function SlipAccount({ account, caption }: { account: AccountView; caption: string }) {
  return (
    <div className={`slip-account ${accountColourClass(account)}`}>
      <AccountChip a={account} small />
      <AccountWho a={account} />
      <span className="slip-account-caption muted">{caption}</span>
    </div>
  );
}
