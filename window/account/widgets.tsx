import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { AccountKind, AccountView } from "../../shared/status.ts";
import { useApp } from "../base/app-context.ts";
import {
  accountColourClass,
  accountInitials,
  accountKind,
  accountOnlineState,
  maskLogin,
  shortName,
} from "./account.ts";
import { useHideAccountNumbers } from "./hidden-numbers.ts";
import "./widgets.css";

/** The account's letters in its colour, beside a place that names it. */
export function AccountChip({ a, small = false }: { a: AccountView; small?: boolean }) {
  return (
    <span
      className={`account-chip ${accountColourClass(a)}${small ? " account-chip-small" : ""}`}
      data-offline={!a.online || undefined}
      aria-hidden="true"
    >
      {accountInitials(a)}
    </span>
  );
}

export const accountKindWord = (kind: AccountKind): string =>
  ({ real: "Real", demo: "Demo", contest: t("Kontes") })[kind];

export function AccountKindTag({ a }: { a: AccountView }) {
  const kind = accountKind(a);
  if (!kind) return null;
  return (
    <span className="account-kind" data-kind={kind}>
      {accountKindWord(kind)}
    </span>
  );
}

export function AccountStateTag({ a }: { a: AccountView }) {
  const { text, tone } = accountOnlineState(a);
  return (
    <span className="account-state" data-tone={tone}>
      {text}
    </span>
  );
}

export function AccountTag({ a }: { a: AccountView | undefined }) {
  return a ? <span className={`account-tag ${accountColourClass(a)}`}>{a.label}</span> : null;
}

/** Names the account that a dialog works for, once its user has several. */
export function AccountLine({ of }: { of: string | null | undefined }) {
  const { accounts } = useApp();
  return (
    accounts.length > 1 && (
      <p>
        <AccountTag a={accounts.find(({ key }) => key === of)} />
      </p>
    )
  );
}

/** Whose account it is: its name, its number, and with `lines="both"` its server. One line tells what its name doesn't. */
export function AccountWho({ a, lines = "both" }: { a: AccountView; lines?: "both" | "login" }) {
  const hidden = useHideAccountNumbers();
  const sharesNumber = !hidden && !a.alias && a.label !== a.login;
  return (
    <span className="account-who">
      <span className="account-who-name">
        <b>{shortName(a, hidden)}</b>
        <AccountKindTag a={a} />
      </span>
      {(lines === "both" || !sharesNumber) && <small>Login {hidden ? maskLogin(a.login) : a.login}</small>}
      {(lines === "both" || sharesNumber) && !hidden && <small>{a.server}</small>}
    </span>
  );
}

/**
 * The accounts that an `AccountSelect` offers, and whether all can be chosen together. `away` also offers those whose
 * terminal is away, for what lies on this computer; with "and removed" there is something of ones that left the list.
 * What is chosen stays while its terminal is away: the figures of another account would stand there without a word.
 */
function useOffered(away: Away, choice: string) {
  const { accounts } = useApp();
  const isOffered = ({ key, online }: AccountView) => online || away !== false || key === choice;
  const offered = accounts.filter(isOffered);
  const several = choice === "all" ? accounts : offered;
  return { offered, together: several.length > 1 || away === "and removed" };
}

/**
 * The value of an `AccountSelect`. A choice gives way to the active account once its account has left the list, or its
 * user has switched to another one since.
 */
export function useAccountChoice(away: Away = false): [string, (choice: string) => void] {
  const chosen = useApp().status?.chosenAccount;
  const [choice, choose] = useState("");
  const [madeUnder, setMadeUnder] = useState(chosen);
  if (madeUnder !== chosen) {
    setMadeUnder(chosen);
    choose("");
  }
  const { offered, together } = useOffered(away, choice);
  const stands = choice === "all" ? together : offered.some(({ key }) => key === choice);
  return [stands ? choice : "", choose];
}

type Away = boolean | "and removed";

interface AccountSelectProps {
  /** Empty for the active account, "all", or an account's key. */
  value: string;
  onChange(value: string): void;
  /** Offers all accounts together. */
  all?: boolean;
  away?: Away;
  disabled?: boolean;
}

/** For screens that can work on another account than the active one. With one account there is nothing to choose. */
export function AccountSelect({ value, onChange, all = true, away = false, disabled = false }: AccountSelectProps) {
  const { active } = useApp();
  const { offered, together } = useOffered(away, value);
  if (offered.length < 2 && !together) return null;
  return (
    <label className="account-select">
      {t("Akun")}
      <select value={value} disabled={disabled} onChange={(event) => onChange(event.target.value)}>
        <option value="">{active ? t("{label} (aktif)", { label: active.label }) : t("Akun aktif")}</option>
        {offered
          .filter((account) => account.key !== active?.key)
          .map((account) => (
            <option key={account.key} value={account.key}>
              {account.online ? account.label : t("{label} (tidak terhubung)", { label: account.label })}
            </option>
          ))}
        {all && together && <option value="all">{t("Semua akun")}</option>}
      </select>
    </label>
  );
}
