/*
 * Tests loading and saving of settings.json on a real folder, along with the `simulation` mark
 * beside it and the step from settings to the runtime's configuration. Most tests write a file by
 * hand, load or save through the module, then read the disk again, because what is left there
 * matters as much as what is returned.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { TEAM_DEFAULT } from "../../shared/settings.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { toAppConfig } from "./app-config.ts";
import { loadSettings, saveAiProvider, saveSettings } from "./file.ts";
import { AI_PROVIDER_DEFAULT, type AppSettings, languageFor } from "./schema.ts";

let userData: string;
let file: string;

beforeEach(() => {
  // The messages expected below are the Indonesian ones.
  setLang("id");
  userData = freshFolder();
  file = join(userData, "settings.json");
});

/**
 * Reads the disk past the loader, so no default or held mode can hide what was really written.
 */
const stored = () => JSON.parse(readFileSync(file, "utf8")) as AppSettings;

test("a first start writes every setting; a lacking key is added, one lacking inside a record only in memory", () => {
  const { settings } = loadSettings(userData);
  expect(stored()).toEqual(settings);
  expect(Object.keys(stored()).slice(0, 3)).toEqual(["bridgePort", "bridgeTimeoutMs", "magicNumber"]);
  expect(Object.keys(stored().aiUiPermissions).at(-1)).toBe("stepsPerMinute");
  expect(settings).toMatchObject({ dryRun: true, chatModel: "claude-sonnet-5-5", team: TEAM_DEFAULT });
  expect(settings.onboardingDone).toBe(false);

  const { trayShowPl: _, ...older } = settings;
  // Three things at once: a byte order mark must not break the parse, the unknown `gone` is
  // dropped, and the lacking `trayShowPl` is filled in and written back.
  writeFileSync(file, `\uFEFF${JSON.stringify({ ...older, theme: "dark", gone: 1 })}`);
  expect(loadSettings(userData).settings).toEqual({ ...settings, theme: "dark" });
  expect(stored()).toEqual({ ...settings, theme: "dark" });

  const { stepsPerMinute: _steps, ...permissions } = settings.aiUiPermissions;
  const short = JSON.stringify({ ...settings, aiUiPermissions: permissions });
  writeFileSync(file, short);
  expect(loadSettings(userData).settings.aiUiPermissions.stepsPerMinute).toBe(0);
  // The loader compares top-level keys when it decides whether to rewrite. `aiUiPermissions` is
  // there, so the file stays as it was, byte for byte.
  expect(readFileSync(file, "utf8")).toBe(short);
});

test("a start that has lost its file leaves out the first steps, and goes on in the window's language", () => {
  for (const language of ["id", "en"] as const) {
    // `force` lets the first round pass, where there is no file yet; the second removes what the
    // first one wrote.
    rmSync(file, { force: true });
    expect(loadSettings(userData, true, language).settings).toMatchObject({ onboardingDone: true, language });
  }
});

test("settings from a copy bring no LIVE into a folder that is in simulation; an older version's and the user's own do", () => {
  // This folder has no mark yet, so LIVE is taken at its word, as it must be for a file from
  // before the mark.
  writeFileSync(file, JSON.stringify({ dryRun: false }));
  const live = loadSettings(userData);
  expect(live).toMatchObject({ settings: { dryRun: false }, liveHeld: false });
  const copy = readFileSync(file);

  // Saving simulation creates the mark. Putting the old LIVE file back leaves the mark alone, and
  // the two then disagree: the mark wins, and the loader corrects the file.
  saveSettings(file, live.settings, { dryRun: true });
  writeFileSync(file, copy);
  const held = loadSettings(userData);
  expect(held).toMatchObject({ settings: { dryRun: true }, liveHeld: true });
  expect(stored().dryRun).toBe(true);

  // Through a save the user's own change to LIVE is written first, and then the mark is removed.
  saveSettings(file, held.settings, { dryRun: false });
  expect(loadSettings(userData)).toMatchObject({ settings: { dryRun: false }, liveHeld: false });
});

test("a change to LIVE that can't be saved leaves the folder in simulation", () => {
  writeFileSync(file, JSON.stringify({ dryRun: false }));
  const { settings } = loadSettings(userData);
  // Only the mark has room on the disk.
  mkdirSync(`${file}.tmp`);
  // Here the mark is made before the file is replaced, so the mark stays although the save fails.
  expect(() => saveSettings(file, settings, { dryRun: true })).toThrow();
  // In this direction the mark would go last, so the failed write leaves it in place. The file
  // still says LIVE, yet the next load answers with simulation.
  expect(() => saveSettings(file, { ...settings, dryRun: true }, { dryRun: false })).toThrow();
  rmdirSync(`${file}.tmp`);
  expect(loadSettings(userData).settings.dryRun).toBe(true);
});

test("a first start speaks the computer's language, where it can", () => {
  // The language part decides and not the region: "en-ID" gives English, and so does a language
  // without a translation, such as "jv-ID".
  expect(["id-ID", "id", "en-ID", "jv-ID", "de"].map(languageFor)).toEqual(["id", "id", "en", "en", "en"]);
});

// Text that isn't JSON and JSON that doesn't fit the schema give different messages. Several
// issues are joined by semicolons, each with its dotted path, as in `team.challenger`.
test.each([
  ["", /^settings\.json tidak bisa dibaca \(.+\): .+settings\.json$/],
  ['{ "theme": "dark", }', /^settings\.json tidak bisa dibaca/],
  ["null", /^settings\.json tidak valid: /],
  ["[]", /^settings\.json tidak valid: /],
  [
    '{ "bridgePort": 80, "team": { "mode": "auto" } }',
    /^settings\.json tidak valid: bridgePort: .+; team\.challenger: /,
  ],
  ['{ "floatLevels": [0.3, 0.3, 0.6] }', /^settings\.json tidak valid: floatLevels: floatLevels must rise$/],
])("a broken file says what is wrong and stays as it is: %s", (content, message) => {
  writeFileSync(file, content);
  expect(() => loadSettings(userData)).toThrow(message);
  // Loading throws before it writes anything, so the owner can still mend the content.
  expect(readFileSync(file, "utf8")).toBe(content);
});

test("a save changes what the patch names, whole or not at all", () => {
  const { settings } = loadSettings(userData);
  // An undefined value counts as not named: it is filtered out before the merge and can't wipe the
  // current limit.
  const dark = saveSettings(file, settings, { theme: "dark", beastLimit: undefined });
  expect(dark).toEqual({ settings: { ...settings, theme: "dark" }, restartRequired: false });
  expect(stored()).toEqual(dark.settings);
  expect(saveSettings(file, settings, { reportsDir: "" }).restartRequired).toBe(false);
  expect(saveSettings(file, settings, { usdIdrRate: 16_000 }).restartRequired).toBe(false);
  // Of the settings changed here, the reports folder alone is read at the start; the rate is
  // followed while running.
  expect(saveSettings(file, settings, { reportsDir: userData }).restartRequired).toBe(true);

  const before = readFileSync(file, "utf8");
  const { sendAccounts: _, ...team } = TEAM_DEFAULT;
  // The first patch pairs a good theme with a bad port, and the theme must not slip through.
  // Others name keys that have their own save functions, values out of range, or a record that
  // lacks a field, since records are replaced whole.
  for (const bad of [
    { theme: "dark", bridgePort: 9091 },
    { aiProvider: AI_PROVIDER_DEFAULT },
    { activeAccount: "a:1" },
    { trayShowPl: true },
    { nothing: 1 },
    { priceRefreshMs: 750 },
    { usdIdrRate: 1_000_001 },
    { usdIdrRate: Number.NaN },
    { aiUiControl: { terminal: "off" } },
    { team },
    null,
  ]) {
    expect(() => saveSettings(file, settings, bad), JSON.stringify(bad)).toThrow();
  }
  expect(readFileSync(file, "utf8")).toBe(before);
  // No temporary file is left behind. The mark is there because a first start is in simulation.
  expect(readdirSync(userData)).toEqual(["settings.json", "simulation"]);
});

test("a key goes to services over https or on this computer only", () => {
  const { settings } = loadSettings(userData);
  const custom = {
    ...AI_PROVIDER_DEFAULT,
    kind: "custom",
    baseURL: "https://ai.example:8443/v1",
    model: "a/b:c",
  } as const;
  // This path skips the window's schema, but the full schema is still checked before the write.
  expect(saveAiProvider(file, settings, custom).aiProvider).toEqual(custom);
  const local = { ...custom, baseURL: "http://localhost:1234" };
  expect(saveAiProvider(file, settings, local).aiProvider).toEqual(local);
  expect(() => saveAiProvider(file, settings, { ...custom, model: "" })).toThrow("custom needs url and model");
  // Plain http to another host, a host name that merely begins with localhost, a key inside the
  // address, and a query are all refused.
  for (const baseURL of [
    "http://ai.example",
    "http://localhost.ai.example",
    "https://key@ai.example",
    "https://a?b=c",
  ]) {
    expect(() => saveAiProvider(file, settings, { ...custom, baseURL }), baseURL).toThrow("bad url");
  }
});

test("the runtime's configuration; the first risk limits are written once", () => {
  const { settings } = loadSettings(userData);
  const folders = { userData, documents: join(userData, "docs") };
  const config = toAppConfig({ ...settings, orderMagicMode: "static", orderMagicValue: 7 }, folders);
  expect(config).toMatchObject({
    bridge: { host: "127.0.0.1", port: 9090, requestTimeoutMs: 5000 },
    orderMagic: { mode: "static", value: 7 },
    reportsDir: join(userData, "docs", "Zuvara", "reports"),
  });
  expect(existsSync(config.riskFile)).toBe(true);
  // Content that isn't even valid limits shows that the second call below leaves an existing file
  // alone.
  writeFileSync(config.riskFile, "the user's own");
  expect(toAppConfig({ ...settings, reportsDir: "/elsewhere" }, folders).reportsDir).toBe("/elsewhere");
  expect(readFileSync(config.riskFile, "utf8")).toBe("the user's own");
});
