/*
 * Lists facts about the installed program in the settings, with a button for the EA folder and one
 * for the start guide. The facts come from two sources, the app's status and the settings view;
 * while either is missing, its rows keep their labels and stay empty. Opening the folder is a
 * request whose failure shows below the list, while the guide's button only emits an event and
 * waits for no answer.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { emit } from "../base/state/events.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function AppFacts() {
  const { status } = useApp();
  const { view } = useSettings();
  const [error, setError] = useState<string>();
  const app = status?.app;
  const openEa = async () => {
    const answer = await windowApi.openEaFolder();
    // A success also clears the message that an earlier failed try has left.
    setError(answer.ok ? undefined : answer.error);
  };
  return (
    <SettingsSection title={t("Aplikasi")}>
      <dl className="settings-facts">
        <dt>{t("Versi")}</dt>
        <dd>{app && (app.packaged ? `v${app.version}` : t("{v} (pengembangan)", { v: app.version }))}</dd>
        <dt>{t("File EA")}</dt>
        <dd>
          <Button small onClick={() => void openEa()}>
            {t("Buka folder EA")}
          </Button>
        </dd>
        <dt>{t("Port EA")}</dt>
        <dd>{view?.bridgePort}</dd>
        <dt>{t("Folder data")}</dt>
        <dd className="copyable settings-path">{status?.dataDir}</dd>
        <dt>{t("Panduan mulai")}</dt>
        <dd>
          <Button small onClick={() => emit("zuv:onboarding")}>
            {t("Buka lagi panduan mulai")}
          </Button>
        </dd>
      </dl>
      {error && <ErrorText>{error}</ErrorText>}
    </SettingsSection>
  );
}
