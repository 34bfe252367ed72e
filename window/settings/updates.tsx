/*
 * Lets the user set where releases are looked for, start a check, and read what it found. Typed
 * text stays in local state until the form is submitted, then goes through the `save` that the
 * settings sections share. The result of a check doesn't come back from the call that starts it:
 * it arrives through `useUpdateState`, which Outcome puts into words. Checksum joins in only when
 * an update is available and its file is known.
 */
import { type FormEvent, useEffect, useState } from "react";
import { RELEASE_LOCATION_HINT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import type { InstallerFile, UpdateState } from "../../shared/update.ts";
import { windowApi } from "../base/api.ts";
import { useUpdateState } from "../base/data/use-main-data.ts";
import { Button } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { LimitedInput } from "../base/widgets/limited-text.tsx";
import { useCopied } from "../base/widgets/use-copied.ts";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function UpdateSection() {
  const { view, save } = useSettings();
  const state = useUpdateState();
  // Both are empty until `view` has arrived, and the save button is disabled for that time, so the
  // empty field can't be saved over a location that isn't loaded yet.
  const saved = view?.updateSource ?? "";
  const fallback = view?.updateDefault ?? "";
  const [source, setSource] = useState(saved);
  const [checking, setChecking] = useState(false);
  // `useState` takes `saved` only at the first render, when `view` may still be missing. This
  // brings the field up to date when the saved location arrives or changes, and replaces what was
  // typed by then.
  useEffect(() => setSource(saved), [saved]);

  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Spaces alone become an empty string, which the hint describes as using the default location.
    // The answer can be ignored here, since a refusal is told above the sections.
    void save({ updateSource: source.trim() });
  };
  const check = async () => {
    setChecking(true);
    // What it finds is pushed to every part of the window.
    await windowApi.updateCheck().catch(() => {});
    // Reached after a failed check as well, because the rejection is caught above; otherwise the
    // button would stay disabled.
    setChecking(false);
  };
  return (
    <SettingsSection title={t("Pembaruan")}>
      <p>{t(RELEASE_LOCATION_HINT)}</p>
      <form className="settings-line" onSubmit={submit}>
        <Field label={t("Lokasi rilis")} hint={fallback && t("Kosong: memakai {url}", { url: fallback })}>
          {(control) => (
            <LimitedInput
              {...control}
              spellCheck={false}
              most={1000}
              placeholder={fallback || t("mis. /Volumes/Kelas/Zuvara atau https://…")}
              value={source}
              onChange={(event) => setSource(event.target.value)}
            />
          )}
        </Field>
        <Button type="submit" disabled={!view}>
          {t("Simpan")}
        </Button>
        <Button disabled={checking} onClick={() => void check()}>
          {checking ? t("Memeriksa…") : t("Periksa sekarang")}
        </Button>
      </form>
      {state && <Outcome state={state} />}
      {state?.state === "available" && state.file && <Checksum file={state.file} />}
    </SettingsSection>
  );
}

/**
 * `latest` and `error` fall back to empty text, so that the sentences get a string also when the
 * state carries neither.
 */
function Outcome({ state: { state, current, latest = "", error = "" } }: { state: UpdateState }) {
  switch (state) {
    case "off":
      return <p className="muted">{t("Belum ada lokasi rilis, jadi tidak dicek.")}</p>;
    case "none":
      return <p className="muted">{t("Sudah versi terbaru ({v}).", { v: current })}</p>;
    case "available":
      return (
        <p>
          <b>{t("Versi {latest} tersedia. Anda memakai {current}.", { latest, current })}</b>
        </p>
      );
    case "error":
      return <p className="loss copyable">{t("Tidak bisa membaca lokasi rilis: {error}", { error })}</p>;
  }
}

/** What the downloaded installer must give, so that nobody installs another one. */
function Checksum({ file: { name, sha256 } }: { file: InstallerFile }) {
  const { copied, copy } = useCopied();
  // The ending of the name picks the command: `setup.exe` gets certutil, which Windows has, and
  // `App 1.dmg` gets shasum. The quotes keep a name with spaces together as one argument. It holds
  // only the file's name, so it has to be run in the folder of the download.
  const cmd = name.endsWith(".exe") ? `certutil -hashfile "${name}" SHA256` : `shasum -a 256 "${name}"`;
  return (
    <div className="settings-block">
      <p className="settings-hint">
        {t("Sebelum memasang, cocokkan SHA-256 berkas {name} yang Anda unduh dengan nilai ini:", { name })}
      </p>
      <div className="settings-actions">
        <code className="copyable settings-path">{sha256}</code>
        <Button kind="quiet" small onClick={() => copy(sha256)}>
          {copied ? t("Tersalin") : t("Salin")}
        </Button>
      </div>
      <p className="settings-hint copyable">{t("Cara menghitungnya: {cmd}", { cmd })}</p>
    </div>
  );
}
