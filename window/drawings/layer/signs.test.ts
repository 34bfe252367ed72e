import { expect, test } from "vitest";
import { sketch, testGeometry } from "../testing.ts";
import { buildAll, pictureMaker } from "./pictures.ts";
import { aiStars } from "./signs.ts";

test("an AI's star stands over its line, and over the text that begins there", () => {
  const geo = testGeometry();
  const starOf = (text: string | null) => {
    const line = sketch("hline", [[10, 150]], { text, source: "ai-mcp" });
    return aiStars(buildAll([line], pictureMaker(geo, false)), geo, undefined)[0].y - geo.y(150);
  };
  expect(starOf(null)).toBe(-11);
  // The text's capitals reach up to 13 pixels over the line, and the star down to 5 below its middle.
  expect(starOf("Retest")).toBeLessThanOrEqual(-18);
});
