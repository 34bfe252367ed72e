import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { checkUpdate, installerFor, installId, newer, type UpdateOptions } from "./check.ts";

const MAKER = "https://releases.example/download/";
/**
 * 64 hex digits in capitals; the expected result has them in small letters.
 */
const SHA = "AB".repeat(32);
/**
 * For win-x64 the second file is passed over, because its name holds a slash, and the third is
 * taken. Its size of 0 isn't positive, so the size is dropped and the file stays.
 */
const feed = {
  version: "2.0.0",
  date: "2026-01-05",
  notes: "Faster",
  minEa: "1.27",
  files: [
    { platform: "mac", arch: "arm64", name: "Zuvara.dmg", sha256: SHA, size: 5 },
    { platform: "win", arch: "x64", name: "../Zuvara.exe", sha256: SHA, size: 5 },
    { platform: "win", arch: "x64", name: "Zuvara Setup.exe", sha256: SHA, size: 0 },
  ],
};

let asked: string[];
let folder: string;

beforeEach(() => {
  setLang("id");
  asked = [];
  folder = freshFolder();
});

/** A web in which every address answers this, after leading to `reached`. */
const web = (content: unknown, { status = 200, reached = "" } = {}): UpdateOptions => ({
  current: "1.9.9",
  ping: { installId: "an id", platform: "win-x64" },
  maker: MAKER,
  // Months count from 0 here, so this is 6 January 2026.
  now: () => Date.UTC(2026, 0, 6),
  fetch: async (address) => {
    asked.push(String(address));
    const response = new Response(JSON.stringify(content), { status });
    // A Response made by hand has an empty, read-only `url`. It is defined over, because the check
    // looks there for where redirects ended.
    return Object.defineProperty(response, "url", { value: reached || String(address) });
  },
});

// Pieces are compared as numbers, so 1.10 is above 1.9. A missing piece counts as 0, and a beta
// equals its release, so 1.4.0-beta isn't newer than 1.4.0.
test.each([
  ["1.10", "1.9", true],
  ["2.0", "1.9.9", true],
  ["1.4.0", "1.4", false],
  ["1.4.0-beta", "1.4.0", false],
  ["1.4.1-beta", "1.4.0", true],
  ["1.8.5", "1.9", false],
])("%s is newer than %s: %s", (version, than, expected) => expect(newer(version, than)).toBe(expected));

test("a newer release is told with the installer for this computer", async () => {
  // The spaces around the address are part of the test: they are trimmed before it is judged.
  expect(await checkUpdate(" https://files.example/zuv/ ", web(feed))).toEqual({
    state: "available",
    current: "1.9.9",
    checkedAt: "2026-01-06T00:00:00.000Z",
    latest: "2.0.0",
    date: "2026-01-05",
    notes: "Faster",
    minEa: "1.27",
    location: "https://files.example/zuv/",
    file: { name: "Zuvara Setup.exe", sha256: SHA.toLowerCase() },
  });
  // The first two files hold none for win-x64: one is for a Mac, the other has the refused name.
  // Below, an object with numbered keys doesn't pass for a list.
  expect(installerFor(feed.files.slice(0, 2), "win-x64")).toBeUndefined();
  expect(installerFor({ 0: feed.files[0] }, "mac-arm64")).toBeUndefined();
  // 1.9.9-rc counts as 1.9.9, the running version, so there is nothing new. Notes that aren't text
  // are left out without spoiling the feed.
  expect(await checkUpdate("https://files.example/zuv.json", web({ version: "1.9.9-rc", notes: {} }))).toMatchObject({
    state: "none",
    location: "https://files.example/zuv.json",
    notes: undefined,
  });
});

test("only the maker's own feed learns which installation asks", async () => {
  const ours = await checkUpdate(MAKER, web(feed));
  expect(ours.location).toBe("https://releases.example/unduh/");
  await checkUpdate("https://files.example/download/", web(feed));
  // The second address has the same path on another host, and gets no query. The id's space shows
  // that values are encoded, here as a plus sign.
  expect(asked).toEqual([
    `${MAKER}latest.json?i=an+id&v=1.9.9&os=win-x64`,
    "https://files.example/download/latest.json",
  ]);
});

test("release information comes over https only, and every failure is told", async () => {
  // In order: plain http in capitals, a redirect to http, a server error, a version without
  // digits, a feed that is null, and a folder without a feed.
  const errors = [
    await checkUpdate("HTTP://files.example", web(feed)),
    await checkUpdate("https://files.example", web(feed, { reached: "http://files.example/latest.json" })),
    await checkUpdate("https://files.example", web(feed, { status: 503 })),
    await checkUpdate("https://files.example", web({ ...feed, version: "next" })),
    await checkUpdate("https://files.example", web(null)),
    await checkUpdate(folder, web(feed)),
  ];
  expect(errors.map(({ state, error }) => (state === "error" ? error : state))).toEqual([
    "alamat http:// tidak diterima, pakai https://",
    "alamat http:// tidak diterima, pakai https://",
    "HTTP 503",
    "latest.json tidak berisi versi yang valid",
    "latest.json tidak berisi versi yang valid",
    `latest.json tidak ditemukan di ${folder}`,
  ]);
  expect(await checkUpdate("  ", web(feed))).toMatchObject({ state: "off" });
  // Four requests for seven checks: the http address, the folder and the blank source don't reach
  // `fetch`.
  expect(asked).toHaveLength(4);
});

test("a local folder can publish releases too", async () => {
  writeFileSync(join(folder, "latest.json"), JSON.stringify(feed));
  for (const source of [folder, join(folder, "latest.json")]) {
    // The fake web would answer null, which ends as an error, so "available" proves that the feed
    // came from the disk. Folder and file lead to the same location.
    expect(await checkUpdate(source, web(null))).toMatchObject({ state: "available", location: folder });
  }
});

test("the id of an installation stays, and a damaged one is made anew", () => {
  const userData = join(folder, "new");
  // The folder "new" doesn't exist yet, so installId has to make it before it can keep the id.
  const id = installId(userData);
  expect(id).toMatch(/^[0-9a-f-]{36}$/);
  expect(readFileSync(join(userData, "install-id"), "utf8")).toBe(id);
  expect(installId(userData)).toBe(id);
  writeFileSync(join(userData, "install-id"), "damaged");
  expect(installId(userData)).not.toBe(id);
  // Where no file can be written, a check still has an id.
  mkdirSync(join(folder, "install-id"));
  // A folder stands where the file belongs, so both reading and writing fail.
  expect(installId(folder)).toMatch(/^[0-9a-f-]{36}$/);
});
