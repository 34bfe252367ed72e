/*
 * Draws the notices that stand above a screen. Each exported banner reads one piece of shared
 * state, returns null while that state gives it nothing to say, and otherwise renders through
 * Banner, which calls holdPresses as it comes and goes. Only the update notice can be put off by
 * the user, and it remembers that in a stored value; the three warnings stay until the state
 * behind them changes. The refused-terminal warning picks one of three text components by the
 * conflict's code.
 */
import { type ComponentProps, useLayoutEffect, useState } from "react";
import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { MAX_ACCOUNTS } from "../../../shared/settings.ts";
import { maskLogin } from "../../account/account.ts";
import { useHideAccountNumbers } from "../../account/hidden-numbers.ts";
import { windowApi } from "../../base/api.ts";
import { useApp } from "../../base/app-context.ts";
import { useUpdateState } from "../../base/data/use-main-data.ts";
import { holdPresses } from "../../base/state/held-presses.ts";
import { keepingTrouble } from "../../base/state/storage.ts";
import { stored } from "../../base/state/stored.ts";
import { AI_ALLOW, AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { UnsavedStops, useUnsavedStops } from "../../settings/unsaved-stop.tsx";
import "./banners.css";

/**
 * Holds one version, not a list: putting off a newer release replaces the one before. Undefined
 * means that none was put off.
 */
const putOffVersion = stored("zuv.update.dismissed", z.string().optional(), undefined, { form: "word" });

/** It comes and goes by itself, and the screen below it moves. */
function Banner(props: ComponentProps<"section">) {
  // A layout effect runs before the browser paints, so the hold is in place before the user sees
  // the screen at its new height. With a plain effect, a press could land between the two. The
  // empty list limits it to appearing and leaving; a change of text inside the banner does not
  // call it.
  useLayoutEffect(() => {
    holdPresses("screen");
    // Leaving moves the screen as much as appearing does, so it is held again.
    return () => holdPresses("screen");
  }, []);
  return <section {...props} />;
}

/** A newer release, until it is installed or put off; the one after it shows again. */
export function UpdateBanner() {
  const update = useUpdateState();
  const putOff = putOffVersion.use();
  const [error, setError] = useState<string>();
  // The hooks stand above both early returns, because React needs the same hooks in each render.
  // An update state that has not arrived yet also ends here.
  if (update?.state !== "available") return null;
  const { latest = "", current, date, notes, minEa } = update;
  // Compares for equality, not for order. With "1.4.0" put off, a latest of "1.4.0" stays hidden
  // and "1.5.0" shows.
  if (latest === putOff) return null;

  const open = async () => {
    const answer = await windowApi.updateOpen();
    // A success clears the message of an earlier failed try. The banner stays in both cases, since
    // only the version decides whether it shows.
    setError(answer.ok ? undefined : answer.error);
  };
  return (
    <Banner className="banner" role="status" {...AI_DENY}>
      <div className="banner-text">
        <p>
          <b>{t("Versi {v} tersedia", { v: latest })}</b>{" "}
          <span className="muted">
            ({t("Anda memakai {v}", { v: current })}
            {date && t(", rilis {date}", { date })})
          </span>
        </p>
        {notes && <p className="banner-notes">{notes}</p>}
        {minEa && <p>{t("Butuh EA ZUV {v} atau lebih baru.", { v: minEa })}</p>}
        {error && <ErrorText>{error}</ErrorText>}
      </div>
      <Button kind="quiet" onClick={() => putOffVersion.set(latest)}>
        {t("Nanti")}
      </Button>
      <Button kind="main" onClick={() => void open()}>
        {t("Buka lokasi installer")}
      </Button>
    </Banner>
  );
}

/** Warns that changes made in the window would be lost when it closes. */
export function StorageBanner() {
  // Any trouble other than "disk" gets the text about full storage, so a new kind of trouble needs
  // its own branch below.
  const trouble = keepingTrouble.use();
  if (!trouble) return null;
  return (
    <Banner className="banner banner-warn" role="alert" {...AI_ALLOW}>
      <p className="banner-text">
        <b>{t("Perubahan terakhir di jendela ini belum tersimpan.")}</b>{" "}
        {trouble === "disk"
          ? t(
              "Folder data tidak bisa ditulis, mungkin karena disk penuh. Kosongkan ruang di disk: ZUV terus mencoba menyimpannya. Sebelum itu, perubahan hilang saat ZUV ditutup, dan alert baru tidak dipasang.",
            )
          : t(
              "Ruang simpan ZUV penuh. Hapus alert, template, atau tata letak yang tidak dipakai, lalu ulangi perubahan itu.",
            )}
      </p>
    </Banner>
  );
}

/** Warns that what holds orders back would end with the program. */
export function UnsavedStopBanner() {
  const stops = useUnsavedStops();
  // The list is empty when there is nothing to warn of; the section must then be absent, as its
  // appearing is what holds presses and raises the alert role.
  if (stops.length === 0) return null;
  return (
    <Banner className="banner banner-warn" role="alert" {...AI_ALLOW}>
      <p className="banner-text">
        <UnsavedStops stops={stops} />
      </p>
    </Banner>
  );
}

/** Every account slot is taken, or two programs claim one account. */
export function RefusedTerminalBanner() {
  const { status } = useApp();
  const hidden = useHideAccountNumbers();
  const conflict = status?.bridge.conflict;
  if (!conflict) return null;
  const { code, server } = conflict;
  // Masked once here, so that the three texts below get only the form that may be shown and need
  // not know of the setting.
  const login = hidden ? maskLogin(String(conflict.login)) : conflict.login;
  // The codes exclude each other, so one text shows at a time. A new code needs a line of its own
  // here, or the banner would have no text.
  return (
    <Banner className="banner banner-warn" role="alert" {...AI_ALLOW}>
      <p className="banner-text">
        {code === "in_use" && <AccountInUse login={login} server={server} />}
        {code === "taking_turns" && <TakingTurns login={login} server={server} />}
        {code === "max_accounts" && (
          <SlotsFull login={login} server={server} max={status.maxAccounts} online={status.bridge.online} />
        )}
      </p>
    </Banner>
  );
}

/**
 * The props go to t as they are, so their names must match the placeholders {login} and {server}.
 */
function AccountInUse(account: { login: string; server: string }) {
  return (
    <>
      <b>{t("Dua program mengaku sebagai akun {login} ({server}).", account)}</b>{" "}
      {t(
        "Yang terhubung lebih dulu tetap dipakai: angka dan order akun ini lewat program itu, yang kedua ditolak. SL otomatis, target grid, dan alert yang dijaga EA kedua tetap berjalan di MT5-nya. Kalau EA ZUV terpasang di dua chart atau dua MT5, lepas salah satu. Kalau tidak, jangan kirim order di akun ini: tutup program yang tidak Anda kenal di komputer ini, lalu buka ulang Zuvara.",
      )}
    </>
  );
}

function TakingTurns(account: { login: string; server: string }) {
  return (
    <>
      <b>{t("EA ZUV akun {login} ({server}) terpasang dua kali.", account)}</b>{" "}
      {t(
        "Keduanya terus saling memutus, jadi angka dan order akun ini tidak bisa diandalkan. Lepas EA dari salah satu chart atau MT5.",
      )}
    </>
  );
}

/**
 * What is left in account after max and online are taken out fills {login} and {server} in the
 * text.
 */
function SlotsFull({ max, online, ...account }: { login: string; server: string; max: number; online: number }) {
  // More than the limit may be connected, since it keeps only further accounts out.
  const connected = Math.max(max, online);
  // The number to detach includes the slot that the refused account needs. With a limit of 3 and 5
  // online, connected is 5 and the text asks for 5 - 3 + 1 = 3, which leaves 2 and room for one.
  // With 2 online, connected is raised to 3, and the text asks for one account. The advice to
  // raise the limit is left out once max has reached MAX_ACCOUNTS.
  return (
    <>
      <b>{t("Terminal MT5 ditolak: slot akun penuh.")}</b>{" "}
      {t("Akun {login} ({server}) mencoba terhubung, tapi sudah ada {n} akun yang terhubung dan batasnya {max}.", {
        ...account,
        n: connected,
        max,
      })}{" "}
      {connected === max
        ? t("Lepas EA ZUV dari salah satu akun lain")
        : t("Lepas EA ZUV dari {n} akun lain", { n: connected - max + 1 })}
      {max < MAX_ACCOUNTS && (
        <>
          {t(", atau naikkan batas akun di")} <a href="#/pengaturan/akun">{t("Pengaturan")}</a>
        </>
      )}
      {t(". Order ke akun yang sudah terhubung tidak terpengaruh.")}
    </>
  );
}
