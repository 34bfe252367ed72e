import { useEffect, useState } from "react";
import type { UnseenAlert } from "../../../shared/status.ts";
import type { UpdateState } from "../../../shared/update.ts";
import { windowApi } from "../api.ts";

/** What was read once, and then follows the main process's pushes. A push outruns an older answer. */
function useFollowed<T>(read: () => Promise<T>, onPush: (listener: (value: T) => void) => () => void): T | undefined {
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
export const useUpdateState = (): UpdateState | undefined => useFollowed(readUpdate, onUpdate);

const readUnseen = () => windowApi.alertsUnseen();
const onUnseen = (listener: (alerts: UnseenAlert[]) => void) => windowApi.onAlertsUnseen(listener);
/** Alerts that fired and that nobody has looked at yet. */
export const useUnseenAlerts = (): UnseenAlert[] | undefined => useFollowed(readUnseen, onUnseen);
