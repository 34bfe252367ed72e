import { useEffect } from "react";
import { hasBroker } from "../../account/account.ts";
import { windowApi } from "../../base/api.ts";
import { useApp } from "../../base/app-context.ts";
import { copiesOwed } from "../ea/owed.ts";
import { settleTeamAlerts } from "../store.ts";

function AccountAlerts({ account }: { account: string }): null {
  useEffect(() => {
    let wanted = true;
    let stop: (() => void) | undefined;
    // Loaded later, since it brings every study along: the window opens without it.
    void import("./watcher.ts").then(({ watchAlerts }) => {
      if (wanted) stop = watchAlerts(account);
    });
    return () => {
      wanted = false;
      stop?.();
    };
  }, [account]);
  return null;
}

/** Watches the alerts of every account whose expert is connected and has its broker's prices; shows nothing. */
export function AlertMonitor() {
  const { accounts } = useApp();
  const only = accounts.length === 1 ? accounts[0].key : undefined;
  useEffect(() => copiesOwed.subscribe(() => windowApi.alertsOwed(copiesOwed.get())), []);
  useEffect(() => {
    if (only !== undefined) settleTeamAlerts(only);
  }, [only]);
  return accounts.filter(hasBroker).map(({ key }) => <AccountAlerts key={key} account={key} />);
}
