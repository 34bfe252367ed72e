import { existsSync, statSync } from "node:fs";
import { mkdir, mkdtemp, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { Messages } from "../../desktop/messages.ts";
import { Window } from "../../desktop/window.ts";
import { getLang, t } from "../../shared/i18n/t.ts";
import type { Shell } from "../shell.ts";

/** The page draws after it has loaded, and its pictures come later still. */
const DRAWN = `(async () => {
  for (let tries = 0; !document.querySelector(".guide-paper"); tries += 1) {
    if (tries === 400) throw new Error("the guide was not drawn");
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  await Promise.all([...document.images].map((image) => image.decode()));
})()`;

/** In a window of its own that nobody sees, so that the user's stays as it is. Its page gets no api. */
async function print(folder: string, route: string, file: string): Promise<void> {
  const profile = await mkdtemp(join(tmpdir(), "zuvara-guide-"));
  const messages = new Messages({ folder, global: "printing", api: "() => ({})", start: () => null });
  const window = new Window({ title: "Zuvara", messages, profile, width: 900, height: 1200, unseen: true, route });
  try {
    await window.open();
    await window.run(DRAWN);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(`${file}.part`, await window.pdf());
    await rename(`${file}.part`, file);
  } finally {
    await window.close();
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

const changedAt = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** By file: a second press waits for the first. */
const printing = new Map<string, Promise<void>>();

/**
 * The illustrated setup guide in the user's language. An installed program brings it along; one that runs from its
 * folder prints it from its own page, once after each build.
 */
export async function setupGuideFile({ switches, resources, version, window }: Shell): Promise<string> {
  const name = getLang() === "en" ? "ZUV-Setup-Guide" : "Panduan-Setup-ZUV";
  if (switches.packaged) {
    const file = join(resources, "manual", `${name}.pdf`);
    if (!existsSync(file)) throw new Error(t("Panduan setup PDF tidak ditemukan di instalasi ini."));
    return file;
  }
  const file = join(resources, "manual", "dist", `${name}-${version}.pdf`);
  if (!printing.has(file) && changedAt(file) < changedAt(join(window.pageFolder, "index.html"))) {
    const route = `/cetak-panduan?setup&v=${version}&lang=${getLang()}`;
    printing.set(
      file,
      print(window.pageFolder, route, file).finally(() => printing.delete(file)),
    );
  }
  await printing.get(file);
  return file;
}
