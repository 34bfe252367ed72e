import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { Markdown } from "./markdown.tsx";

test.each([
  ["Risk: 0.05*20*100 = 100 USD", "<p>Risk: 0.05*20*100 = 100 USD</p>"],
  ["(4710-4700)*100*(2%)*5, 1.02**12 and 1.03**12", "<p>(4710-4700)*100*(2%)*5, 1.02**12 and 1.03**12</p>"],
  ["**0.05*2** lots, *4700*, `0.1*2*3`", "<p><strong>0.05*2</strong> lots, <em>4700</em>, <code>0.1*2*3</code></p>"],
  ["0.1 lot*100 oz*20, 5*pips*2", "<p>0.1 lot*100 oz*20, 5*pips*2</p>"],
  ["**Entry 4700**, 5 *lots*", "<p><strong>Entry 4700</strong>, 5 <em>lots</em></p>"],
  [
    "12. March\n2026. It",
    '<ol start="12">\n<li value="12">March</li>\n<li value="2026" class="markdown-long-number">It</li>\n</ol>',
  ],
  ["1. a\n1. b", "<ol>\n<li>a</li>\n<li>b</li>\n</ol>"],
])("%s", (text, html) => {
  expect(renderToStaticMarkup(<Markdown text={text} />)).toBe(`<div class="markdown">${html}</div>`);
});
