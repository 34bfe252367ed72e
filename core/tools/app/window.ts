/*
 * Reads the window's state and settings, takes pictures, changes display settings, opens screens
 * and saves the report as a PDF. Most tools are a single request through askApp. The two
 * screenshot tools share picture, which separates the image from the facts about it. Only the
 * chart picture has steps in a fixed order: the app must be there and the symbol known before the
 * window is asked to do anything.
 */
import { z } from "zod";
import { THEMES } from "../../../shared/settings.ts";
import type { Runtime } from "../../runtime.ts";
import { Pictured } from "../result.ts";
import { ownName, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { asId, askApp, asTimeframe, CHANGES_WINDOW, LOOKS, requireApp } from "./ask-app.ts";

/**
 * Only png is required, and it must be a text; other keys are kept, so new facts from the window
 * reach the answer without a change here.
 */
const screenshotSchema = z.looseObject({ png: z.string() });

/**
 * For a chart, move holds the symbol and timeframe to go to first. The default {} adds nothing to
 * the request, which is how a picture of the whole window is asked for.
 */
async function picture(rt: Runtime, target: "chart" | "window", move = {}) {
  // Taking png out of the answer keeps the image data from appearing a second time among the
  // facts: { png, path } gives facts with the path alone. An answer without a png throws here, so
  // no Pictured is made without its image.
  const { png, ...facts } = screenshotSchema.parse(await askApp(rt, { op: "screenshot", target, ...move }));
  return new Pictured(facts, png);
}

/** The window as a whole: what it shows, pictures of it, its settings and its screens. */
export const windowTools = [
  defineTool({
    name: "get_ui_state",
    title: "What the app window shows",
    description:
      "The state of the Zuvara window now: the open screen; on the Market screen the symbol, timeframe, visible range, side-panel tab, the charts side by side and whether the Terminal or the chart-only view is open; an open dialog; theme; language; LIVE or DRY_RUN mode. Read only. Use it before telling the user where to look or before changing the view.",
    ...LOOKS,
    run: (_, rt) => askApp(rt, { op: "ui_state" }),
  }),

  defineTool({
    name: "get_chart_screenshot",
    title: "Picture of the chart",
    description:
      "A PNG of the chart as the user sees it, with candles, indicators, positions and every drawing, so that you can check your own drawings. Without arguments it captures the chart as it is. With symbol and/or timeframe it first moves the chart there (like set_chart_view; refused when the user switched chart control off). The answer has the picture and the path of the saved file. The window must be open and not minimized.",
    ...LOOKS,
    input: { symbol: symbolText.optional(), timeframe: z.string().optional().describe("e.g. D1, H4, H1, M15") },
    async run(input, rt) {
      // Called only for its error; the hook it returns is not used. askApp makes the same check,
      // but later: without this line, a server with no app would look up the symbol first and
      // could fail over that instead.
      requireApp(rt);
      // From here on this result is used and not input.symbol, so the broker check and the request
      // to the window are about the same name.
      const symbol = await ownName(rt, input.symbol);
      // A symbol that the terminal doesn't know fails here, before the chart is touched.
      if (symbol) await rt.account().broker.getSymbolInfo(symbol);
      // With no arguments both fields are undefined and the chart is captured as it stands. With
      // only the timeframe "h4", the request has "H4" and no symbol, and the broker was not asked.
      return picture(rt, "chart", { symbol, timeframe: asTimeframe(input.timeframe) });
    },
  }),

  defineTool({
    name: "get_window_screenshot",
    title: "Picture of the whole app window",
    description:
      "A PNG of the whole Zuvara window as it is now (any screen), for when the chart alone is not enough: side panel, positions, dialogs. Read only; nothing is moved. The window must be open and not minimized. Account numbers the user chose to hide stay hidden.",
    ...LOOKS,
    run: (_, rt) => picture(rt, "window"),
  }),

  defineTool({
    name: "get_settings",
    title: "The app's settings",
    description:
      "The settings in force: theme, language, price refresh, sounds and notifications, LIVE or DRY_RUN mode, who sends the AI's orders, the one-click and instant-close switches, the magic number mode and the default risk limits. Read only. No tokens or keys are in it.",
    ...LOOKS,
    run: (_, rt) => askApp(rt, { op: "settings_get" }),
  }),

  defineTool({
    name: "update_settings",
    title: "Change how the app looks and sounds",
    description:
      "Changes display settings only: theme, language (the window reloads), how often prices refresh, the close sound, desktop notifications. The execution mode, the risk limits, who sends orders, one-click and instant close cannot be changed by any tool: tell the user where to change them (Settings) instead. Change a setting only when the user asked for it. Switching notifications off always asks the user in the app first.",
    ...CHANGES_WINDOW,
    repeatable: true,
    input: {
      theme: z.enum(THEMES).optional(),
      language: z.enum(["id", "en"]).optional(),
      price_refresh_ms: z.literal([1000, 500, 250, 0]).optional().describe("0 = every tick"),
      close_sound: z.boolean().optional(),
      notifications: z.boolean().optional(),
    },
    // The settings are nested under patch and not spread beside op as in other tools. False and 0
    // are real values in it: { price_refresh_ms: 0 } asks for every tick and must not be dropped
    // as empty. A field added to the input above becomes changeable by the AI, so the execution
    // mode and risk limits have to stay out of it.
    run: (patch, rt) => askApp(rt, { op: "settings_set", patch }),
  }),

  defineTool({
    name: "open_screen",
    title: "Open a screen of the app",
    description:
      "Opens a screen of the app. The screens are ringkasan (dashboard), pasar (Market, the chart), kalender, order, alert, otomasi (what the app does on its own: running AI job, scheduled tasks, conditional orders, trade plans), jurnal, report, analytic, pengaturan (settings), bantuan and semua-akun. With pasar, tab picks the side-panel tab (posisi, analisis, berita, gambar, data, alert, watchlist); with pengaturan, tab picks the category (akun, order, tampil, notif, ai, lapor, app). Use it to show the user what you are talking about, not to wander around.",
    ...CHANGES_WINDOW,
    repeatable: true,
    input: { screen: z.string().min(1), tab: z.string().optional() },
    // Both names are put in small letters, so " Pasar " opens "pasar", and a missing tab stays
    // undefined. Whether the tab belongs to the screen is not checked here.
    run: ({ screen, tab }, rt) => askApp(rt, { op: "open_screen", screen: asId(screen), tab: asId(tab) }),
  }),

  defineTool({
    name: "export_report",
    title: "Save the Analytic screen as a PDF",
    description:
      "Opens the Analytic screen in the app window and saves it as a PDF in the ZUV reports folder, with no save dialog; answers the file's path. The PDF shows the period chosen on that screen (find_ui and ui_select change it first). For the AI's own HTML reports use the render_* tools instead.",
    ...CHANGES_WINDOW,
    permission: "export",
    input: { label: z.string().max(40).optional().describe("A word for the file name, e.g. the period") },
    // The "export" permission above stands after the spread of CHANGES_WINDOW and so replaces its
    // "none". With the two in the other order, the tool would lose that permission.
    run: (input, rt) => askApp(rt, { op: "export_pdf", ...input }),
  }),
];
