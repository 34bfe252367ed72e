import { playTones } from "./tones.ts";

interface AlertSound {
  wave: OscillatorType;
  tones: readonly (readonly [pitch: number, after: number, seconds: number])[];
  /** Seconds between two plays. */
  every: number;
}

// biome-ignore format: a table
const ALERT_SOUNDS: Partial<Record<string, AlertSound>> = {
  lonceng: { wave: "sine", every: 1.4, tones: [[880, 0, 0.9], [1320, 0, 0.9], [1760, 0.02, 0.5]] },
  ding: { wave: "triangle", every: 1.2, tones: [[1046, 0, 0.25], [1568, 0.16, 0.5]] },
  bip: { wave: "square", every: 0.9, tones: [[1000, 0, 0.09], [1000, 0.18, 0.09]] },
  alarm: { wave: "sawtooth", every: 1.1, tones: [[660, 0, 0.22], [880, 0.24, 0.22], [660, 0.48, 0.22], [880, 0.72, 0.22]] },
};

/** Waves with edges sound much louder than round ones. */
const loudness = (wave: OscillatorType) => (wave === "sine" || wave === "triangle" ? 0.35 : 0.12);

/** Plays a sound once, and again as often as it fits into `seconds`. Answers how to stop it. `volume` is 0 to 1. */
export function playAlertSound(key: string, seconds: number, volume = 0.5): () => void {
  const sound = Object.hasOwn(ALERT_SOUNDS, key) ? ALERT_SOUNDS[key] : undefined;
  if (!sound) return () => {};
  const { wave, every } = sound;
  const peak = volume * loudness(wave);
  const tones = sound.tones.map(([pitch, after, seconds]) => ({ pitch, after, seconds, peak }));
  let plays = 0;
  let silence: () => void;
  let next: ReturnType<typeof setTimeout> | undefined;

  function play(): void {
    silence = playTones(tones, { wave, attack: 0.01 });
    plays += 1;
    if ((plays + 1) * every <= seconds) next = setTimeout(play, every * 1000);
  }
  play();
  return () => {
    clearTimeout(next);
    silence();
  };
}
