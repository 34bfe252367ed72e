import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";

const STOPS = ["pause", "simulation"] as const;
type Stop = (typeof STOPS)[number];

function stopText(stop: Stop): [unsaved: string, outcome: string] {
  return stop === "pause"
    ? [
        t("Jeda order AI belum tersimpan."),
        t("Kalau ZUV ditutup sebelum itu, AI bisa mengirim order lagi saat ZUV dibuka."),
      ]
    : [t("Mode simulasi belum tersimpan."), t("Kalau ZUV ditutup sebelum itu, modenya LIVE lagi saat ZUV dibuka.")];
}

/** What has been stopped, and would go on after the next start, since the disk refuses to keep that. */
export function useUnsavedStops(): readonly Stop[] {
  const unsaved = useApp().status?.unsaved;
  return STOPS.filter((stop) => unsaved?.[stop]);
}

export function UnsavedStops({ stops }: { stops: readonly Stop[] }) {
  const texts = stops.map(stopText);
  return (
    <>
      <b>{texts.map(([unsaved]) => unsaved).join(" ")}</b>{" "}
      {t(
        "Folder data tidak bisa ditulis, mungkin karena disk penuh. Kosongkan ruang di disk: ZUV terus mencoba menyimpannya.",
      )}{" "}
      {texts.map(([, outcome]) => outcome).join(" ")}
    </>
  );
}

/** Beside the button that has stopped it: the banner may be out of sight there. */
export function UnsavedHere({ stop }: { stop: Stop }) {
  if (!useUnsavedStops().includes(stop)) return null;
  return (
    <ErrorText>
      <UnsavedStops stops={[stop]} />
    </ErrorText>
  );
}
