/*
 * Renders whole texts to static HTML, so that the cutting into blocks and the plugins are tested
 * as they work together.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { Markdown } from "./markdown.tsx";

// A list item gets a value only from 2 upwards, and the class only above 999: "2026." has both,
// "12." the value alone, and "1." neither. In the quote, the second "> 2,360" stays a quote mark
// because the line before it is one too; after "- " the same characters mean "above".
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
  [
    "My plan:\n\n[Entry]: 2350.50\n[SL]: 2340 (at 09:00)\n\nOK?",
    "<p>My plan:</p>\n<p>[Entry]: 2350.50</p>\n<p>[SL]: 2340 (at 09:00)</p>\n<p>OK?</p>",
  ],
  ["[News][1]\n\n[1]: https://example.com", "<p>News</p>"],
  ["[Entry](2350), [SL](2,340.5), [more](notes)", "<p>Entry (2350), SL (2,340.5), more</p>"],
  ["5~~10 and 20~~30, ~~gone~~", "<p>5~~10 and 20~~30, <del>gone</del></p>"],
  ["- > 2,360: buy\n- >= 5%", "<ul>\n<li>&gt; 2,360: buy</li>\n<li>&gt;= 5%</li>\n</ul>"],
  ["> Gold is\n> 2,360 now", "<blockquote>\n<p>Gold is\n2,360 now</p>\n</blockquote>"],
  [
    "+ 1.5%\n- 2.5%",
    '<ul style="list-style-type:&quot;+ &quot;">\n<li>1.5%</li>\n</ul>\n<ul style="list-style-type:&quot;- &quot;">\n<li>2.5%</li>\n</ul>',
  ],
])("%s", (text, html) => {
  // Without `links` a link is only its words, so "[News][1]" leaves "News" and no anchor.
  expect(renderToStaticMarkup(<Markdown text={text} />)).toBe(`<div class="markdown">${html}</div>`);
});
