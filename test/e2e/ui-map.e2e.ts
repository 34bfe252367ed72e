/*
 * Puts small pieces of HTML into a bench page and checks what the UI map tells an AI about them:
 * roles, names, zones, what is in sight, and refs. The stages share one page and their order
 * matters: refs are numbered on from screen to screen, and the generation is 2 after the account
 * changes and 3 once a dialog is up. The helpers send source text to the page, where root and
 * bench live.
 */
import { expect, test } from "vitest";
import type { UiMapAnswer } from "../../shared/ui-control.ts";
import { withBenchPage } from "../bench-page.ts";

const buttons = (count: number, name: string) => `<button>${name}</button>`.repeat(count);

/**
 * Each element is a case of its own. Inside deny an allow changes nothing, while inside confirm
 * the element's own allow counts. The three "no" buttons and the one behind the closed fold must
 * not be listed at all.
 */
const ZONES = `
  <div data-ai="deny"><button data-ai="allow">in deny</button><label>Token <textarea>secret</textarea></label></div>
  <div data-ai="allow" data-ai-area="chart" data-ai-region="chart-toolbar">
    <button id="plain" aria-pressed="false"><b>plain</b></button>
    <button id="pdf" data-export title="by its tip"><svg width="9" height="9"></svg></button>
    <p data-ai="confirm" data-ai-kind="alert">
      <label for="price">Price</label><input id="price" type="number" value="5" disabled>
      <select data-ai="allow" aria-label="own mark"><option>one<option selected>two</select>
    </p>
    <input type="password" aria-label="Password" value="secret"><a href="https://example.com">Password help</a>
    <details><summary>folded</summary><button>behind the fold</button></details>
    <button hidden>no</button><p inert><button>no</button></p><p data-ai-overlay><button>no</button></p>
  </div>
  <button data-ai="claude">unmarked</button>`;

/**
 * The 500px paragraph pushes the first Watchlist button out of its 60px box. The popover stands in
 * the same box, but once shown it is in the browser's top layer and is not clipped.
 */
const LONG_LIST = `<main id="content" data-ai="allow">${buttons(39, "x")}<h2>Watchlist</h2>
  <div style="height: 60px; overflow: auto">
    <p style="height: 500px"></p><button>Watchlist</button>
    <div popover="manual" id="menu"><button>Watchlist baru</button></div>
  </div></main>`;

test("the map tells zones, names and what is in sight, and a ref holds only for its screen", () =>
  withBenchPage("ui-map.ts", async (page) => {
    const show = (html: string) => page.evaluate(`root.innerHTML = ${JSON.stringify(html)}`);
    const tree = (request = {}) => page.evaluate<UiMapAnswer>(`bench.uiTree(${JSON.stringify(request)})`);
    const find = (query: string) => page.evaluate<UiMapAnswer>(`bench.uiFind(${JSON.stringify({ query })})`);
    const resolve = (ref: string) => page.evaluate(`bench.resolveRef("${ref}").id`);

    await show(ZONES);
    const region = "chart-toolbar";
    // An entry without a zone may be used freely. The password field and the outside link keep
    // their places but lose their names, and the text in the Token field is not passed on as a
    // value.
    expect((await tree()).elements).toEqual([
      { ref: "e1", role: "button", name: "in deny", zone: "deny" },
      { ref: "e2", role: "textbox", name: "Token", zone: "deny" },
      { ref: "e3", role: "button", name: "plain", state: { pressed: false }, region },
      { ref: "e4", role: "button", name: "by its tip", region },
      {
        ...{ ref: "e5", role: "spinbutton", name: "Price", state: { disabled: true, value: "5" } },
        ...{ zone: "confirm", kind: "alert", region },
      },
      { ref: "e6", role: "combobox", name: "own mark", state: { value: "two" }, region },
      { ref: "e7", role: "textbox", name: "", zone: "deny", region },
      { ref: "e8", role: "link", name: "", zone: "deny", region },
      { ref: "e9", role: "button", name: "folded", region },
      { ref: "e10", role: "button", name: "unmarked", zone: "deny" },
    ]);
    // By the user's permissions: of what is done at once, nobody is told that they would be asked.
    const zoneOf = async (perms: object) =>
      (await tree({ perms })).elements.flatMap(({ name, zone }) =>
        name === "plain" || name === "Price" ? [zone] : [],
      );
    // "plain" is a chart action and "Price" an alert. With auto, Price's own confirm mark turns
    // into acts_at_once and plain still has no zone; ask puts both on confirm, and never puts both
    // on deny.
    expect(await zoneOf({ chart: "auto", alert: "auto" })).toEqual([undefined, "acts_at_once"]);
    expect(await zoneOf({ chart: "ask", alert: "ask" })).toEqual(["confirm", "confirm"]);
    expect(await zoneOf({ chart: "never", alert: "never" })).toEqual(["deny", "deny"]);
    // Elements with an id are globals of the page, which is how plain, pdf and price are reached.
    // The nearer mark decides: data-export and the alert kind both win over the chart area around
    // them.
    expect(await page.evaluate("[plain, pdf, price].map((one) => bench.actionKindOf(one))")).toEqual([
      "chart",
      "export",
      "alert",
    ]);
    // "claude" is not a zone, so the audit counts the last button as unmarked, and the map above
    // denies it.
    expect(await page.evaluate("bench.uiAudit().filter((one) => !one.marked).map((one) => one.path)")).toEqual([
      "div#root > button",
    ]);
    // Two elements are labelled with this word, but their names are withheld, so a search must not
    // reveal them either.
    expect(await find("password")).toMatchObject({ found: 0, hint: expect.stringContaining("Nothing on this screen") });
    await expect(find(" ")).rejects.toThrow("give the text to look for");
    await expect(tree({ region: "chat" })).rejects.toThrow("the regions here are chart-toolbar");

    expect(await resolve("e3")).toBe("plain");
    await page.evaluate("plain.remove()");
    await expect(resolve("e3")).rejects.toThrow('"e3" is no longer on screen');
    await expect(resolve("terminal")).rejects.toThrow("the Terminal panel is not open");
    // The button behind e4 is still there. The change of account alone makes its ref void, so that
    // a click planned for one account can't land in another.
    await page.evaluate("bench.noteActiveAccount('other')");
    await expect(resolve("e4")).rejects.toThrow("now generation 2");

    // While the dialog is open only its button is listed. It is denied and nameless although the
    // dialog is marked allow, so an AI can't answer the question for its user.
    await show(`${ZONES}<div role="alertdialog" data-ai="allow"><h2>Sure?</h2><button>Yes</button></div>`);
    expect(await tree()).toMatchObject({
      ...{ screen: "ringkasan", dialog: "Sure?", generation: 3 },
      elements: [{ ref: "e11", name: "", zone: "deny", region: "dialog" }],
    });

    await show(LONG_LIST);
    await page.evaluate("menu.showPopover()");
    // The 39 buttons and the one in the popover make the 40 of the hint, and the button scrolled
    // away is counted apart. A limit of 5 still yields 10 elements.
    expect(await tree({ limit: 5 })).toMatchObject({
      ...{ count: 10, truncated: true, scrolled_out_of_view: 1, regions: ["content"] },
      hint: "40 elements; narrow it with region or find_ui",
    });
    // Case doesn't matter, and headings and scrolled-away elements are found too. The order goes
    // by match, not by place: the button comes before the heading that stands above it, and the
    // longer name comes last.
    expect((await find("WATCHLIST")).elements.map(({ role, name, offscreen }) => [role, name, offscreen])).toEqual([
      ["button", "Watchlist", true],
      ["heading", "Watchlist", undefined],
      ["button", "Watchlist baru", undefined],
    ]);

    // The first button merely quotes the words, and data-ai-echo keeps such a text from passing
    // for the real control.
    await show(`<div data-ai="allow"><button data-ai-echo>Looks for “Close all”</button><button>Screen</button></div>`);
    expect(await find("close all")).toMatchObject({ found: 0 });
    // The button exists behind the modal dialog. The hint has to say that it was not searched, or
    // "not found" would read as "not there".
    await show(`<button>Close all</button><div role="dialog" aria-modal="true" aria-label="Order slip">x</div>`);
    expect((await find("close all")).hint).toContain('Only the open dialog "Order slip" was searched');
  }));
