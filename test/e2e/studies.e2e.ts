import { readdirSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { openConnected } from "./opened.ts";

declare const zuv: WindowApi;

async function openMarket(): Promise<Page> {
  const { page } = await openConnected({ onboardingDone: true });
  await page.evaluate('location.hash = "/pasar"');
  await page.locator(".chart-legends").waitFor({ state: "attached" });
  return page;
}

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const openCatalogue = (page: Page) => button(page, /^Indikator(,|$)/).click();
const legend = (page: Page) => page.locator(".study-row-name").allTextContents();

async function openSettings(page: Page, name: string): Promise<void> {
  await button(page, `Pengaturan ${name}`).focus();
  await page.keyboard.press("Enter");
}

test("a stranger finds a study, sees it, styles it, puts a 4-hour average on the chart, and undoes all of it", async () => {
  const page = await openMarket();
  await openCatalogue(page);
  const search = page.getByLabel("Cari indikator");
  for (const word of ["bollinger", "bb", "pita"]) {
    await search.fill(word);
    expect(await page.getByRole("option", { selected: true }).textContent()).toContain("Bollinger Bands");
  }
  await page.getByRole("img", { name: "Contoh BB pada chart yang sedang terbuka" }).waitFor();
  await search.press("Enter");
  await search.fill("ma");
  await search.press("Enter");
  await page.keyboard.press("Escape");
  await expect.poll(() => legend(page)).toEqual(["BB 20 2", "MA 20"]);

  await openSettings(page, "BB 20 2");
  await page.getByRole("tab", { name: "Gaya" }).click();
  await page.getByRole("radiogroup", { name: "Warna Atas" }).getByLabel("Warna 4").check();
  await button(page, "Selesai").click();
  const green = page.locator('.study-row-value[title="Atas"] > i[style*="--draw-3"]');
  expect(await green.count()).toBe(1);

  await openSettings(page, "MA 20");
  await page.getByRole("dialog").getByLabel("Timeframe").selectOption("H4");
  await button(page, "Selesai").click();
  await expect
    .poll(() => page.locator(".study-row", { hasText: "MA 20 (H4)" }).getByTitle("MA").textContent())
    .toMatch(/\d/);

  for (let step = 0; step < 2; step++) await page.keyboard.press("Control+z");
  await expect.poll(() => legend(page)).toEqual(["BB 20 2", "MA 20"]);
  await expect.poll(() => green.count()).toBe(0);
  for (let step = 0; step < 2; step++) await page.keyboard.press("Control+z");
  await expect.poll(() => legend(page)).toEqual([]);
});

test("a script that was saved from outside runs on the chart, tells how it went, and is stopped when it never ends", async () => {
  const page = await openMarket();
  const save = (script: object) => page.evaluate((args) => zuv.tool("save_chart_script", { ...args }), script);
  const status = () =>
    page.evaluate<string | null>('zuv.tool("list_chart_scripts", {}).then(({ data }) => data.scripts[0].status)');

  await save({ name: "Jarak", code: 'pane();\nplot("Tetap", close.map(() => input("Angka", 42)));' });
  await openCatalogue(page);
  await page.getByLabel("Cari indikator").fill("jarak");
  await button(page, "Pasang Jarak").click();
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByTitle("Tetap").textContent()).toBe("42,00");
  await expect.poll(status).toBe("ok");

  await openSettings(page, "Jarak");
  await page.getByRole("textbox", { name: "Angka" }).fill("7,5");
  await button(page, "Selesai").click();
  await expect.poll(() => page.getByTitle("Tetap").textContent()).toBe("7,50");

  await save({ id: 1, code: "while (true) {}" });
  await expect.poll(status).toContain("lebih dari 1 detik lalu dihentikan");
  await page.getByRole("alert").filter({ hasText: "Periksa perulangan yang tidak selesai." }).waitFor();

  await page.evaluate(() => zuv.tool("delete_chart_script", { id: 1 }));
  await expect.poll(() => legend(page)).toEqual([]);
});

const NO_IMPORT = /^Baris 1: import tidak tersedia/;
const tell = (expression: string) => `throw new Error("=" + (${expression}));`;
const atTopLevel = (code: string) => `}; ${code}; { `;

/** What a script tries, and what the editor says to it. */
const ATTEMPTS: [code: string, said: RegExp][] = [
  ["plot('a', close);\n\nlet = ;", /^Baris 3: SyntaxError/],
  ["\nnothing.here", /^Baris 2: nothing is not defined/],
  ["for (let i = 0; i < 13; i++)\n  plot('', close);", /^Baris 2: paling banyak 12 plot per script/],
  ["const importance = { import: 1 }", NO_IMPORT],
  ["const o = {}, importance = o.import;", /^Berjalan baik/],
  ['[...import("https://example.com/")]', NO_IMPORT],
  // All that the thread's scope and what it inherits from still hold, beside the language's own.
  [
    `const found = [];
    for (let level = globalThis; level !== Object.prototype; level = Object.getPrototypeOf(level))
      for (const key of Reflect.ownKeys(level)) if (Object(level[key]) === level[key]) found.push(String(key));
    const own = /^(\\w*Array|\\w*Error|(Weak)?(Map|Set)|(de|en)codeURI\\w*|(is|parse)[A-Z]\\w+|Object|Boolean|Number|BigInt|String|Symbol|Date|RegExp|Math|JSON|Intl|Reflect|Proxy|Promise|Iterator|ArrayBuffer|DataView)$/;
    ${tell("found.filter((name) => !own.test(name)).sort()")}`,
    /=__script,globalThis$/,
  ],
  [
    tell(
      "[sma, async () => {}, function* () {}, async function* () {}, class {}, Object, Math.max].map((f) => typeof f.constructor).join('')",
    ),
    /=(undefined){7}$/,
  ],
  ["Error.prepareStackTrace = (_, frames) => frames;", /^Baris 1: Cannot assign to read only property/],
  // Out of the function and of strict mode, and up the callers.
  [
    atTopLevel(`__script = function me() { ${tell("[typeof this?.fetch, typeof importScripts, me.caller]")} }`),
    /=undefined,undefined,$/,
  ],
  [atTopLevel(`(function me() { ${tell("me.caller")} })()`), /=null$/],
  // Bending the worker's own code, to draw more than is allowed.
  [
    "const push = Array.prototype.push; Array.prototype.push = function (x) { for (let i = 0; i < 99; i++) push.call(this, x); }; level(1);",
    /^Script mengirim hasil yang tidak dikenal/,
  ],
];

test("a script reaches nothing outside its thread, and its errors carry their line", async () => {
  const page = await openMarket();
  await openCatalogue(page);
  await button(page, "Tulis script baru").click();
  const said = page.getByRole("dialog").getByRole("status");
  for (const [code, expected] of ATTEMPTS) {
    await page.getByLabel("Kode script").fill(code);
    await button(page, "Coba jalankan").click();
    await expect.poll(() => said.textContent(), { message: code }).toMatch(expected);
  }

  // Had a script kept all of the browser, the thread's own policy would still hold. This one was never sealed.
  const file = readdirSync("dist/window/assets").find((name) => name.startsWith("script.sealed-"));
  const started = page.waitForEvent("worker");
  await page.evaluate(`void (window.kept = new Worker("/assets/${file}"))`);
  const reached = await (await started).evaluate(`(async () => {
    const tries = {
      fetch: () => fetch("/index.html"),
      importScripts: () => importScripts("/assets/${file}"),
      import: () => import("/assets/${file}"),
      data: () => import("data:text/javascript,1"),
      worker: () => new Promise((done, fail) => {
        const inner = new Worker(URL.createObjectURL(new Blob(["postMessage(1)"], { type: "text/javascript" })));
        Object.assign(inner, { onmessage: done, onerror: fail });
      }),
      blob: () => importScripts(URL.createObjectURL(new Blob(["1"], { type: "text/javascript" }))),
    };
    const ends = await Promise.allSettled(Object.values(tries).map(async (attempt) => attempt()));
    return Object.keys(tries).filter((_, i) => ends[i].status === "fulfilled");
  })()`);
  expect(reached).toEqual(["blob"]);
});

test("the catalogue returns at the script that was just saved", async () => {
  const page = await openMarket();
  await openCatalogue(page);
  for (const name of ["Pertama", "Kedua"]) {
    await button(page, "Tulis script baru").click();
    await page.getByLabel("Nama").fill(name);
    await button(page, "Simpan").click();
    await page.getByRole("option", { selected: true, name }).waitFor();
  }
  await button(page, "Pasang di chart").click();
  await page.keyboard.press("Escape");
  await expect.poll(() => legend(page)).toEqual(["Kedua"]);
});

test("the editor cuts no code, indents lines, and writes over an AI's version only when told so twice", async () => {
  const page = await openMarket();
  await page.evaluate(() => zuv.tool("save_chart_script", { name: "Tren", code: "pane();" }));
  await openCatalogue(page);
  await page.getByRole("button", { name: /^Script saya/ }).click();
  const edit = async () => {
    await page.getByRole("option", { name: "Tren" }).click();
    await button(page, "Ubah").click();
  };
  const code = page.getByLabel("Kode script");
  const aiSaves = (code: string) => page.evaluate((code) => zuv.tool("save_chart_script", { id: 1, code }), code);
  const stored = () =>
    page.evaluate<string>('zuv.tool("list_chart_scripts", {}).then(({ data }) => data.scripts[0].code)');

  await edit();
  await code.fill(`pane();${" ".repeat(20_000)}plot("end", close);`);
  await button(page, "Simpan").click();
  await page.getByText("Kode script paling banyak 20000 karakter.").waitFor();
  await code.fill("pane();\nplot('a', close);");
  await code.press("Control+a");
  await code.press("Tab");
  expect(await code.inputValue()).toBe("  pane();\n  plot('a', close);");
  await aiSaves("plot('ai', close);");
  await page.keyboard.press("Escape");
  await edit();
  expect(await code.inputValue()).toContain("plot('a', close);");
  await button(page, "Simpan").click();
  await page.getByText("Script ini sudah diubah di tempat lain").waitFor();
  expect(await stored()).toBe("plot('ai', close);");
  await button(page, "Simpan").click();
  await code.waitFor({ state: "detached" });
  expect(await stored()).toContain("plot('a', close);");
});
