import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { z } from "zod";

const MAX_PICTURE = 12_000_000;
const SHARED_KEPT_MS = 24 * 3_600_000;
const PNG = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

const shareSchema = z.object({
  images: z
    .array(
      z
        .string()
        .max(MAX_PICTURE * 1.4)
        .transform((text) => Buffer.from(text, "base64")),
    )
    .min(1)
    .max(10),
});

/** The pictures that the window has drawn for its user to pass on. */
export function picturesOf(request: unknown): Buffer[] {
  const { success, data } = shareSchema.safeParse(request);
  const isPicture = (file: Buffer) =>
    file.length > PNG.length && file.length < MAX_PICTURE && file.subarray(0, PNG.length).equals(PNG);
  if (!success || !data.images.every(isPicture)) throw new Error("bad images");
  return data.images;
}

/** Writes a file that nobody was asked about: one that is there already stays, and the new one takes a free name. */
async function writeNew(folder: string, stem: string, data: Uint8Array): Promise<string> {
  for (let number = 1; ; number++) {
    const file = join(folder, number === 1 ? `${stem}.png` : `${stem} (${number}).png`);
    try {
      await writeFile(file, data, { flag: "wx" });
      return file;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** Saves pictures beside each other. The user agreed to replace the chosen file, and no other. */
export async function savePictures(chosen: string, pictures: Buffer[]): Promise<string[]> {
  if (pictures.length === 1) {
    const file = /\.png$/i.test(chosen) ? chosen : `${chosen}.png`;
    await writeFile(file, pictures[0]);
    return [file];
  }
  const folder = dirname(chosen);
  const stem = basename(chosen)
    .replace(/\.png$/i, "")
    .replace(/-1$/, "");
  const files: string[] = [];
  for (const [index, picture] of pictures.entries()) {
    const name = `${stem}-${index + 1}`;
    if (join(folder, `${name}.png`) === chosen) {
      await writeFile(chosen, picture);
      files.push(chosen);
    } else files.push(await writeNew(folder, name, picture));
  }
  return files;
}

/** A folder of its own for pictures on their way to another program; those of past days go. */
export async function shareFolder(now = Date.now()): Promise<string> {
  const all = join(tmpdir(), "zuv-share");
  await mkdir(all, { recursive: true, mode: 0o700 });
  for (const name of await readdir(all)) {
    const entry = join(all, name);
    const info = await stat(entry).catch(() => undefined);
    if (info && now - info.mtimeMs > SHARED_KEPT_MS) await rm(entry, { recursive: true, force: true }).catch(() => {});
  }
  const folder = join(all, String(now));
  await mkdir(folder, { mode: 0o700 });
  return folder;
}
