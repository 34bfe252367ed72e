/*
 * Builds the toolbar's menu of routines: the pinned ones to play, then an entry to record a new
 * one and one that leads to where they are managed. The list comes from `useRoutineList`, while
 * the player's and the recorder's states decide whether playing and recording are on offer.
 */
import { t } from "../../shared/i18n/t.ts";
import { joined } from "../base/joined.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Menu, type MenuItem } from "../base/widgets/menu.tsx";
import { isPlaying, playMark, playRoutine, playState } from "./play.ts";
import { beginRecording, openRoutinesTab, recorderState, recordShortcutText } from "./recorder.ts";
import { byAiText, useRoutineList } from "./saved.ts";

/** One for each digit. */
const MAX_OFFERED = 9;

/** Plays a pinned routine from the chart's toolbar. It isn't there for those who have no routines. */
export function RoutineChipMenu() {
  const { routines, refresh } = useRoutineList(15_000);
  const playing = playState.usePart(isPlaying);
  const recording = recorderState.usePart(({ on }) => on);
  // Has to stay below the hooks above: React needs the same hooks called on every render, also
  // when the list is empty.
  if (routines.length === 0) return null;

  // Pins beyond the ninth are left out, as each entry takes one digit: the first gets 1, the ninth
  // 9.
  const pinned = routines.filter((routine) => routine.pinned).slice(0, MAX_OFFERED);
  const items: MenuItem[] = [
    ...pinned.map(
      (routine, at): MenuItem => ({
        icon: "play",
        label: routine.name,
        ai: playMark(routine),
        keys: String(at + 1),
        note: joined(" · ", t("{n} langkah", { n: routine.steps.length }), byAiText(routine), String(at + 1)),
        when: !playing,
        // Offered only while nothing is playing, whichever routine that is.
        run: () => void playRoutine(routine),
      }),
    ),
    {
      label: t("Rekam rutinitas baru"),
      note: recordShortcutText(),
      sep: true,
      heading:
        pinned.length === 0
          ? t("Belum ada rutinitas tersemat. Sematkan di Otomasi agar bisa diputar dari sini.")
          : undefined,
      when: !recording,
      run: () => void beginRecording(),
    },
    { icon: "otomasi", label: t("Kelola di Otomasi"), run: openRoutinesTab },
  ];
  return (
    <Menu
      label={t("Rutinitas")}
      placement="bottom-start"
      items={items}
      button={(control) => (
        <IconButton
          label={t("Rutinitas")}
          tip={t("Putar rutinitas tersemat")}
          {...control}
          onClick={(event) => {
            // Asks for the list anew at each press, as routines may have changed since it was last
            // read.
            refresh();
            // This handler replaces the one spread in from `control`, so it has to pass the click
            // on, or the menu wouldn't react to its button.
            control.onClick(event);
          }}
        >
          <Icon name="play" size={18} />
        </IconButton>
      )}
    />
  );
}
