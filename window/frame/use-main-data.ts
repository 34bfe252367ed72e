import { replaceEqualDeep } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import type { TeamBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import type { UnseenAlert } from "../../shared/status.ts";
import type { UpdateState } from "../../shared/update.ts";
import { windowApi } from "../api.ts";
import { useAccountKey } from "../state/account-key.ts";

/** What was read once, and then follows the main process's pushes. A push outruns an older answer. */
function usePushed<T>(read: () => Promise<T>, onPush: (listener: (value: T) => void) => () => void): T | undefined {
  const [value, setValue] = useState<T>();
  useEffect(() => {
    let pushed = false;
    const stop = onPush((next) => {
      pushed = true;
      setValue(next);
    });
    read().then(
      (first) => !pushed && setValue(first),
      () => {}, // The next push brings it.
    );
    return () => {
      pushed = true;
      stop();
    };
  }, [read, onPush]);
  return value;
}

const readUpdate = () => windowApi.updateGet();
const onUpdate = (listener: (state: UpdateState) => void) => windowApi.onUpdate(listener);
export const useUpdateState = (): UpdateState | undefined => usePushed(readUpdate, onUpdate);

const readUnseen = () => windowApi.alertsUnseen();
const onUnseen = (listener: (alerts: UnseenAlert[]) => void) => windowApi.onAlertsUnseen(listener);
/** Alerts that fired and that nobody has looked at yet. */
export const useUnseenAlerts = (): UnseenAlert[] | undefined => usePushed(readUnseen, onUnseen);

/** The AI team's cases of an account; another account's are never shown. */
export function useTeamBoard(accountKey: string | undefined): TeamBoardData | undefined {
  const [held, setHeld] = useState<{ of: string | undefined; board: TeamBoardData }>();
  useEffect(() => {
    let over = false;
    const read = async () => {
      const answer = await windowApi.teamBoard().catch(() => undefined);
      if (over || !answer?.ok || !answer.data) return;
      const { data } = answer;
      setHeld((before) => replaceEqualDeep(before, { of: accountKey, board: data }));
    };
    void read();
    const stop = windowApi.onTeamChanged(() => void read());
    return () => {
      over = true;
      stop();
    };
  }, [accountKey]);
  return held?.of === accountKey ? held?.board : undefined;
}

/** How many of the team's cases are open, in words; none when there are none. */
export function useTeamCasesText(): string | undefined {
  const board = useTeamBoard(useAccountKey());
  const open = board?.cases.filter((one) => one.status !== "done").length ?? 0;
  return open > 0 ? t("{n} peluang berjalan", { n: open }) : undefined;
}

export function useDarkScheme(): boolean {
  const [query] = useState(() => matchMedia("(prefers-color-scheme: dark)"));
  const [dark, setDark] = useState(query.matches);
  useEffect(() => {
    const follow = () => setDark(query.matches);
    query.addEventListener("change", follow);
    return () => query.removeEventListener("change", follow);
  }, [query]);
  return dark;
}
