import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import { accountColourClass, accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { AccountChip, AccountWho } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";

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

/** Its user may have gone on to another account while an AI prepared the order. */
export function SlipElsewhere({ account }: { account: AccountView }) {
  const { active, allShown } = useApp();
  const hidden = useHideAccountNumbers();
  if (!active || active.key === account.key || allShown) return null;
  return (
    <p className="slip-caution">
      {t("Bukan untuk akun di layar Anda, {name}.", { name: accountName(active, hidden) })}
    </p>
  );
}
