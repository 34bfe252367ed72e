/*
 * Joins the AI's side of the main process, run here in Node, to a chart page in a browser and
 * checks what both make of its operations. An operation enters through the app port, is pushed
 * into the page as a question, and the page's answer comes back through an exposed function to the
 * waiting caller. The test builds up AI changes one on another, lets the user change one of them,
 * and then undoes the AI's part, so the last checks rest on everything before. The page must be
 * loaded for good before the two sides are joined.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { begin, callerNamed } from "../../core/call/call.ts";
import { PAPER_RULES } from "../../core/risk/paper-account.ts";
import { createAiActions } from "../../main/ai/actions.ts";
import { AiActivity } from "../../main/ai/activity.ts";
import { UiSteps } from "../../main/ai/ui-steps.ts";
import { AskWindow } from "../../main/page/ask-window.ts";
import { schema } from "../../main/settings/schema.ts";
import { freshFolder } from "../fresh-folder.ts";
import { openDevPage } from "./dev-page.ts";

/** The main process's side of an AI's work, joined to a page. */
async function aiOn(page: Page) {
  const settings = schema.parse({});
  const nothing = () => undefined;
  const asking = new AskWindow({
    // Values travel as JSON inside the code string, so they must survive JSON. A page that can't
    // be reached is ignored here; the question then simply gets no answer from it.
    push: (name, ...values) => void page.evaluate(`push("${name}", ...${JSON.stringify(values)})`).catch(nothing),
    open: () => true,
  });
  asking.heard();
  // Has to exist before the next line, which sends the page's answers through it.
  await page.exposeFunction("reply", (id: number, json: string) => asking.reply(id, JSON.parse(json)));
  // The replacement lives in the loaded document and a reload would drop it, which is why the test
  // reloads before it calls aiOn. The void keeps the assigned function from becoming evaluate's
  // result.
  await page.evaluate("void (zuv.alertReply = (id, answer) => reply(id, JSON.stringify(answer)))");
  // Ports that do nothing stand in for the rest of the main process, and userData is a fresh
  // folder, so nothing is shared with another run.
  const { appPort, undoAi } = createAiActions({
    ...{ window: nothing, runtime: nothing, telegram: nothing, keepAwake: nothing, applySettings: nothing },
    ...{ showNote: nothing, log: nothing, now: Date.now, version: "1", userData: freshFolder(), asking },
    printPage: async () => new Uint8Array(),
    askUser: async () => {},
    lockedMs: () => 0,
    settings: () => settings,
    activity: new AiActivity(),
    rules: () => PAPER_RULES,
    steps: new UiSteps({ rules: () => PAPER_RULES, scheduledAt: () => 0, now: Date.now }),
  });
  // biome-ignore lint/suspicious/noExplicitAny: an answer is read as the test expects it
  const ai = (op: string, fields = {}): Promise<any> =>
    begin(callerNamed("terminal"), () => appPort({ op, ...fields }));
  return { ai, undoAi, asking };
}

/** The next screen takes longer to open than an operation waits for it. */
const SLOW_OPENING = `addEventListener("hashchange", (event) => {
  event.stopImmediatePropagation();
  setTimeout(() => dispatchEvent(new Event("hashchange")), 4500);
}, { once: true })`;

test("an AI arranges the chart; undo takes back its work and leaves the user's", async () => {
  const page = await openDevPage("ringkasan");
  // An init script takes effect at the next load, hence the reload. It runs before the page's own
  // scripts, so its listener is first and can hold back the first hash change for 4.5 seconds;
  // later ones pass at once.
  await page.addInitScript(SLOW_OPENING);
  await page.reload();
  // Loads the Market code ahead of time, so the wait is the delay set above and not that of a
  // first load.
  await page.evaluate('import("/app/market.tsx").then(() => {})');
  await page.locator(".overview").waitFor();
  const { ai, undoAi, asking } = await aiOn(page);
  // Reading the layout is refused away from the Market screen, whereas adding an indicator, next,
  // opens that screen itself and must outlast the slow opening.
  await expect(ai("layout_get")).rejects.toThrow("the user is not on the Market screen");

  // Loose input is accepted: the text "9" counts as the number 9, and "h4" comes back as "H4".
  const { added } = await ai("indicator_add", { type: "rsi", inputs: { n: "9" }, computed_on: "h4" });
  expect(added).toMatchObject({ name: "RSI 9", own_pane: true, computed_on: "H4", timeframes: "all" });
  await page.locator(".study-row", { hasText: "RSI 9" }).waitFor();
  // Each row is one faulty change and a part of the message it must get. For n, 2.5 fails as a
  // fraction and 9999 as above 500.
  for (const [fields, refusal] of [
    [{ inputs: { n: 2.5 } }, "n must be a whole number"],
    [{ inputs: { n: 9999 } }, "n must be between 1 and 500"],
    [{ inputs: { size: 3 } }, 'RSI has no input "size"'],
    [{ inputs: { src: 1 } }, "src must be one of close"],
    [{ computed_on: "H2" }, "computed_on must be one of M1"],
    [{}, "nothing to change"],
  ] as const) {
    await expect(ai("indicator_update", { id: added.id, ...fields })).rejects.toThrow(refusal);
  }
  await expect(ai("indicator_add", { type: "script:999" })).rejects.toThrow("script 999 not found");
  const script = await page.evaluate(
    `zuv.tool("save_chart_script", { name: "Mine", code: 'plot("c", close.map(() => input("Period", 14)))' }).then(({ data }) => data.id)`,
  );
  // The script's own default for Period is 14, so 21 in the answer shows that the given input was
  // used. It is the second indicator beside the RSI.
  expect(await ai("indicator_add", { type: `script:${script}`, inputs: { Period: 21 } })).toMatchObject({
    added: { name: "Mine", inputs: { Period: 21 } },
    on_chart: 2,
  });
  const drawn = page.locator(".study-row", { hasText: "Mine" });
  await expect.poll(() => drawn.textContent()).toMatch(/Mine\s*21/);
  await expect(ai("style_set", { kind: "line", palette: "pink" })).rejects.toThrow('unknown palette "pink"');
  expect(await ai("style_set", { palette: "biru-merah", background: "hangat" })).toMatchObject({ kind: "candles" });
  await ai("style_set", { kind: "area" });
  // Each slot names just what it sets: the first a timeframe, the second a symbol.
  await ai("layout_set", { slots: [{ timeframe: "D1" }, { symbol: "EURUSD" }] });
  await page.getByRole("group", { name: "Chart 2: EURUSD M5" }).locator("canvas").waitFor();
  expect((await ai("workspace_save", { name: " two " })).workspaces).toMatchObject([{ name: "two", charts: 2 }]);
  // " two " was stored as "two", so this save meets the same name and answers with the workspace
  // it replaces.
  expect(await ai("workspace_save", { name: "two" })).toMatchObject({ replaced: { slots: [{ tf: "D1" }, {}] } });
  expect((await ai("open_screen", { screen: "pasar", tab: "data" })).market).toMatchObject({
    timeframe: "D1",
    charts_side_by_side: 2,
    side_panel: { open: true, tab_id: "data" },
  });
  const rect = await page.locator(".mk-charts").boundingBox();
  expect(await asking.ask("chart", "screen", { op: "rect" })).toMatchObject({
    rect,
    symbol: expect.stringMatching(/^XAUUSD/),
  });

  // From here the user acts by hand: a palette of their own over the AI's, then the switch that
  // forbids the AI to change the chart.
  await page.getByRole("button", { name: "Chart settings" }).click();
  await page.getByLabel("Up and down colors").selectOption("ungu-oranye");
  await page.getByRole("tab", { name: "Canvas" }).click();
  await page.getByLabel("AI may change").uncheck();
  expect((await ai("ui_state")).dialog_open).toBe("Chart settings");
  await page.getByRole("button", { name: "Ok", exact: true }).click();
  await expect(ai("indicator_remove", { id: "all" })).rejects.toThrow("the user switched off chart control by AI");

  expect((await undoAi()).chart).toBe(true);
  // Undo works although the AI is switched off. The kind goes from area back to candles and the
  // background back to tema, but the palette stays ungu-oranye, as the user chose it after the
  // AI's biru-merah.
  expect(await ai("style_get")).toMatchObject({ kind: "candles", palette: "ungu-oranye", background: "tema" });
  expect((await ai("layout_get")).slots).toEqual([{ chart: 1, symbol: "XAUUSD", timeframe: "H1", active: true }]);
  expect((await ai("indicators")).on_chart).toEqual([]);
});
