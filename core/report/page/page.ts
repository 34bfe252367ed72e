import type { FxInfo } from "../../broker/usd-rates.ts";
import { coreLang, ct } from "../../text/ct.ts";
import { rateNote } from "./currency.ts";
import { type Content, html, jsonBlock } from "./html.ts";
import SCRIPT from "./reader.js?raw";
import CSS from "./style.css?raw";

interface Page {
  /** Of the browser's tab, and so of the PDF. */
  title: string;
  /** The record that the page was made from; it travels with it. */
  data: { account: string; fx?: FxInfo };
  /** Which report this is, and whose. */
  acct: string;
  /** Says the result, not the topic. */
  headline: Content;
  lede: Content;
  warnings?: readonly string[];
  body: Content;
}

/** One file that needs nothing else, in the language of this moment. It is complete before its script has run. */
export function page({ title, data, acct, headline, lede, warnings = [], body }: Page): string {
  const head = html`<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>`;
  const main = html`<main>
<header class="mast">
<p class="acct" id="acct">${acct}</p>
<h1 id="title">${headline}</h1>
<p class="lede" id="range">${lede}</p>
<button class="theme" id="theme" type="button">${ct("Ganti tema")}</button>
</header>
<div id="warnings">${warnings.length > 0 && html`<div class="warn" role="note">${warnings.map((text) => html`<p>${text}</p>`)}</div>`}</div>
${body}
<footer class="foot" id="foot">${data.fx && html`<p>${rateNote(data.fx)}</p>`}</footer>
</main>`;
  return `<!doctype html>
<html lang="${coreLang()}">
<head>
${head}
<style>${CSS}</style>
</head>
<body>
${main}
${jsonBlock(data, "data")}
<script type="module">${SCRIPT}</script>
</body>
</html>
`;
}
