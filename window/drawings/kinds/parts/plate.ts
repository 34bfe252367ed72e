/*
 * Builds the boxed text that notes use, along with the tests for whether a press hits a point and
 * whether a note is in view.
 */
import type { View } from "../kind.ts";
import { disc, rectangle, withinY } from "./paths.ts";
import type { Picture, Spot } from "./picture.ts";

const MOST_CHARACTERS = 40;

export const grabsPoint = (at: Spot, press: Spot): boolean => Math.hypot(press.x - at.x, press.y - at.y) <= 16;

/**
 * The 200 px on the left let a box stay while its point has already left the plot.
 */
export const noteShows = ({ at: [{ x, y }], geo }: View): boolean => x >= -200 && x <= geo.plotW && withinY(geo, y);

/** A dot at a point and a text in a box, whose top left corner is `corner`. */
export function plate(point: Spot, corner: Spot, text: string, characterWidth: number): Picture {
  // Spreading splits by code point, so the cut can't halve a surrogate pair.
  const characters = [...text];
  const width = Math.min(280, characters.length * characterWidth + 14);
  const shown = characters.length > MOST_CHARACTERS ? `${characters.slice(0, MOST_CHARACTERS - 1).join("")}…` : text;
  return {
    paths: [
      { look: "dot", d: disc(point, 3.5) },
      { look: "plate", d: rectangle(corner.x, corner.y, width, 22, 4) },
    ],
    labels: [{ x: corner.x + width / 2, y: corner.y + 15, text: shown, anchor: "middle", look: "plain" }],
  };
}
