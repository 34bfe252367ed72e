import { useEffect, useState } from "react";
import type { Mt5ConfigView, Mt5Patch } from "../../../shared/mt5.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { useAccount, useApp } from "../../base/app-context.ts";
import { useMt5Restart } from "../../connection/mt5-restart.ts";
import { pendingChanges, pendingLines } from "./pending.ts";

/** The terminal's settings file; read again when the expert comes or goes, and when a restart is over. */
function useMt5Config(connected: boolean, restartOver: boolean) {
  const [file, setFile] = useState<Mt5ConfigView>();
  const [error, setError] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: either may mean that the terminal wrote its file
  useEffect(() => {
    let wanted = true;
    void windowApi
      .mt5Config()
      .catch(failed)
      .then((answer) => {
        if (!wanted) return;
        setError(answer.ok ? undefined : answer.error);
        if (answer.ok) setFile(answer.data);
      });
    return () => {
      wanted = false;
    };
  }, [connected, restartOver]);
  return { file, error };
}

export type Mt5Settings = NonNullable<ReturnType<typeof useMt5Settings>["mt5"]>;

/** The terminal reads its settings only when it starts, so changes are collected and go in with one restart. */
export function useMt5Settings() {
  const { connected, status } = useApp();
  const { data: summary } = useAccount();
  const { step, busy, restart, ask, forget } = useMt5Restart({ connected, healthy: status?.bridge.healthy ?? false });
  const written = step.at === "done" || step.at === "late";
  const { file, error } = useMt5Config(connected, written || step.at === "failed");
  const [wishes, setWishes] = useState<Mt5Patch>({});
  const [applied, setApplied] = useState(0);
  useEffect(() => {
    if (written) setWishes({});
  }, [written]);
  if (!file) return { error };

  // A press in the terminal's toolbar reaches its file late, so the expert tells whether algo trading is on.
  const view = connected && summary ? { ...file, algo: summary.trade_allowed } : file;
  const pending = pendingChanges(wishes, view);
  const lines = pendingLines(pending, view);
  const wish = (next: Mt5Patch) => {
    setWishes(next);
    forget();
  };
  const mt5 = {
    view,
    connected,
    pending,
    lines,
    step,
    busy,
    /** How many changes went in with the last restart. */
    applied,
    locked: !view.found || view.many || busy,
    change: (patch: Mt5Patch) => wish({ ...pending, ...patch }),
    dropChanges: () => wish({}),
    askMt5Restart: ask,
    cancel: forget,
    apply() {
      setApplied(lines.length);
      void restart(() => windowApi.mt5ConfigApply(pending));
    },
  };
  return { mt5, error };
}
