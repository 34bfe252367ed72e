/*
 * Lets the user decide, for each kind of close button, whether it closes without a confirmation.
 * Switching off saves at once; switching on sets `asking`, which opens a question under that row,
 * and its yes calls `save`. The flags come from the settings state and are not copied here, so a
 * switch moves when the saved value does. The question for a flag without a warning of its own is
 * `EveryQuestion`, which reads the listed positions and holds back the yes until a box is ticked.
 */
import { type ComponentProps, useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { formatSigned } from "../base/format.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { settings } from "../base/state/settings.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { useBorrowedFocus } from "../base/widgets/focus.ts";
import { profitSum } from "../closing/close-ask.ts";
import { useListedPositions } from "../closing/use-listed-positions.ts";
import { focusQuickWish, INSTANT_CLOSE_FLAGS, type InstantFlag, saveQuickChoice } from "../slip/quick-settings.ts";
import { SettingRow, SettingSwitch, SettingsAnswers, SettingsQuestion, SettingsSection } from "./section.tsx";
import "./quick-sections.css";

/**
 * Both the id of the section and what the scrolling looks up, so the two can't drift apart.
 */
const PLACE = "quick-close";

/** Which close buttons work without a question. Switching one on is asked about, switching it off isn't. */
export function InstantCloseSettings() {
  const flags = settings.use();
  // One flag at a time: asking about a second one closes the question of the first.
  const [asking, setAsking] = useState<InstantFlag>();
  // Kept with its flag so that the error stands under the row it belongs to. The next answer
  // replaces it, whichever flag that is for.
  const [failure, setFailure] = useState<{ flag: InstantFlag; error: string }>();
  // The cleanup of the effect below runs when this key changes and when the section goes away,
  // which closes an open question.
  const account = useAccountKey();
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked on one account, it must not be answered for another
  useEffect(() => () => setAsking(undefined), [account]);
  const isShown = flags !== undefined;
  // Waits for the flags, since the rows are missing before that and the section would still grow
  // after the scrolling. The wish is not taken while nothing is shown, so it isn't used up too
  // early.
  useEffect(() => {
    if (isShown && focusQuickWish.take()) document.getElementById(PLACE)?.scrollIntoView({ block: "start" });
  }, [isShown]);

  // The question is closed only after a success. When saving fails, it stays open with the error
  // below it, and yes can be pressed again.
  const save = async (flag: InstantFlag, on: boolean) => {
    const answer = await saveQuickChoice({ [flag]: on });
    setFailure(answer.ok ? undefined : { flag, error: answer.error });
    if (answer.ok) setAsking(undefined);
  };
  return (
    <SettingsSection id={PLACE} title={t("Eksekusi cepat")} ai={AI_DENY}>
      <p>
        {t("Tombol tutup bekerja dengan satu klik, tanpa popup konfirmasi. Bawaan mati.")}{" "}
        {t("Berlaku untuk akun aktif saja.")}
      </p>
      {flags &&
        INSTANT_CLOSE_FLAGS.map(({ flag, name, about, warning, classes }) => {
          const on = flags[flag];
          // Shared by both kinds of question below. The yes leaves `asking` alone, as `save`
          // clears it once the answer is there.
          const question = {
            yes: t("Aktifkan"),
            className: classes.confirm,
            onCancel: () => setAsking(undefined),
            onYes: () => void save(flag, true),
          };
          // A question also needs the flag to be off, so it disappears if the flag is switched on
          // by another way. A flag with a `warning` gets the plain question with that text, one
          // without gets `EveryQuestion`.
          return (
            <div key={flag} className="settings-block">
              <SettingRow name={name()} help={t(about)}>
                <span className={on ? classes.on : "muted"}>
                  {on ? t("Aktif: langsung dijalankan, tanpa popup.") : t("Mati: popup konfirmasi muncul dulu.")}
                </span>
                <span className={classes.box}>
                  <SettingSwitch
                    on={on}
                    label={name()}
                    onChange={(next) => (next ? setAsking(flag) : void save(flag, false))}
                  />
                </span>
              </SettingRow>
              {asking === flag && !on && !warning && <EveryQuestion {...question} />}
              {asking === flag && !on && warning && (
                <SettingsQuestion {...question}>
                  <b>{t(warning)}</b>{" "}
                  {t(
                    "Tidak ada popup dan tidak bisa dibatalkan. Di mode LIVE itu penutupan sungguhan dengan uang asli.",
                  )}
                </SettingsQuestion>
              )}
              {failure?.flag === flag && <ErrorText>{failure.error}</ErrorText>}
            </div>
          );
        })}
      <p className="settings-hint">
        {t(
          "Penutupan yang disiapkan AI Chat menunggu persetujuan Anda di slip. AI yang Anda izinkan menekan tombol posisi bisa menutup posisi tanpa persetujuan Anda. Atur di Pengaturan > AI > Kendali aplikasi oleh AI.",
        )}
      </p>
    </SettingsSection>
  );
}

/**
 * Each text also serves as the React key of its list item, so no two may be the same. `as const`
 * keeps them literal types for `t`.
 */
const EVERY_WARNINGS = [
  "Posisi rugi ikut ditutup, jadi ruginya langsung menjadi rugi nyata.",
  "Tidak ada popup dan tidak ada jeda. Salah klik tidak bisa dibatalkan.",
  'Yang ditutup mengikuti filter daftar saat itu. Dengan filter "Semua", semua posisi yang boleh dikelola aplikasi tertutup.',
  "Di mode LIVE ini penutupan sungguhan dengan uang asli.",
] as const;

/** Closing everything with one click: what that would do right now is told, and has to be understood first. */
function EveryQuestion(answers: ComponentProps<typeof SettingsAnswers>) {
  const box = useRef<HTMLDivElement>(null);
  // The selector matches the checkbox of the agreement.
  useBorrowedFocus(box, "input");
  const { connected, currency } = useApp();
  // Lives as long as the question is on the page: after a cancel, the box has to be ticked again
  // the next time.
  const [understood, setUnderstood] = useState(false);
  // Without a list this falls back to an empty one, and the sentence with the count and the
  // floating sum is left out instead of naming zero positions.
  const { positions = [] } = useListedPositions(connected);
  return (
    <div ref={box} className="settings-question instant-question">
      <h4>{t("Satu klik akan menutup semua posisi yang tampil")}</h4>
      <ul>
        {EVERY_WARNINGS.map((warning) => (
          <li key={warning}>{t(warning)}</li>
        ))}
      </ul>
      {positions.length > 0 && (
        <p>
          <b>
            {t("Saat ini: {n} posisi terbuka, floating {amount}.", {
              n: positions.length,
              amount: `${formatSigned(profitSum(positions))} ${currency}`,
            })}
          </b>
        </p>
      )}
      <label className="instant-agreement">
        <input type="checkbox" checked={understood} onChange={(event) => setUnderstood(event.target.checked)} />
        {t("Saya paham: TUTUP SEMUA akan langsung menutup semua posisi yang tampil tanpa konfirmasi.")}
      </label>
      <SettingsAnswers {...answers} disabled={!understood} />
    </div>
  );
}
