// node window/dev/picture.mjs ROUTE out.png [--dark] [--en] [--size 1280x800] [--ratio 2] [--scenario ten,dry]
//   [--click "button name"] [--press Tab] [--run "push('onNavigate', 'pasar')"]   (in this order of writing, repeatable)
import { chromium } from "playwright-core";
import { needBrowser } from "../../scripts/browser.mjs";
import { serve } from "./serve.mjs";

/**
 * The first two arguments after the script's own path are positional, so the route and the output
 * file must stand before any option.
 */
const [route, file, ...options] = process.argv.slice(2);
if (!route || !file) throw new Error("picture.mjs ROUTE out.png [--dark] [--en] [--size 1280x800] [--scenario words]");

let size = "1280x800";
let scenario = "";
let ratio = 1;
let dark = false;
let lang = "id";
const steps = [];
// The queue is eaten from the front: an option that takes a value shifts a second time, so the
// value is never read as an option itself. An unknown word throws here, before a server or browser
// has been started.
while (options.length > 0) {
  const option = options.shift();
  if (option === "--dark") dark = true;
  else if (option === "--light") dark = false;
  else if (option === "--en" || option === "--id") lang = option.slice(2);
  else if (option === "--size") size = options.shift();
  else if (option === "--ratio") ratio = Number(options.shift());
  else if (option === "--scenario") scenario = options.shift();
  else if (["--click", "--hover", "--press", "--run"].includes(option)) steps.push([option, options.shift()]);
  else throw new Error(`${option} is no option`);
}

/**
 * With live off there is no hot reload or file watching, and the default port 0 lets the system
 * choose a free one, so the address must be read from server.url.
 */
const server = await serve({ live: false });
const args = ["--no-sandbox", "--enable-features=LangAttributeAwareFormControlUI"];
const browser = await chromium.launch({ executablePath: needBrowser(), args });
try {
  // The viewport is in CSS pixels: 1280x800 with a ratio of 2 gives a picture of 2560 by 1600.
  const [width, height] = size.split("x").map(Number);
  const page = await browser.newPage({
    viewport: { width, height },
    deviceScaleFactor: ratio,
    colorScheme: dark ? "dark" : "light",
  });
  // Both listeners are attached before the page is opened, so that errors during its first load
  // are printed too.
  page.on("console", (message) => message.type() === "error" && console.error(message.text(), message.location().url));
  page.on("pageerror", (error) => console.error(error.stack));
  await page.goto(`${server.url}?scenario=${scenario}&lang=${lang}#/${route}`);
  // An application that failed is worth a picture too.
  await page.waitForSelector("#content > *, [data-error-boundary]", { timeout: 15_000 });
  await page.waitForLoadState("networkidle");
  // A name is looked up as several roles and as a label at once; where more than one element
  // matches, the first in the page is taken.
  const named = (name) =>
    page
      .getByRole("button", { name })
      .or(page.getByRole("tab", { name }))
      .or(page.getByRole("link", { name }))
      .or(page.getByRole("radio", { name }))
      .or(page.getByLabel(name))
      .first();
  // Steps run in the order they were written, so a later click can rely on what an earlier one
  // opened. The value of --run is evaluated inside the page, not in Node.
  for (const [step, value] of steps) {
    if (step === "--click") await named(value).click({ timeout: 5000 });
    else if (step === "--hover") await named(value).hover({ timeout: 5000 });
    else if (step === "--press") await page.keyboard.press(value);
    else await page.evaluate(value);
    // Gives the page time to react before the next step or the picture.
    await page.waitForTimeout(400);
  }
  await page.screenshot({ path: file });
} finally {
  // Runs after a failed step as well; a browser or server left open could keep the process from
  // ending.
  await browser.close();
  await server.close();
}
