interface Tone {
  after: number;
  from: number;
  to: number;
  peak: number;
  seconds: number;
}

const GAIN: Tone[] = [
  { after: 0, from: 660, to: 660, peak: 0.25, seconds: 0.3 },
  { after: 0.11, from: 880, to: 880, peak: 0.25, seconds: 0.34 },
];
const LOSS: Tone[] = [{ after: 0, from: 330, to: 262, peak: 0.3, seconds: 0.26 }];
const SILENCE = 0.0001;

let output: { context: AudioContext; volume: GainNode } | undefined;

function openOutput(): NonNullable<typeof output> {
  const context = new AudioContext();
  const volume = context.createGain();
  volume.gain.value = 0.6;
  volume.connect(context.destination);
  return { context, volume };
}

/** Two rising notes for a profit, one low falling one for a loss. */
export function playCloseSound(profit: boolean): void {
  try {
    output ??= openOutput();
    const { context } = output;
    if (context.state === "suspended") context.resume().catch(() => {});
    const start = context.currentTime + 0.03;
    for (const tone of profit ? GAIN : LOSS) playTone(output, start, tone);
  } catch {
    // A computer without sound stays silent.
  }
}

function playTone({ context, volume }: NonNullable<typeof output>, start: number, tone: Tone): void {
  const begin = start + tone.after;
  const end = begin + tone.seconds;
  const shape = context.createGain();
  shape.connect(volume);
  shape.gain.setValueAtTime(SILENCE, begin);
  shape.gain.exponentialRampToValueAtTime(tone.peak, begin + 0.02);
  shape.gain.exponentialRampToValueAtTime(SILENCE, end);
  const note = context.createOscillator();
  note.connect(shape);
  note.frequency.setValueAtTime(tone.from, begin);
  if (tone.to !== tone.from) note.frequency.exponentialRampToValueAtTime(tone.to, begin + 0.8 * tone.seconds);
  note.start(begin);
  note.stop(end + 0.05);
}
