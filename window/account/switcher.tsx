/*
 * Draws the button that shows which account the window works on and, while it is open, a popover
 * to choose another account or the combined screen. The open state lives in `AccountSwitcher`
 * alone: the rows below it only report a press through `onPick`, and each handler closes the
 * popover before it switches or navigates. The account itself and the screen come from `useApp`
 * and the `all` prop, so a choice shows here only once those have changed. Equity passes through
 * `useLiveEquity` on its way to the rows and to the combined total.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_ACCOUNTS } from "../../shared/settings.ts";
import type { AccountView } from "../../shared/status.ts";
import { useApp } from "../base/app-context.ts";
import { formatNumber, formatWithUnit } from "../base/format.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Popover } from "../base/widgets/popover.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import { accountName, maskLogin, shortName, sumUsdEquity } from "./account.ts";
import { setHideAccountNumbers, useHideAccountNumbers } from "./hidden-numbers.ts";
import { useLiveEquity } from "./live-equity.ts";
import { useSteadyAccounts } from "./steady-accounts.ts";
import { AccountChip, AccountKindTag, AccountStateTag, AccountWho } from "./widgets.tsx";
import "./switcher.css";

/** Stands where an account's letters would: for all accounts together, or while none is active. */
function Sign({ children }: { children: string }) {
  // Hidden from screen readers, since a bare "Σ" or "?" says nothing there; the name beside it
  // carries the meaning.
  return (
    <span className="account-chip" aria-hidden="true">
      {children}
    </span>
  );
}

function Named({ name, detail }: { name: string; detail: string }) {
  return (
    <span className="account-who">
      <b>{name}</b>
      <small>{detail}</small>
    </span>
  );
}

/**
 * `aria-disabled` only announces the state and doesn't stop a click as `disabled` would, so the
 * handler has to test `offline` itself. Both ARIA attributes become undefined rather than false,
 * which leaves them out of the markup.
 */
function Option(props: { current: boolean; offline?: boolean; onPick(): void; children: ReactNode }) {
  const { current, offline = false, onPick, children } = props;
  return (
    <li>
      <Tip text={offline && t("EA akun ini belum terhubung")}>
        <button
          type="button"
          className="account-option"
          aria-current={current || undefined}
          // It stays reachable by Tab, so that its tooltip can tell why.
          aria-disabled={offline || undefined}
          onClick={() => !offline && onPick()}
        >
          {children}
        </button>
      </Tip>
    </li>
  );
}

/**
 * Mounted only while the popover is open, and the order of the rows depends on that:
 * `useSteadyAccounts` takes its order at mount, so each opening starts from the current one and
 * holds it until the popover closes. Kept mounted, the list would stay in the order of its first
 * showing.
 */
function AccountList({ current, onPick }: { current: string | undefined; onPick(account: AccountView): void }) {
  const accounts = useLiveEquity(useSteadyAccounts());
  return (
    <ul className="acct-pop-list">
      {accounts.map((account) => (
        <Option
          key={account.key}
          current={account.key === current}
          offline={!account.online}
          onPick={() => onPick(account)}
        >
          <AccountRow account={account} />
        </Option>
      ))}
    </ul>
  );
}

/**
 * While numbers are hidden the login is masked and the server is left out altogether. An account
 * without a `last` reading shows a dash, so that it can't be mistaken for one with an equity of 0.
 */
function AccountRow({ account }: { account: AccountView }) {
  const hidden = useHideAccountNumbers();
  const { last } = account;
  return (
    <>
      <AccountChip a={account} />
      <span className="account-who">
        <span className="account-who-name">
          <b>{shortName(account, hidden)}</b>
          <AccountKindTag a={account} />
        </span>
        <small>
          Login {hidden ? maskLogin(account.login) : account.login}
          {!hidden && ` · ${account.server}`}
        </small>
      </span>
      <span className="account-option-end">
        <span>{last ? formatWithUnit(last.equity, last.currency) : "–"}</span>
        <AccountStateTag a={account} />
      </span>
    </>
  );
}

/** Which account the window works on. `all`: the screen shown is about all of them. */
export function AccountSwitcher({ all }: { all: boolean }) {
  const { accounts, active, status, setActive, go } = useApp();
  const hidden = useHideAccountNumbers();
  const [open, setOpen] = useState(false);
  const total = accounts.length;
  const online = accounts.filter((account) => account.online).length;
  const close = () => setOpen(false);

  // `setActive` is skipped only when the account is both the active and the chosen one. With "A"
  // active but "B" or nothing chosen, picking "A" still calls it; once both are "A", picking it
  // again just closes the popover.
  const pick = ({ key }: AccountView) => {
    close();
    // The program may have made it the active one by itself: this is the user's word on it.
    if (key !== active?.key || key !== status?.chosenAccount) setActive(key);
    // Needed even when the active account was picked again: without it the combined screen would
    // stay, and the press would seem to have done nothing.
    if (all) go("ringkasan");
  };
  // Only navigates. The active account stays as it was, so it is still there when the user leaves
  // the combined screen.
  const pickAll = () => {
    close();
    go("semua-akun");
  };
  // The open state is held here and not in the route, so going to another screen wouldn't close
  // the popover by itself.
  const manage = () => {
    close();
    go("pengaturan/akun");
  };
  // `all` is tested first because an account may well be active while the combined screen shows;
  // the label must then name the screen, not that account.
  const label = all
    ? t("Semua akun, ganti akun")
    : active
      ? t("Akun {label}, ganti akun", { label: accountName(active, hidden) })
      : t("Pilih akun");

  // On the combined screen the list gets no `current`, so that only the entry for all accounts is
  // marked and never two at once. That entry needs at least two accounts. Until the status is
  // there, the limit in the footer falls back to `MAX_ACCOUNTS`.
  return (
    <div className="account-switcher">
      <button
        type="button"
        className="account-switcher-button"
        data-all={all || undefined}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span className="unseen">{label}</span>
        {all ? (
          <>
            <Sign>Σ</Sign>
            <Named
              name={t("Semua akun")}
              detail={t("{online} dari {total} online, hanya untuk dibaca", { online, total })}
            />
          </>
        ) : active ? (
          <>
            <AccountChip a={active} />
            <AccountWho a={active} lines="login" />
          </>
        ) : (
          <>
            <Sign>?</Sign>
            <Named name={t("Pilih akun")} detail={t("{n} akun online", { n: online })} />
          </>
        )}
        <Icon name="caret" size={14} />
      </button>
      {open && (
        <Popover label={t("Ganti akun")} className="acct-pop" onClose={close}>
          <header className="acct-pop-head">
            <Named name={t("Akun MT5")} detail={t("Order dan layar mengikuti akun yang dipilih")} />
            <IconButton
              label={hidden ? t("Tampilkan login dan broker") : t("Sembunyikan login dan broker")}
              onClick={() => setHideAccountNumbers(!hidden)}
            >
              <Icon name={hidden ? "eye-off" : "eye"} size={18} />
            </IconButton>
          </header>
          <AccountList current={all ? undefined : active?.key} onPick={pick} />
          {total > 1 && (
            <ul className="acct-pop-all">
              <Option current={all} onPick={pickAll}>
                <AllAccounts accounts={accounts} />
              </Option>
            </ul>
          )}
          <footer className="acct-pop-foot">
            {t("{online} dari {total} akun online, maksimal {max}", {
              online,
              total,
              max: status?.maxAccounts ?? MAX_ACCOUNTS,
            })}
            <Button small onClick={manage}>
              {t("Kelola akun")}
            </Button>
          </footer>
        </Popover>
      )}
    </div>
  );
}

function AllAccounts({ accounts }: { accounts: AccountView[] }) {
  // The steady order isn't needed for a sum, so the accounts are taken as they come. A `count` of
  // 0 gives a dash instead of a total of 0 USD, and 1 takes the singular wording.
  const { total, count } = sumUsdEquity(useLiveEquity(accounts));
  return (
    <>
      <Sign>Σ</Sign>
      <Named name={t("Semua akun")} detail={t("Ringkasan gabungan, hanya untuk dibaca")} />
      <span className="account-option-end">
        <span>{count > 0 ? `${formatNumber(total)} USD` : "–"}</span>
        <small>{count === 1 ? t("1 akun real online") : t("{n} akun real online", { n: count })}</small>
      </span>
    </>
  );
}
