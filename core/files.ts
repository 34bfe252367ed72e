import { mkdir, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";

const LONGEST_NAME = 120;

const safeName = (name: string): string =>
  name
    .replace(/[^A-Za-z0-9._#-]/g, "_")
    .replace(/\.{2,}/g, "_")
    .slice(0, LONGEST_NAME) || "file";

/** The absolute path of a file directly inside the folder, whatever name a caller or a broker's symbol brings. */
export function fileIn(folder: string, name: string, extension: string): string {
  const path = resolve(folder, `${safeName(name)}.${extension}`);
  if (dirname(path) !== resolve(folder)) throw new Error("the file name is not allowed");
  return path;
}

/** The UTC minute as file names carry it: 20261221T1844. */
export const fileStamp = (at = new Date()): string => at.toISOString().replace(/[-:]/g, "").slice(0, 13);

/** Never replaces a file: a name that is taken gets "-2", "-3" and so on. Answers the path. */
export async function writeNewFile(folder: string, name: string, extension: string, text: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  for (let copy = 1; ; copy++) {
    // Add the number after the name has been cut to length, or a long name would lose it.
    const path = fileIn(folder, name, extension).replace(/(?=\.[^.]*$)/, copy > 1 ? `-${copy}` : "");
    try {
      await writeFile(path, text, { flag: "wx" });
      return path;
    } catch (error) {
      if (!(error instanceof Error && "code" in error && error.code === "EEXIST")) throw error;
    }
  }
}
