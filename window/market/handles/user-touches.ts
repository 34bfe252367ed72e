import type { KeyboardEvent, PointerEvent } from "react";
import { userIsIdle } from "../../ai-control/guide/user-idle.ts";
import { screenStore } from "../screen-store.ts";

/** For so long after the user's last touch no AI changes what the charts show, or their size. */
const USERS_TURN_MS = 4000;

const touchedAt = screenStore(Number.NEGATIVE_INFINITY);
const touched = () => touchedAt.set(Date.now());

/** Notes the user's touches of the charts, and of the buttons that trade their symbol. A drag counts all along. */
export const userTouches = {
  onPointerDownCapture: touched,
  onPointerMoveCapture: ({ buttons }: PointerEvent) => buttons !== 0 && touched(),
  onWheelCapture: touched,
  onKeyDownCapture: ({ isTrusted }: KeyboardEvent) => isTrusted && touched(),
};

/** What hangs on the pointer may rest there for long before it is dropped. */
export const userWorksCharts = (): boolean =>
  Date.now() - touchedAt.get() < USERS_TURN_MS || (Number.isFinite(touchedAt.get()) && !userIsIdle(0));
