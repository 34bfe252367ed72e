import { expect, test } from "vitest";
import { freshData } from "./data.ts";
import { openProgram } from "./opened.ts";
import { isPdf, systemStandIns } from "./system-stand-ins.ts";

// The stand-ins are shell scripts.
test.skipIf(process.platform === "win32")(
  "a newcomer without a terminal searches the guide and opens its PDF",
  async () => {
    const system = systemStandIns();
    const { dataDir } = await freshData({ onboardingDone: true, language: "en" });
    const { page } = await openProgram(dataDir, system.env);
    await page
      .getByRole("link", { name: "Help" })
      .or(page.getByRole("button", { name: "Help" }))
      .click();
    await page.getByRole("heading", { name: "Zuvara guide" }).waitFor();
    const sections = page.locator(".help-section");
    expect(await sections.count()).toBe(31);

    await page.getByRole("navigation", { name: "Guide contents" }).getByRole("link", { name: "Risk limits" }).click();
    expect(await page.evaluate("[location.hash, document.activeElement.id]")).toEqual(["#/bantuan", "help-risiko"]);
    await page.getByLabel("Search the guide").fill("9090 PORT");
    await expect.poll(() => sections.locator("h2").allTextContents()).toEqual(["Common problems"]);
    // Both parts have a meaning in text templates: {q} looks like a placeholder, and $& in a
    // JavaScript replacement inserts the matched text. They have to come back just as typed.
    await page.getByLabel("Search the guide").fill("{q} $&");
    await page.getByText("No section matches “{q} $&”.").waitFor();

    await page.getByRole("button", { name: "Open the illustrated setup guide (PDF)" }).click();
    await expect.poll(system.opened, { timeout: 25_000 }).toHaveLength(1);
    expect(isPdf(system.opened()[0])).toBe(true);
  },
);
