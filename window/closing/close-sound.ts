import { playTones, type Tone } from "../sound/tones.ts";

const GAIN: Tone[] = [
  { pitch: 660, after: 0, seconds: 0.3, peak: 0.15 },
  { pitch: 880, after: 0.11, seconds: 0.34, peak: 0.15 },
];
const LOSS: Tone[] = [{ pitch: 330, slide: 262, after: 0, seconds: 0.26, peak: 0.18 }];

/** Two rising notes for a profit, one low falling one for a loss. */
export function playCloseSound(profit: boolean): void {
  playTones(profit ? GAIN : LOSS, { wave: "sine", attack: 0.02 });
}
