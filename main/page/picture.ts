import { join } from "node:path";
import { z } from "zod";
import { askWhereToSave } from "../../desktop/dialogs.ts";
import { userFolder } from "../../desktop/folders.ts";
import type { PageRect } from "../../shared/files.ts";
import { t } from "../../shared/i18n/t.ts";

const rectSchema = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });

/** The part of a rectangle that lies in the page; its sides may be 0 or less. None when it is no rectangle. */
export function areaInPage(rect: unknown, page: { width: number; height: number }): PageRect | undefined {
  const { success, data } = rectSchema.safeParse(rect);
  if (!success) return undefined;
  const x = Math.max(0, Math.round(data.x));
  const y = Math.max(0, Math.round(data.y));
  return {
    x,
    y,
    width: Math.min(Math.round(data.width), page.width - x),
    height: Math.min(Math.round(data.height), page.height - y),
  };
}

/** A plain file name out of what the window suggests; never a path. */
export function pictureName(suggested: unknown, otherwise: string): string {
  const last = typeof suggested === "string" ? suggested.split(/[\\/]/).at(-1)! : "";
  const plain = last
    .replace(/\.png$/i, "")
    .replace(/[^\w.-]+/g, "_")
    .replace(/^\.+/, "")
    .slice(0, 80);
  return `${plain || otherwise}.png`;
}

/**
 * Where the user wants a picture, or none; `signal` takes the question away. A development run may name a folder in place of
 * it.
 */
export async function pictureFile(name: string, snapDir?: string, signal?: AbortSignal): Promise<string | undefined> {
  if (snapDir) return join(snapDir, name);
  const kind = { name: "PNG", extension: "png" };
  return askWhereToSave({ title: t("Simpan gambar"), folder: userFolder("pictures"), name, kind, signal });
}
