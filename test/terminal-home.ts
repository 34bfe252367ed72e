import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { until } from "./harness.ts";

/** The environment of a program whose shells find nothing but what is put into `bin`. */
export function shellHome(home: string): { bin: string; env: NodeJS.ProcessEnv } {
  const bin = join(home, "bin");
  mkdirSync(bin, { recursive: true });
  writeFileSync(join(home, ".bash_profile"), "PATH=~/bin; PS1='shell> '");
  return { bin, env: { HOME: home, SHELL: "/bin/bash" } };
}

/** What the terminal panel's open tab shows. */
export const shownText = (page: Page): Promise<string> =>
  page.evaluate(`document.querySelector(".tm-screen:not([hidden]) .tm-host")?.zuvRows().join("\\n") ?? ""`);

export const shows = (page: Page, text: string, limit?: number) =>
  until(`the terminal to show ${text}`, async () => (await shownText(page)).includes(text), limit);
