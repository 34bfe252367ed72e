import type { WatchBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { type PushedSource, usePushed } from "../base/data/use-pushed.ts";

const BOARD: PushedSource<WatchBoardData> = {
  name: "watchBoard",
  read: () => windowApi.watchBoard(),
  onChange: (listener) => windowApi.onWatchChanged(listener),
  everyMs: 10_000,
};

export const useWatchBoard = () => usePushed(BOARD);

/** For what is always shown: the board tells of its own changes, and time alone changes nothing here. */
const QUIET_BOARD = { ...BOARD, everyMs: 0 };

/** How many findings wait for the user, by account. */
export const useWaitingFindings = (): Record<string, number> => usePushed(QUIET_BOARD).data?.waiting ?? {};

/** The same of all accounts, in words; none when there are none. */
export function useWaitingFindingsText(): string | undefined {
  const n = Object.values(useWaitingFindings()).reduce((all, one) => all + one, 0);
  return n > 0 ? t("{n} menunggu keputusan Anda", { n }) : undefined;
}

/** Undefined while there are accounts and none is active: each may have some. */
export function useWatchCount(): number | undefined {
  const { accounts, active } = useApp();
  const { data } = useWatchBoard();
  return active || accounts.length === 0 ? (data?.watches.length ?? 0) : undefined;
}
