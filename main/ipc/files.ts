/*
 * Answers the window's requests that end in a file, the clipboard or another program: saving the
 * analytic PDF and pictures, copying, and opening reports, folders, the guide and an update.
 * Values arrive from the window unchecked, so the handlers test modes, areas and paths before they
 * use them. Most of the work runs inside attempt, which turns a throw into a failed answer. What
 * the system is to open goes through open, which makes a refusal of the problem text that an
 * opener answers.
 */
import { existsSync, realpathSync } from "node:fs";
import { mkdir, stat, writeFile } from "node:fs/promises";
import { isAbsolute, join, relative, resolve } from "node:path";
import { copyPicture, copyText } from "../../desktop/clipboard.ts";
import { askWhereToSave } from "../../desktop/dialogs.ts";
import { userFolder } from "../../desktop/folders.ts";
import { openLink, openPath, showInFolder } from "../../desktop/opening.ts";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { failed } from "../../shared/result.ts";
import { areaInPage, pictureFile, pictureName } from "../page/picture.ts";
import { printPage } from "../page/print.ts";
import { setupGuideFile } from "../page/setup-guide.ts";
import { picturesOf, savePictures, shareFolder } from "../page/shared-pictures.ts";
import type { Shell } from "../shell.ts";
import { attempt, type Ipc } from "./ipc.ts";

/**
 * A text of this length or longer isn't copied, and the window isn't told.
 */
const MAX_COPIED_TEXT = 20_000;
/** Opening one of these would start it. */
const PROGRAM = /\.(app|exe|bat|cmd|command|lnk)$/i;

/** Whether a file lies in a folder, also when links are followed. */
export function isInside(folder: string, file: string): boolean {
  try {
    // Both sides are resolved to real paths, or else a link inside the folder could lead out of it
    // and still look as if it lay within.
    const path = relative(realpathSync.native(resolve(folder)), realpathSync.native(resolve(file)));
    // An empty path is the folder itself, ".." leads out of it, and on Windows a file on another
    // drive gives an absolute path.
    return path !== "" && !path.startsWith("..") && !isAbsolute(path);
  } catch {
    // realpath throws for a file that doesn't exist, so a missing file counts as outside.
    return false;
  }
}

/** The system's opener answers what went wrong, or an empty text. */
async function open(target: string, opener = openPath): Promise<true> {
  const problem = await opener(target);
  if (problem) throw refuse("not_opened", { target, problem });
  return true;
}

export function registerFilesIpc(ipc: Ipc, shell: Shell): void {
  const { switches, pin, log } = shell;

  const openWindow = () => {
    // Read at each request, as the window may not be open yet or may be gone.
    const window = shell.window.ready;
    if (!window) throw new Error("forbidden");
    return window;
  };

  ipc.handle(CH.analyticPdf, (label) => {
    // Outside attempt on purpose of the result: without a window the request itself fails, and no
    // ok: false answer is made.
    openWindow();
    return attempt(async () => {
      const pdf = await printPage(shell);
      const day = new Date().toISOString().slice(0, 10);
      // Each run of other characters becomes one hyphen, so that the label can't add a folder to
      // the path: "Mei / EURUSD" becomes "Mei-EURUSD". The day before it is the UTC day, which can
      // differ from the local one.
      const name = `Analytic-${String(label ?? "").replace(/[^\w-]+/g, "-")}-${day}.pdf`;
      const question = {
        title: t("Simpan Analytic sebagai PDF"),
        folder: userFolder("documents"),
        name,
        kind: { name: "PDF", extension: "pdf" },
        signal: pin.untilLocked,
      };
      // A scripted run has nobody to answer a dialog, so its PDF goes straight into the user data
      // folder.
      const file = switches.scripted ? join(shell.app.userData, name) : await askWhereToSave(question);
      if (!file) throw new Error(t("Dibatalkan."));
      await writeFile(file, pdf);
      log(`analytic pdf: ${file} (${pdf.length} bytes)`);
      return file;
    });
  });

  ipc.handle(CH.chartSnap, (request) => {
    const window = openWindow();
    return attempt(async (): Promise<{ saved: boolean; file?: string }> => {
      const { mode, rect, name } = recordOf(request);
      if (mode !== "save" && mode !== "copy") throw new Error("bad mode");
      const area = areaInPage(rect, await window.pageSize());
      // Checked before the picture is taken: an area without width or height has nothing to show.
      if (!area || area.width <= 0 || area.height <= 0) throw new Error("bad rect");
      const { data } = await window.picture({ rect: area });
      if (data.length === 0) throw refuse("empty_picture");
      if (mode === "copy") {
        await copyPicture(window, data);
        return { saved: true };
      }
      const file = await pictureFile(pictureName(name, "chart"), switches.snapDir, pin.untilLocked);
      // Choosing no file is a normal answer here, whereas the PDF request above reports it as a
      // failure.
      if (!file) return { saved: false };
      await writeFile(file, data);
      log(`chart snap: ${file} (${data.length} bytes)`);
      return { saved: true, file };
    });
  });

  ipc.handle(CH.shareImages, (request) => {
    const window = openWindow();
    return attempt(async (): Promise<{ done: boolean; files?: string[] }> => {
      const { mode, name } = recordOf(request);
      if (mode !== "save" && mode !== "copy" && mode !== "share") throw new Error("bad mode");
      const pictures = picturesOf(request);
      const suggested = pictureName(name, "zuv");
      // Several pictures are numbered from the first name on: with three of them "trade.png"
      // becomes "trade-1.png", and savePictures goes on to "trade-3.png".
      const first = pictures.length === 1 ? suggested : suggested.replace(/\.png$/, "-1.png");
      if (mode === "copy") {
        // Just the first picture is copied, however many were sent.
        await copyPicture(window, pictures[0]);
        return { done: true };
      }
      // Refused before shareFolder is asked for, so that no files are written that can't be
      // shared.
      if (mode === "share" && process.platform !== "darwin") {
        throw new Error(t("Menu bagikan hanya ada di macOS. Pakai Salin gambar atau Simpan."));
      }
      const chosen =
        mode === "save"
          ? await pictureFile(first, switches.snapDir, pin.untilLocked)
          : join(await shareFolder(), first);
      if (!chosen) return { done: false };
      const files = await savePictures(chosen, pictures);
      if (mode === "save") {
        log(`share images saved: ${files.join(", ")}`);
        return { done: true, files };
      }
      // The files are written by now, but no Finder window opens in such a run, hence done: false
      // together with their names.
      if (switches.scripted || switches.snapDir) return { done: false, files };
      // From the Finder the user shares them with any program.
      await open(files[0], showInFolder);
      return { done: true, files };
    });
  });

  ipc.handle(CH.textCopy, async (text) => {
    if (typeof text === "string" && text.length < MAX_COPIED_TEXT) await copyText(openWindow(), text);
  });

  ipc.handle(CH.eaOpenFolder, () => {
    if (existsSync(shell.eaFolder)) return attempt(() => open(shell.eaFolder));
    return failed(
      t("Salinan Zuvara ini tidak menyertakan EA ZUV. Minta file ZUV.ex5 kepada pihak yang memberi Anda Zuvara."),
    );
  });

  ipc.handle(CH.guideOpen, () => attempt(async () => open(await setupGuideFile(shell))));

  ipc.handle(CH.reportOpen, (path) => {
    const reports = shell.services.runtime?.cfg.reportsDir;
    // The path comes from the window, so it is opened only if it really lies in the reports
    // folder. While there is no runtime there is no folder to compare with, and the request is
    // refused.
    if (!reports || typeof path !== "string" || !isInside(reports, path)) {
      return failed(t("Hanya file di folder report yang bisa dibuka."));
    }
    return attempt(() => open(path));
  });

  ipc.handle(CH.reportOpenFolder, () =>
    attempt(async () => {
      // Waits for the runtime service, unlike the request above, which takes the runtime as it is
      // at that moment.
      const { reportsDir } = (await shell.service("runtime")).cfg;
      // Its first report makes it.
      await mkdir(reportsDir, { recursive: true });
      return open(reportsDir);
    }),
  );

  ipc.handle(CH.updateOpen, async () => {
    const { location } = shell.updates.state;
    if (!location) return failed(t("Belum ada lokasi rilis."));
    if (/^https:\/\//i.test(location)) return attempt(() => open(location, openLink));
    // A plain http address is shown for the user to open, not opened from here.
    if (/^http:\/\//i.test(location)) {
      return failed(t("Buka alamat ini di browser: {url}", { url: location }));
    }
    // What is neither kind of address is taken as a path; one that can't be read gives undefined
    // and so isn't harmless.
    const found = await stat(location).catch(() => undefined);
    // Being a folder isn't enough, because a macOS .app is a folder too and opening it would start
    // it. Trailing slashes are cut first, or "Zuvara.app/" would slip past the pattern, which
    // looks at the end of the name.
    const harmless = found?.isDirectory() && !PROGRAM.test(location.replace(/[\\/]+$/, ""));
    // Anything else is only shown in its folder, where the user decides what to do with it.
    return attempt(() => open(location, harmless ? openPath : showInFolder));
  });
}
