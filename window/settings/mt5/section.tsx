/*
 * Puts the MT5 settings together: a line on where the values come from, the rows, a foot that
 * follows the restart, and the question before it. All of it is driven by the one object from
 * useMt5Settings. Edits collect as lines, the foot asks for the restart, step turns to "ask" and
 * mounts the dialog, and the dialog's apply starts the work that the foot then reports.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SettingsSection } from "../section.tsx";
import { RestartQuestion } from "./restart-question.tsx";
import { Mt5Rows } from "./rows.tsx";
import { type Mt5Settings, useMt5Settings } from "./use-mt5-settings.ts";
import "./section.css";

const TITLE = "MetaTrader 5";
/** What the terminal itself calls these options, and so what its users look for. */
const TERMINAL_WORDS = "MT5, Allow WebRequest, Max bars in chart, Push Notifications";

/** The terminal's own options that the expert depends on. Absent on a system where they can't be reached. */
export function Mt5Section() {
  const { mt5, error } = useMt5Settings();
  const failure = error && <ErrorText>{error}</ErrorText>;
  // Before the first successful read there is only an error or nothing to show. A later failed
  // read keeps the last file, so its error appears above the rows instead of replacing them.
  if (!mt5)
    return (
      failure && (
        <SettingsSection id="mt5" title={TITLE}>
          {failure}
        </SettingsSection>
      )
    );
  if (!mt5.view.supported) return null;
  return (
    <SettingsSection
      id="mt5"
      title={TITLE}
      keywords={TERMINAL_WORDS}
      tag={mt5.connected ? t("EA terhubung") : t("EA belum terhubung")}
      tone={mt5.connected ? "on" : "warn"}
    >
      <p className="settings-hint">{t(sourceOf(mt5))}</p>
      {failure}
      <Mt5Rows {...mt5} />
      <div className="mt5-foot" role="status">
        <Progress {...mt5} />
      </div>
      {mt5.step.at === "ask" && <RestartQuestion {...mt5} />}
    </SettingsSection>
  );
}

/**
 * Gives the phrase untranslated; the caller passes it to t. The order matters: a missing file or
 * several terminals, both of which lock editing, are told before the connection is considered.
 */
function sourceOf({ view, connected }: Mt5Settings): Phrase {
  if (!view.found)
    return "Berkas pengaturan MT5 tidak ditemukan di komputer ini, jadi hanya yang dilaporkan EA yang bisa ditampilkan.";
  if (view.many)
    return "Lebih dari satu MT5 sedang berjalan. Pengaturan di bawah milik MT5 yang pertama dan belum bisa diubah dari sini.";
  return connected
    ? "Algo Trading dibaca dari EA yang sedang berjalan; yang lain dari berkas pengaturan MT5."
    : "EA belum terhubung, jadi ini dibaca dari berkas pengaturan MT5 dan bisa tertinggal dari keadaan sebenarnya.";
}

/**
 * The checks go from the running restart to its outcome and then to what still waits, so busy
 * hides an older outcome.
 */
function Progress({ step, busy, applied, lines, locked, dropChanges, askMt5Restart }: Mt5Settings) {
  if (busy) return <p className="mt5-busy">{t("Memulai ulang MT5…")}</p>;
  // The count comes from applied, noted when the restart began, because the wishes are cleared
  // once it is through: 3 changes leave lines at 0 and applied at 3.
  if (step.at === "done") return <p>{t("MT5 dimulai ulang. {n} perubahan berlaku.", { n: applied })}</p>;
  if (step.at === "late")
    return (
      <p className="warn">
        {t(
          "Pengaturan sudah diubah dan MT5 dibuka lagi, tetapi EA belum tersambung setelah dua menit. Periksa jendela MT5.",
        )}
      </p>
    );
  const failure = step.at === "failed" && <ErrorText>{step.error}</ErrorText>;
  // A failed restart doesn't clear the wishes, so normally the error stands beside the changes and
  // the button to try again. With no lines left, the error stands alone.
  if (lines.length === 0) return failure;
  return (
    <>
      <div className="settings-block">
        <p>
          <b>{t("{n} perubahan menunggu.", { n: lines.length })}</b> {t("Berlaku setelah MT5 dimulai ulang.")}
        </p>
        {failure}
      </div>
      <Button onClick={dropChanges}>{t("Batalkan")}</Button>
      <Button kind="main" disabled={locked} onClick={askMt5Restart}>
        {t("Terapkan dan mulai ulang MT5")}
      </Button>
    </>
  );
}
