import type { WindowApi } from "../../../shared/api.ts";
import { failed } from "../../../shared/result.ts";
import { store } from "./store.ts";

/**
 * What the window remembers on this computer: texts under keys, in the browser's storage, which answers at once. The
 * browser throws all of it away when the disk has refused some writes, even under a running window, and with a damaged
 * profile. So the data folder keeps a copy of everything but the cache. It is as large as the storage at most: five
 * million characters.
 *
 * Each change is counted, in the storage and with the copy. At the start the one with the higher count holds, and the
 * other becomes like it. With the same count that is the storage: an older program changes it without counting, and knows
 * no copy. An empty storage has no count, so the copy holds.
 *
 * The storage also knows the last count that the copy has confirmed. A copy never goes back behind that by itself: its
 * user has put a backup in its place, and that holds.
 *
 * Changes go to the copy at once, those that come during a write together in the next. A page that loads anew gets the copy
 * after all that the one before it has sent.
 */

/** What stands here can be had again, so it goes when anything else finds the storage full. */
export const CACHE_KEY = "zuv.cache.v1";
const COUNT_KEY = "zuv.changes";
const CONFIRMED_KEY = "zuv.copied";
const RETRY_MS = 5000;

type DataFolder = Pick<WindowApi, "keptTexts" | "keepTexts">;

/** None until the copy was read: what runs without the main process keeps no copy. */
let texts: Map<string, string> | undefined;
let folder: DataFolder | undefined;
let count = 0;
const uncopied = new Set<string>();
let copying: Promise<boolean> = Promise.resolve(true);
let next: Promise<boolean> | undefined;
let retry: ReturnType<typeof setTimeout> | undefined;

/** The keys whose last change the storage had no room for. */
const refused = new Set<string>();
/** The storage has no room for all of `texts`. It has no valid count then, and what it lacks is read from there. */
let isShort = false;
/** Why changes don't outlast the window at present: the disk refuses the copy, or the storage has no more room. */
export const keepingTrouble = store<"disk" | "room" | undefined>(undefined);
const tellTrouble = (disk: boolean) =>
  keepingTrouble.set(disk ? "disk" : refused.size > 0 || isShort ? "room" : undefined);

function put(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch (error) {
    if (key === CACHE_KEY || localStorage.getItem(CACHE_KEY) === null) throw error;
    localStorage.removeItem(CACHE_KEY);
    localStorage.setItem(key, text);
  }
}

function fits(key: string, text: string): boolean {
  try {
    put(key, text);
    return true;
  } catch {
    return false;
  }
}

/**
 * Removes each text first, since the browser skips one that it believes to be there. The count, last, vouches for all.
 */
function fillStorage(all: ReadonlyMap<string, string>): void {
  localStorage.removeItem(COUNT_KEY);
  const left = [...all].filter(([key, text]) => {
    localStorage.removeItem(key);
    return !fits(key, text);
  });
  isShort = left.length > 0 || !fits(COUNT_KEY, String(count));
}

/** Puts back what the browser has thrown away since the last look. */
function mendStorage(): boolean {
  if (!texts || isShort || localStorage.getItem(COUNT_KEY) !== null) return false;
  fillStorage(texts);
  return true;
}

export function readText(key: string): string | null {
  const text = localStorage.getItem(key);
  if (text !== null) return text;
  if (isShort) return texts?.get(key) ?? null;
  return mendStorage() ? readText(key) : null;
}

/** Without a text the key goes. Throws when there is no room. */
export function writeText(key: string, text: string | undefined): void {
  mendStorage();
  try {
    if (text === undefined) localStorage.removeItem(key);
    else put(key, text);
    refused.delete(key);
  } catch (error) {
    if (key !== CACHE_KEY) refused.add(key);
    throw error;
  } finally {
    tellTrouble(keepingTrouble.get() === "disk");
  }
  if (!texts || key === CACHE_KEY) return;
  if (text === undefined) texts.delete(key);
  else texts.set(key, text);
  uncopied.add(key);
  count += 1;
  // There may be room for the others now.
  if (isShort) fillStorage(texts);
  else isShort = !fits(COUNT_KEY, String(count));
  void copied();
}

async function copyChanges(): Promise<boolean> {
  next = undefined;
  if (!folder) return false;
  clearTimeout(retry);
  const keys = [...uncopied];
  uncopied.clear();
  const changes = keys.map((key) => [key, texts?.get(key) ?? null]);
  const sent = String(count);
  const answer = await folder.keepTexts({ ...Object.fromEntries(changes), [COUNT_KEY]: sent }).catch(failed);
  if (answer.ok) {
    fits(CONFIRMED_KEY, sent);
    // The browser never retries the writes that failed while the disk refused them.
    if (texts && keepingTrouble.get() === "disk") fillStorage(texts);
  } else {
    for (const key of keys) uncopied.add(key);
    retry = setTimeout(copied, RETRY_MS);
  }
  tellTrouble(!answer.ok);
  return answer.ok;
}

/** Whether all that has been written so far outlasts the window, whatever becomes of the browser's storage. */
export function copied(): Promise<boolean> {
  if (uncopied.size > 0) {
    next ??= copying.then(copyChanges);
    copying = next;
  }
  return copying;
}

function storedTexts(): Map<string, string> {
  const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? "");
  const own = keys.filter((key) => key.startsWith("zuv") && key !== CACHE_KEY);
  return new Map(own.map((key) => [key, localStorage.getItem(key) ?? ""]));
}

/** Brings the storage and its copy in line; before anything of the storage is shown. */
export async function openStorage(dataFolder: DataFolder): Promise<void> {
  folder = dataFolder;
  const answer = await folder.keptTexts().catch(failed);
  if (!answer.ok) {
    copying = Promise.resolve(false);
    tellTrouble(true);
    return;
  }
  const copy = new Map(Object.entries(answer.data ?? {}));
  const here = storedTexts();
  const [countHere, countThere] = [here, copy].map((all) => Number(all.get(COUNT_KEY) ?? -1));
  const isPutBack = countThere >= 0 && countThere < Number(here.get(CONFIRMED_KEY) ?? -1);
  for (const all of [here, copy]) for (const key of [COUNT_KEY, CONFIRMED_KEY]) all.delete(key);
  count = Math.max(countHere, countThere, 0);
  if (countThere > countHere || isPutBack) {
    for (const key of here.keys()) localStorage.removeItem(key);
    fits(CONFIRMED_KEY, String(countThere));
    fillStorage(copy);
    texts = copy;
    tellTrouble(false);
    return;
  }
  texts = here;
  isShort = !fits(COUNT_KEY, String(count));
  tellTrouble(false);
  for (const key of new Set([...here.keys(), ...copy.keys()])) {
    if (here.get(key) !== copy.get(key)) uncopied.add(key);
  }
  void copied();
}
