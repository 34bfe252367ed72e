import { replaceEqualDeep } from "@tanstack/react-query";
import { useEffect, useMemo, useState } from "react";
import type { AppStatus } from "../../shared/status.ts";
import { accountName, maskLogin } from "../account/account.ts";
import { followChoice } from "../account/choice.ts";
import { setKnownAccounts, useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { windowApi } from "../base/api.ts";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { setExecutionMode } from "../base/state/execution-mode.ts";

/** Ages differ in every push, and nothing shows them: without them a push that tells nothing new redraws nothing. */
const withoutAges = (status: AppStatus): AppStatus => ({
  ...status,
  bridge: { ...status.bridge, heartbeatAgeSec: null },
  accounts: status.accounts.map((account) => ({ ...account, heartbeatAgeSec: null })),
});

/** What screens print as an account's name or broker is masked here, so that none of them can forget it. */
const withoutNumbers = ({ bridge, accounts, ...rest }: AppStatus): AppStatus => ({
  ...rest,
  bridge: {
    ...bridge,
    login: bridge.login && maskLogin(bridge.login),
    server: "•••",
    conflict: bridge.conflict && { ...bridge.conflict, server: "•••" },
  },
  accounts: accounts.map((account) => ({ ...account, label: accountName(account, true), server: "•••" })),
});

/** The main process's status: read once, then as it is pushed. */
export function useStatus(): AppStatus | undefined {
  const [status, setStatus] = useState<AppStatus>();
  useEffect(() => {
    const take = (next: AppStatus) => {
      // First of all, so that an answer for the account before is dropped from this moment on.
      setCurrentAccountKey(next.activeAccount ?? undefined);
      setExecutionMode(next.mode);
      followChoice(next);
      setKnownAccounts(next.accounts);
      setStatus((before) => replaceEqualDeep(before, withoutAges(next)));
    };
    const stop = windowApi.onStatus(take);
    void windowApi.getStatus().then(take);
    return stop;
  }, []);
  const hidden = useHideAccountNumbers();
  return useMemo(() => (status && hidden ? withoutNumbers(status) : status), [status, hidden]);
}
