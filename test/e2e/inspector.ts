import axe, { type AxeResults, type RunOptions } from "axe-core";
import type { Page } from "playwright-core";
import { until } from "../harness.ts";
import { indonesianOn } from "../leak-scan.ts";

const PASSING_MS = 2000;

/** Looks at an English window as a stranger would, and keeps each fault with the first place that showed it. */
export class Inspector {
  readonly #page: Page;
  readonly #faults = new Map<string, string>();
  #place = "the start";
  #dark = false;

  constructor(page: Page) {
    this.#page = page;
    page.on("console", (message) => message.type() === "error" && this.#note(`console: ${message.text()}`));
    page.on("pageerror", (error) => this.#note(`thrown: ${error.message}`));
  }

  get faults(): string[] {
    return [...this.#faults].map(([fault, place]) => `${place}: ${fault}`);
  }

  /** `part` is the selector of what changed since the last look. Every rule runs in one theme, contrast in both. */
  async look(place: string, part = "html"): Promise<void> {
    this.#place = place;
    await this.#atRest();
    for (const text of await indonesianOn(this.#page)) this.#note(`Indonesian: ${text}`);
    await this.#audit(part, {});
    await this.#wear(!this.#dark);
    await this.#audit(part, { runOnly: ["color-contrast", "link-in-text-block"] });
  }

  async prepare(): Promise<void> {
    await this.#page.evaluate(axe.source);
    await this.#wear(false);
  }

  #note(fault: string): void {
    if (!this.#faults.has(fault)) this.#faults.set(fault, this.#place);
  }

  /** Without motion, so that no colour is measured on its way to another. */
  async #wear(dark: boolean): Promise<void> {
    this.#dark = dark;
    await this.#page.emulateMedia({ colorScheme: dark ? "dark" : "light", reducedMotion: "reduce" });
    await this.#page.waitForFunction(`matchMedia("(prefers-color-scheme: dark)").matches === ${dark}`);
  }

  /** Answers once the page has stopped changing, but for its figures. */
  async #atRest(): Promise<void> {
    let before = "";
    await until("a screen at rest", async () => {
      const text = (await this.#page.locator("body").innerText()).replace(/[\d.,+−–-]+/g, "");
      const rests = text === before;
      before = text;
      return rests;
    });
  }

  /** What is being loaded anew is pale for a moment: a barrier counts when it stays. */
  async #audit(part: string, options: RunOptions): Promise<void> {
    const end = Date.now() + PASSING_MS;
    let barriers = await this.#barriers(part, options);
    while (barriers.some((barrier) => !this.#faults.has(barrier))) {
      const last = Date.now() > end;
      barriers = await this.#barriers(part, options);
      if (last) break;
    }
    for (const barrier of barriers) this.#note(barrier);
  }

  async #barriers(part: string, options: RunOptions): Promise<string[]> {
    const args = JSON.stringify([part, { ...options, resultTypes: ["violations"] }]);
    const violations = await this.#page.evaluate<AxeResults["violations"]>(
      `axe.run(...${args}).then(({ violations }) => violations)`,
    );
    return violations.flatMap(({ id, nodes }) =>
      nodes
        .filter(({ impact }) => impact === "serious" || impact === "critical")
        .map(({ html, failureSummary = "" }) => `${id}: ${html.slice(0, 160)} ${failureSummary.split("\n")[1]}`),
    );
  }
}
