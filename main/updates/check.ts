/*
 * Finds out whether a newer release is published, on the web or in a folder, and which installer
 * fits this computer. `checkUpdate` picks the reader by the look of the source; both readers
 * return the raw feed and the place it came from, and from there on one path parses, compares and
 * chooses. Failures on the way are thrown as errors and become the state "error" at the end. Clock
 * and `fetch` come in as options, so a check can run without either.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import type { InstallerFile, UpdateState } from "../../shared/update.ts";

/**
 * Limits a web request as a whole, the reading of its body included. Reading from a folder has no
 * such limit.
 */
const TIME_LIMIT_MS = 8000;

/** Goes with requests to the maker's own feed, and to no other. */
interface UpdatePing {
  installId: string;
  platform: string;
}

export interface UpdateOptions {
  /** This program's version. */
  current: string;
  ping: UpdatePing;
  /** The maker's release folder, where this build has one. */
  maker: string | undefined;
  fetch: typeof fetch;
  now: () => number;
}

/**
 * A value of the wrong type becomes undefined instead of failing the feed, so odd notes don't hide
 * a new version.
 */
const text = z.string().optional().catch(undefined);
/**
 * Only the version is required: digits, a dot and a digit at its start, with anything behind. The
 * files are left unchecked here, so that one bad entry can't refuse the whole release.
 */
const feedSchema = z.object({
  version: z.string().regex(/^\d+\.\d/),
  date: text,
  notes: text,
  minEa: text,
  files: z.unknown().optional(),
});

/**
 * The name allows no slash or backslash, so it can't carry a path. A size of 0 or of the wrong
 * type is dropped and the entry still counts, while a bad name or checksum rules it out.
 */
const installerSchema = z.object({
  platform: z.string(),
  arch: z.string(),
  name: z.string().regex(/^[\w. -]{1,200}$/),
  sha256: z.string().regex(/^[0-9a-f]{64}$/i),
  size: z.number().positive().optional().catch(undefined),
});

/**
 * Has to give the same "platform-arch" form that installerFor builds from a feed entry, such as
 * mac-arm64. Systems without a short name here keep Node's, as in linux-x64.
 */
export function platformName(platform: string = process.platform, arch: string = process.arch): string {
  const names: Partial<Record<string, string>> = { darwin: "mac", win32: "win" };
  return `${names[platform] ?? platform}-${arch}`;
}

/** Whole numbers from the left; a suffix after "-" doesn't count. */
export function newer(version: string, than: string): boolean {
  const [a, b] = [version, than].map((one) =>
    one
      .split("-")[0]
      .split(".")
      .map((piece) => Number.parseInt(piece, 10) || 0),
  );
  const length = Math.max(a.length, b.length);
  // The first piece that differs decides. For 1.10 and 1.9 the steps are 0 and 1, so it is newer;
  // for 1.4.0 and 1.4 no step differs, and equal isn't newer.
  const first = Array.from({ length }, (_, index) => (a[index] ?? 0) - (b[index] ?? 0)).find((step) => step !== 0);
  return (first ?? 0) > 0;
}

export function installerFor(files: unknown, platform: string): InstallerFile | undefined {
  for (const file of Array.isArray(files) ? files : []) {
    const { success, data } = installerSchema.safeParse(file);
    // Broken entries and those for other computers are passed over; of several that fit, the first
    // in the feed wins.
    if (!success || `${data.platform}-${data.arch}` !== platform) continue;
    return { name: data.name, sha256: data.sha256.toLowerCase(), ...(data.size && { size: data.size }) };
  }
  return undefined;
}

/** One random id for the life of an installation; where it can't be written, each check has another. */
export function installId(userData: string): string {
  const file = join(userData, "install-id");
  try {
    const kept = readFileSync(file, "utf8").trim();
    // Anything but 36 hex digits and dashes counts as damaged, and is then overwritten by a new id
    // below.
    if (/^[0-9a-f-]{36}$/.test(kept)) return kept;
  } catch {
    // The first check of this installation.
  }
  const id = randomUUID();
  try {
    mkdirSync(userData, { recursive: true });
    writeFileSync(file, id);
  } catch {
    // The check itself needs no id.
  }
  return id;
}

interface Release {
  feed: string;
  location: string;
}

async function readWeb(source: string, { current, ping, maker, fetch }: UpdateOptions): Promise<Release> {
  // An address that ends in .json is taken as the feed itself; otherwise latest.json is added,
  // with one slash between.
  const address = source.endsWith(".json") ? source : `${source.replace(/\/$/, "")}/latest.json`;
  const ours = maker !== undefined && address.startsWith(maker);
  const query = new URLSearchParams({ i: ping.installId, v: current, os: ping.platform });
  const response = await fetch(ours ? `${address}?${query}` : address, {
    headers: { accept: "application/json" },
    signal: AbortSignal.timeout(TIME_LIMIT_MS),
  });
  // This is the address after redirects, so an https source that leads to http is refused too,
  // before its body is read.
  if (!response.url.startsWith("https://")) throw new Error(t("alamat http:// tidak diterima, pakai https://"));
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return {
    feed: await response.text(),
    location: ours ? new URL("/unduh/", maker).href : address.replace(/latest\.json$/, ""),
  };
}

/** Asynchronous, because the folder may lie on a share that is away. */
async function readFolder(source: string): Promise<Release> {
  // A path that can't be looked up counts as a file, so that the read below fails and gives the
  // reason.
  const isFolder = await stat(source).then(
    (found) => found.isDirectory(),
    () => false,
  );
  const file = isFolder ? join(source, "latest.json") : source;
  const location = dirname(file);
  try {
    return { feed: await readFile(file, "utf8"), location };
  } catch (error) {
    // Just a missing file gets the friendlier message. Others, such as a denied read, keep their
    // own.
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    throw new Error(t("latest.json tidak ditemukan di {dir}", { dir: location }));
  }
}

/** Looks for a newer release at an https address or in a folder. It never downloads one, and never fails. */
export async function checkUpdate(source: string, options: UpdateOptions): Promise<UpdateState> {
  const { current, ping } = options;
  const checked = { current, checkedAt: new Date(options.now()).toISOString() };
  const place = source.trim();
  if (!place) return { state: "off", ...checked };
  try {
    // Without this an http address would fall through to readFolder and be reported as a missing
    // file.
    if (/^http:\/\//i.test(place)) throw new Error(t("alamat http:// tidak diterima, pakai https://"));
    const { feed, location } = await (/^https:\/\//i.test(place) ? readWeb(place, options) : readFolder(place));
    // JSON.parse refuses the byte order mark that some editors put at the start of a file, so it
    // is cut off first.
    const release = feedSchema.safeParse(JSON.parse(feed.replace(/^\uFEFF/, "")));
    if (!release.success) throw new Error(t("latest.json tidak berisi versi yang valid"));
    const { version, date, notes, minEa, files } = release.data;
    const told = { ...checked, latest: version, date, notes, minEa, location };
    // The same or an older version is still told with its notes and location, but without an
    // installer.
    if (!newer(version, current)) return { state: "none", ...told };
    return { state: "available", ...told, file: installerFor(files, ping.platform) };
  } catch (error) {
    return { state: "error", ...checked, error: (error as Error).message };
  }
}
