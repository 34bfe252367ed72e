import type { WatchBoardData } from "../../shared/desks.ts";
import { windowApi } from "../base/api.ts";
import { type PushedSource, usePushed } from "../base/data/use-pushed.ts";

const BOARD: PushedSource<WatchBoardData> = {
  name: "watchBoard",
  read: () => windowApi.watchBoard(),
  onChange: (listener) => windowApi.onWatchChanged(listener),
  everyMs: 10_000,
};

export const useWatchBoard = () => usePushed(BOARD);

export const useWatchCount = (): number => useWatchBoard().data?.watches.length ?? 0;
