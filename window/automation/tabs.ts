import type { ComponentType } from "react";
import type { Phrase } from "../../shared/i18n/t.ts";
import { RoutinesList } from "../routines/list.tsx";
import { useRoutineCount } from "../routines/saved.ts";
import { WatchBoard } from "../watches/board.tsx";
import { useWatchCount } from "../watches/use-watch-board.ts";

/** A tab that another feature fills. */
export interface HostedTab {
  /** What `askedTab` is set to, to open the screen on it. */
  id: "rt" | "pt";
  name: Phrase;
  /** A hook, held for as long as the screen is shown: the figure beside its name, if that is known. */
  useCount(): number | undefined;
  Pane: ComponentType;
}

/** In the order in which they follow the tabs of the table. */
export const HOSTED_TABS: readonly HostedTab[] = [
  { id: "rt", name: "Rutinitas", useCount: useRoutineCount, Pane: RoutinesList },
  { id: "pt", name: "Pantau", useCount: useWatchCount, Pane: WatchBoard },
];
